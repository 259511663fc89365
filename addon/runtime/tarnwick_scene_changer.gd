extends CanvasLayer
## A change is a layer of its own under the root, which outlives the old scene. For as long as that is there, whoever asks
## last says where it goes: a door that is touched twice leads on once, and who dies on his way out has died.

const CarryOver := preload("tarnwick_carry_over.gd")

## The change that is taking the scene away.
static var _leaving: Node
## Where the player is still to be stood in the new scene.
static var arrives_at := ""
## The frame of the last change.
static var _changed_in := -1

## What go() was told last.
var _wanted := {}
var _curtain := ColorRect.new()


static func go(tree: SceneTree, path: String, scene: PackedScene, fade_seconds: float, colour: Color,
		loading_screen: PackedScene, progress_in: StringName, arrive_at: StringName, is_restart: bool, machine: TWMachine,
		restarted: Callable) -> void:
	var change: Node = _leaving if is_instance_valid(_leaving) else new()
	change._wanted = {path = path, scene = scene, fade_seconds = fade_seconds, loading_screen = loading_screen,
			progress_in = progress_in, arrive_at = String(arrive_at), is_restart = is_restart, machine = machine,
			state = machine.running_state(), restarted = restarted}
	change._curtain.color = colour
	if change != _leaving:
		_leaving = change
		# The root may be setting up its children.
		tree.root.add_child.call_deferred(change)


func _ready() -> void:
	process_mode = PROCESS_MODE_ALWAYS
	layer = 128
	_curtain.modulate.a = 0
	_curtain.set_anchors_preset(Control.PRESET_FULL_RECT)
	add_child(_curtain)
	await _fade(1)
	var shown: Node
	if _wanted.loading_screen:
		shown = _wanted.loading_screen.instantiate()
		add_child(shown)
		await _load_in_the_background()
	elif _wanted.path:
		_wanted.scene = load(_wanted.path)
	await _change()
	if shown:
		shown.queue_free()
	await _fade(0)
	queue_free()


## In real seconds, also in a paused game.
func _fade(alpha: float) -> void:
	if _wanted.fade_seconds > 0:
		var tween := create_tween().set_ignore_time_scale()
		tween.tween_property(_curtain, "modulate:a", alpha, _wanted.fade_seconds)
		await tween.finished


func _load_in_the_background() -> void:
	var asked: String = _wanted.path
	if asked:
		var progress := [0.0]
		ResourceLoader.load_threaded_request(asked)
		while ResourceLoader.load_threaded_get_status(asked, progress) == ResourceLoader.THREAD_LOAD_IN_PROGRESS:
			_report(progress[0])
			await get_tree().process_frame
		var loaded := ResourceLoader.load_threaded_get(asked)
		if _wanted.path == asked:
			_wanted.scene = loaded
	_report(1.0)
	await get_tree().process_frame
	if _wanted.path != asked:
		await _load_in_the_background()


func _report(progress: float) -> void:
	if _wanted.progress_in:
		TWMachine.set_global_value(_wanted.progress_in, progress)


func _change() -> void:
	var carried := CarryOver.carried_by_now()
	# The new scene may lead on at once.
	_leaving = null
	if not _wanted.scene or get_tree().change_scene_to_packed(_wanted.scene) != OK:
		for action in _wanted.state.actions if _wanted.state else []:
			if action is TWChangeSceneAction and is_instance_valid(_wanted.machine):
				_wanted.machine.send_event(action.failed_event)
		return
	# The old scene has had its last word, and no machine of the new one has started.
	if _wanted.restarted.is_valid():
		_wanted.restarted.call()
	if not _wanted.is_restart:
		CarryOver.go_through_a_door(carried)
	arrives_at = _wanted.arrive_at
	_changed_in = Engine.get_process_frames()
	await get_tree().scene_changed
	if arrives_at and not _player():
		# The scene may add him as it begins.
		await get_tree().process_frame
	stand_player()
	if not TWMachine._waiting_scene():
		arrives_at = ""


## A level may add the hero before it loads what it was like, which takes a frame.
static func has_just_changed() -> bool:
	return _changed_in >= 0 and Engine.get_process_frames() <= _changed_in + 3


## Also before a scene is saved as it begins, and once it was loaded then.
static func stand_player() -> void:
	var scene: Node = Engine.get_main_loop().current_scene
	var spot := scene.find_child(arrives_at, true, false) if scene and arrives_at else null
	var player := _player()
	if spot and player:
		player.global_position = spot.global_position


## Or else whoever Carries Over. The level may do so, as it keeps the score, and a layer over the game with the lives.
static func _player() -> Node:
	var tree: SceneTree = Engine.get_main_loop()
	var player := tree.get_first_node_in_group(&"player")
	var spot := tree.current_scene.find_child(arrives_at, true, false) if tree.current_scene and arrives_at else null
	for machine in TWMachine.machines_in_the_scene():
		if not player and CarryOver.name_of(machine) and machine.target != tree.current_scene:
			var is_beside_it: bool = machine.target is Control and spot is CanvasItem and (
					machine.target.get_canvas_layer_node() == spot.get_canvas_layer_node())
			player = machine.target if machine.target is Node2D or machine.target is Node3D or is_beside_it else null
	return player
