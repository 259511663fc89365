extends Node
## Holds down an action of the input map while a test is played: from frame 60 to 62 for `--press ui_accept:60-62`.


func _ready() -> void:
	process_mode = PROCESS_MODE_ALWAYS
	if "--press" not in OS.get_cmdline_args():
		queue_free()
	_hand_in(0)


func _process(_delta: float) -> void:
	# The engine keeps an event until the next frame begins.
	_hand_in(Engine.get_process_frames() + 1)


func _hand_in(frame: int) -> void:
	for press in OS.get_cmdline_args():
		var frames := press.get_slice(":", 1).split("-")
		if str(frame) in frames:
			var event := InputEventAction.new()
			event.action = press.get_slice(":", 0)
			event.pressed = str(frame) == frames[0]
			Input.parse_input_event(event)
