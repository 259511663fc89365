extends Node
## The player's mouse, for the scenes that are played with one.

var at := Vector2.ZERO


func _ready() -> void:
	get_window().size = Vector2i(1152, 648)
	await wait()
	await play()
	get_tree().quit()


func play() -> void:
	pass


func wait(seconds := 0.1) -> void:
	await get_tree().create_timer(seconds).timeout


func go(to: Vector2) -> void:
	var event := InputEventMouseMotion.new()
	event.relative = to - at
	at = to
	await _hand_in(event)


func press(on := true, button := MOUSE_BUTTON_LEFT) -> void:
	var event := InputEventMouseButton.new()
	event.button_index = button
	event.pressed = on
	await _hand_in(event)


func click(to: Vector2) -> void:
	await go(to)
	await press()
	await press(false)


func drag(from: Vector2, to: Vector2) -> void:
	await go(from)
	await press()
	await go(to)
	await press(false)


func _hand_in(event: InputEventMouse) -> void:
	event.position = at
	event.global_position = at
	Input.parse_input_event(event)
	await wait()
