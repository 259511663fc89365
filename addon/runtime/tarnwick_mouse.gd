extends Node
## Where the pointer is and what lies under it. The watcher gathers how far the mouse and its wheel moved, for frames
## and for physics steps apart.

const ALL_LAYERS := 0xFFFFFFFF

static var _known: Node
static var _freed_by_escape := false

var _moved_this_frame := Vector2.ZERO
var _moved_this_physics := Vector2.ZERO
var _wheel_this_frame := 0.0
var _wheel_this_physics := 0.0
var _moved := {}
var _wheel := {}
var _is_held := false


static func on_screen(viewport: Viewport) -> Vector2:
	return viewport.get_mouse_position()


static func in_2d(viewport: Viewport) -> Vector2:
	return viewport.canvas_transform.affine_inverse() * viewport.get_mouse_position()


static func on_ground(camera: Camera3D, height: float, point: Variant = null) -> Variant:
	if not camera:
		return null
	var at := _point(camera, point)
	return Plane(Vector3.UP, height).intersects_ray(camera.project_ray_origin(at), camera.project_ray_normal(at))


static func in_3d(camera: Camera3D, height: float, layers := 0, point: Variant = null) -> Variant:
	var hit := _cast(camera, _point(camera, point), layers, false) if camera and layers else {}
	return hit.get("position", on_ground(camera, height, point))


static func is_2d_game(node: Node) -> bool:
	var above := node
	while above:
		if above is Node2D or above is Node3D:
			return above is Node2D
		above = above.get_parent()
	return not node or not node.get_viewport() or not node.get_viewport().get_camera_3d()


static func is_over(node: Node, point: Variant = null) -> bool:
	if not node or not node.is_inside_tree():
		return false
	var at := _point(node) if point == null else _in_view(node.get_viewport(), point)
	var its_own := func(thing: Node) -> bool: return thing == node or node.is_ancestor_of(thing)
	if node is CanvasItem:
		return _shows_at(node, at) or _things(node, at, ALL_LAYERS).any(its_own)
	var camera := node.get_viewport().get_camera_3d()
	return camera != null and not _cast(camera, at, ALL_LAYERS, true, its_own).is_empty()


static func picked_2d(body: Node2D, layers: int) -> Node:
	for thing in _things(body, body.get_viewport().get_mouse_position(), layers):
		if thing != body:
			return thing
	return null


static func under(body: Node3D, layers: int) -> Node:
	var camera: Camera3D = body.get_viewport().get_camera_3d() if body else null
	if not camera:
		return null
	return _cast(camera, _point(camera), layers, true, func(thing: Node) -> bool: return thing != body).get("collider")


## Whether a click now is for the game, or for that panel. A HUD that only shows things lies over it without being in the
## way. What is clicked on is a button, a field or a panel.
static func clicks_on_the_game(view: Viewport, or_on: Control = null) -> bool:
	var above: Node = view.gui_get_hovered_control()
	if above is SubViewportContainer:
		return above.get_children().all(func(inner): return inner is not Viewport or clicks_on_the_game(inner))
	while above is Control and above != or_on:
		if above is Panel or above is PanelContainer \
				or (above.focus_mode != Control.FOCUS_NONE and above is not SubViewportContainer):
			return false
		above = above.get_parent()
	return true


static func moved(tree: SceneTree) -> Vector2:
	var watcher := _watch(tree)
	return watcher._moved_this_physics if Engine.is_in_physics_frame() else watcher._moved_this_frame


static func wheel(tree: SceneTree) -> float:
	var watcher := _watch(tree)
	return watcher._wheel_this_physics if Engine.is_in_physics_frame() else watcher._wheel_this_frame


static func hold_for_looking(tree: SceneTree, on: bool) -> void:
	_watch(tree)._is_held = on
	_freed_by_escape = false


## A point of the screen, in a game that draws into a smaller view.
static func _in_view(viewport: Viewport, point: Vector2) -> Vector2:
	return viewport.get_screen_transform().affine_inverse() * (viewport.get_tree().root.get_screen_transform() * point)


static func _point(node: Node, point: Variant = null) -> Vector2:
	return node.get_viewport().get_mouse_position() if point == null else point


static func _things(item: CanvasItem, at: Vector2, layers: int) -> Array:
	var query := PhysicsPointQueryParameters2D.new()
	query.position = item.get_canvas_transform().affine_inverse() * at
	query.collision_mask = layers
	query.collide_with_areas = true
	return item.get_world_2d().direct_space_state.intersect_point(query).map(func(hit): return hit.collider)


## The first hit that `counts`; the ray goes on through the others.
static func _cast(camera: Camera3D, at: Vector2, layers: int, areas: bool, counts := Callable()) -> Dictionary:
	var from := camera.project_ray_origin(at)
	var query := PhysicsRayQueryParameters3D.create(from, from + camera.project_ray_normal(at) * camera.far, layers)
	query.collide_with_areas = areas
	while true:
		var hit := camera.get_world_3d().direct_space_state.intersect_ray(query)
		if hit.is_empty() or not counts.is_valid() or counts.call(hit.collider):
			return hit
		query.exclude += [hit.rid]
	return {}


static func _shows_at(node: Node, at: Vector2) -> bool:
	if node is CanvasItem and node.is_visible_in_tree():
		var box := Rect2()
		if node is Control:
			box.size = node.size
		elif node is Sprite2D and node.texture:
			box = node.get_rect()
		elif node is AnimatedSprite2D and node.sprite_frames:
			var picture: Texture2D = node.sprite_frames.get_frame_texture(node.animation, node.frame)
			box.size = picture.get_size() if picture else Vector2.ZERO
			box.position = node.offset - (box.size / 2 if node.centered else Vector2.ZERO)
		if box.has_point(node.get_global_transform_with_canvas().affine_inverse() * at):
			return true
	return node.get_children().any(_shows_at.bind(at))


static func _watch(tree: SceneTree) -> Node:
	if not is_instance_valid(_known):
		_known = new()
		_known.name = "TarnwickMouse"
		_known.process_mode = Node.PROCESS_MODE_ALWAYS
		_known.process_priority = -1000
		_known.process_physics_priority = -1000
		tree.root.add_child.call_deferred(_known)
	return _known


func _input(event: InputEvent) -> void:
	if event is InputEventMouseMotion:
		# In pixels of the screen, however large the player has the game and its interface drawn.
		var way := get_viewport().get_final_transform().basis_xform(event.relative)
		for kind in ["frame", "step"]:
			_moved[kind] = _moved.get(kind, Vector2.ZERO) + way
	elif event is InputEventMouseButton and event.pressed:
		var way := int(event.button_index == MOUSE_BUTTON_WHEEL_UP) - int(event.button_index == MOUSE_BUTTON_WHEEL_DOWN)
		for kind in ["frame", "step"]:
			_wheel[kind] = _wheel.get(kind, 0.0) + way * (event.factor if event.factor else 1.0)
		if not get_tree().paused and clicks_on_the_game(get_viewport()):
			_take_again(event)
	elif _is_held and event.is_action_pressed("ui_cancel"):
		_free_the_mouse(true)


## Over a game that is paused lies a menu, of which every part counts.
func _unhandled_input(event: InputEvent) -> void:
	if event is InputEventMouseButton and event.pressed:
		_take_again(event)


func _take_again(click: InputEventMouseButton) -> void:
	if _is_held and _freed_by_escape and click.button_index <= MOUSE_BUTTON_MIDDLE:
		_free_the_mouse(false)


func _free_the_mouse(free_it: bool) -> void:
	_freed_by_escape = free_it
	Input.mouse_mode = Input.MOUSE_MODE_VISIBLE if free_it else Input.MOUSE_MODE_CAPTURED


func _process(_delta: float) -> void:
	_moved_this_frame = _moved.get("frame", Vector2.ZERO)
	_wheel_this_frame = _wheel.get("frame", 0.0)
	_moved.erase("frame")
	_wheel.erase("frame")


func _physics_process(_delta: float) -> void:
	_moved_this_physics = _moved.get("step", Vector2.ZERO)
	_wheel_this_physics = _wheel.get("step", 0.0)
	_moved.erase("step")
	_wheel.erase("step")
