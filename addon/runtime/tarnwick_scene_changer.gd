extends CanvasLayer
## A change is a layer of its own under the root, which outlives the old scene. For as long as that is there, whoever asks
## last says where it goes: a door that is touched twice leads on once, and who dies on his way out has died.

const CarryOver := preload("tarnwick_carry_over.gd")
const Progress := preload("tarnwick_progress.gd")

## The change that is taking the scene away.
static var _leaving: Node

var path: String
var scene: PackedScene
var fade_seconds: float
var loading_screen: PackedScene
var progress_in: StringName
var arrive_at: String
var restart: bool
var restarted: Callable
var asked_by: TWMachine
var failed_event: StringName

var _curtain := ColorRect.new()


static func go(tree: SceneTree, to_path: String, to_scene: PackedScene, seconds: float, colour: Color,
		screen: PackedScene, store_progress_in: StringName, spot: StringName, is_restart: bool, machine: TWMachine,
		after: Callable) -> void:
	var change: Node = _leaving if is_instance_valid(_leaving) else new()
	change.path = to_path
	change.scene = to_scene
	change.fade_seconds = seconds
	change._curtain.color = colour
	change.loading_screen = screen
	change.progress_in = store_progress_in
	change.arrive_at = spot
	change.restart = is_restart
	change.restarted = after
	change.asked_by = machine
	Progress.leading_on = machine.running_state()
	for action in Progress.leading_on.actions if Progress.leading_on else []:
		if action is TWChangeSceneAction:
			change.failed_event = action.failed_event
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
	if loading_screen:
		shown = loading_screen.instantiate()
		add_child(shown)
		await _load_in_the_background()
	elif path:
		scene = load(path)
	await _change()
	if shown:
		shown.queue_free()
	await _fade(0)
	queue_free()


## In real seconds, also in a paused game.
func _fade(alpha: float) -> void:
	if fade_seconds > 0:
		var tween := create_tween().set_ignore_time_scale()
		tween.tween_property(_curtain, "modulate:a", alpha, fade_seconds)
		await tween.finished


func _load_in_the_background() -> void:
	var asked := path
	if asked:
		var progress := [0.0]
		ResourceLoader.load_threaded_request(asked)
		while ResourceLoader.load_threaded_get_status(asked, progress) == ResourceLoader.THREAD_LOAD_IN_PROGRESS:
			_report(progress[0])
			await get_tree().process_frame
		var loaded := ResourceLoader.load_threaded_get(asked)
		scene = loaded if path == asked else scene
	_report(1.0)
	await get_tree().process_frame
	if path != asked:
		await _load_in_the_background()


func _report(progress: float) -> void:
	if progress_in:
		TWMachine.set_global_value(progress_in, progress)


func _change() -> void:
	var carried := CarryOver.carried_by_now()
	var has_left := scene and get_tree().change_scene_to_packed(scene) == OK
	# The new scene may lead on at once.
	_leaving = null
	Progress.leading_on = null
	if not has_left:
		if is_instance_valid(asked_by):
			asked_by.send_event(failed_event)
		return
	# The old scene has had its last word, and no machine of the new one has started.
	if restarted.is_valid():
		restarted.call()
	if not restart:
		CarryOver.go_through_a_door(carried)
	await get_tree().scene_changed
	if arrive_at and not _player():
		# The scene may add him as it begins.
		await get_tree().process_frame
	var spot := get_tree().current_scene.find_child(arrive_at, true, false) if arrive_at else null
	var player := _player()
	if spot and player:
		player.global_position = spot.global_position


## Or else whoever Carries Over.
func _player() -> Node:
	var player := get_tree().get_first_node_in_group(&"player")
	for machine in TWMachine.machines_in_the_scene():
		if not player and CarryOver.name_of(machine) and &"global_position" in machine.target:
			player = machine.target
	return player
