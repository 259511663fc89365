extends Node
## The fingers on the screen, and the mouse as finger -1 while its left button is down.

const Mouse := preload("tarnwick_mouse.gd")
const MOUSE := -1

static var _watcher: Node
static var _fingers := {}
static var _lifted: Array[Dictionary] = []


static func listen(tree: SceneTree) -> void:
	if not is_instance_valid(_watcher):
		_watcher = new()
		_watcher.name = "TarnwickTouch"
		_watcher.process_mode = Node.PROCESS_MODE_ALWAYS
		tree.root.add_child.call_deferred(_watcher)


static func fingers(_tree: SceneTree) -> Dictionary:
	return _fingers


## One frame and one physics step hear of each lift.
static func lifted(_tree: SceneTree) -> Array:
	if Engine.is_in_physics_frame():
		return _lifted.filter(func(finger): return finger.step == Engine.get_physics_frames())
	return _lifted.filter(func(finger): return finger.frame == Engine.get_process_frames())


static func world_place(node: Node, point: Vector2) -> Variant:
	var viewport := node.get_viewport()
	point = Mouse._in_view(viewport, point)
	if Mouse.is_2d_game(node):
		return viewport.canvas_transform.affine_inverse() * point
	return Mouse.in_3d(viewport.get_camera_3d(), 0.0, 1, point)


func _ready() -> void:
	get_window().window_input.connect(_follow)


## Once a finger is down it is heard wherever it goes. A dialog keeps to itself what happens over it.
func _follow(event: InputEvent) -> void:
	if not event.is_pressed():
		_input(event.xformed_by(get_window().get_final_transform().affine_inverse()))


func _input(event: InputEvent) -> void:
	# What the engine makes up so that a finger moves the mouse, or the mouse touches.
	if event.device == InputEvent.DEVICE_ID_EMULATION:
		return
	if event is InputEventScreenTouch:
		_press(event.index, event)
	elif event is InputEventMouseButton and event.button_index == MOUSE_BUTTON_LEFT:
		_press(MOUSE, event)
	elif event is InputEventScreenDrag:
		_move(event.index, event.position)
	elif event is InputEventMouseMotion:
		_move(MOUSE, event.position)


func _press(index: int, event: InputEvent) -> void:
	if event.pressed:
		var now := Time.get_ticks_msec() / 1000.0
		_fingers[index] = {start = event.position, where = event.position, since = now, travel = 0.0}
	elif _fingers.has(index):
		_move(index, event.position)
		var finger: Dictionary = _fingers[index]
		_fingers.erase(index)
		finger.finger = index
		finger.end = event.position
		finger.seconds = Time.get_ticks_msec() / 1000.0 - finger.since
		finger.at = Time.get_ticks_usec()
		finger.frame = Engine.get_process_frames()
		finger.step = Engine.get_physics_frames() + 1
		_lifted = _lifted.filter(func(old): return old.frame == finger.frame or old.step == finger.step)
		if not event.canceled:
			_lifted.append(finger)


func _move(index: int, place: Vector2) -> void:
	if _fingers.has(index):
		var finger: Dictionary = _fingers[index]
		finger.travel += place.distance_to(finger.where)
		finger.where = place
