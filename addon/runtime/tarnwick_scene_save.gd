extends RefCounted
## A saved scene is what differs from its file, with all states of its machines. Who loads goes on where he is.
##
## Everybody has an original in a file of the game, also who was added or moved since. The record of a node tells what is
## otherwise than there, and `below` what there is to tell of its children: null for one that has gone, and where it comes
## `from` of one that its parent doesn't have in the file. What code has made without a file is that code's to make again,
## and the menu that saves or loads goes its own way.

const Bag := preload("bag.gd")
const CarryOver := preload("tarnwick_carry_over.gd")
const Music := preload("tarnwick_music.gd")
const Text := preload("saved_text.gd")

static var _stored := {}
## The scene's, so that the next save needn't read it from the disk.
static var _file: PackedScene

var _scene: Node
var _menu: Node
## What was made from each file, to compare with.
var _made_from := {}
## By whom they are the originals of, and the other way round.
var _original_of := {}
var _all_of := {}
## By their names, those who aren't where they were in their file, and who hangs where nobody does there.
var _missed := {}
var _strangers: Array[Node] = []

## Who is at each place of the saved scene, also if he is still to join it. The others may look for him as soon as they go on.
var _there := {}
## Of those.
var _records := {}
## [place, record, original, parent, place of whom he comes after] of each who isn't where he was saved.
var _absent := []
var _made := {}
## The bags of whoever comes through a door.
var _brought: Array[Node] = []


static func save(saving: TWMachine, path: String) -> bool:
	var scene := saving.get_tree().current_scene
	if not scene or not scene.scene_file_path:
		return false
	_file = load(scene.scene_file_path)
	var all := new(saving, scene)
	all._know_all()
	var root := all._record_of(scene).merged({from = [scene.scene_file_path, "."]})
	return Text.write(path, {root = root, music = Text.of(Music.track(), scene)})


static func load_into(loading: TWMachine, path: String) -> bool:
	var scene := loading.get_tree().current_scene
	var saved := Text.read(path)
	if not scene or not saved.has("root") or saved.root.from[0] != scene.scene_file_path:
		return false
	var all := new(loading, scene)
	all._go_back_to(saved.root, loading)
	Music.go_on_with(scene.get_tree(), Text.given_back(saved.music, all._there))
	return true


func _init(asking: TWMachine, scene: Node) -> void:
	_scene = scene
	_menu = asking
	while _menu and not _menu is CanvasLayer:
		_menu = _menu.get_parent()


func _notification(what: int) -> void:
	if what == NOTIFICATION_PREDELETE:
		for original: Node in _made_from.values():
			original.free()


## Who lies at a place in a file.
func _original(from: Array) -> Node:
	if not _made_from.has(from[0]):
		var packed: Resource = load(from[0]) if from[0] == _scene.scene_file_path else Text.load_file(from[0])
		if packed is PackedScene:
			_made_from[from[0]] = packed.instantiate()
	return _made_from[from[0]].get_node_or_null(from[1]) if _made_from.has(from[0]) else null


func _place_in_a_file(original: Node) -> Array:
	for file: String in _made_from:
		if _made_from[file] == original or _made_from[file].is_ancestor_of(original):
			return [file, String(_made_from[file].get_path_to(original))]
	return []


## Who is on his way out counts as gone, and so does what its state takes away.
func _parts_of(node: Node) -> Array:
	return node.get_children().filter(func(part: Node) -> bool:
		return part != _menu and not part.is_queued_for_deletion() and not part.ready.is_connected(part.queue_free))


func _know_all() -> void:
	for known: Variant in [_original_of, _all_of, _missed, _strangers]:
		known.clear()
	_know(_scene, _original([_scene.scene_file_path, "."]))
	# One of whom there is none where he was hangs elsewhere now.
	for node in _strangers:
		var missed: Node = _missed.get(node.name)
		if missed and missed.get_class() == node.get_class() and missed.scene_file_path == node.scene_file_path:
			_missed.erase(node.name)
			_know(node, missed)


func _know(node: Node, original: Node) -> void:
	_original_of[node] = original
	_all_of.get_or_add(original, []).append(node)
	for part in _parts_of(node):
		var there := original.get_node_or_null(NodePath(part.name)) if original else null
		if not there:
			_strangers.append(part)
		_know(part, there if there or not part.scene_file_path else _original([part.scene_file_path, "."]))
	for part in original.get_children() if original else []:
		if not node.has_node(NodePath(part.name)):
			for missed in [part] + part.find_children("*", "", true, false):
				_missed[missed.name] = missed


func _record_of(node: Node) -> Dictionary:
	var original: Node = _original_of[node]
	var below := {}
	for part in original.get_children() if original else []:
		if not node.has_node(NodePath(part.name)) or node.get_node(NodePath(part.name)).is_queued_for_deletion():
			below[part.name] = null
	for part in _parts_of(node):
		var record := _record_of(part)
		var his: Node = _original_of[part]
		if his and (not original or his.get_parent() != original or his.name != part.name):
			record.from = _place_in_a_file(his)
		if record:
			below[part.name] = record
	var record := {below = below}
	if node is TWMachine:
		record.machine = Text.of(CarryOver.state_of(node), _scene)
	elif original and not node is CanvasLayer:
		record.settings = _settings_of(node, original)
		record.notes = Text.of(TWMachine.native_helper(&"notes_on", [node]), _scene)
		if _groups_of(node) != _groups_of(original):
			record.groups = _groups_of(node)
		if _can_play(node):
			record.plays = _what_plays(node)
	for what: String in ["below", "settings", "notes"]:
		if not record.get(what):
			record.erase(what)
	return record


## While a scene begins, others may still join it. So whoever comes or goes does so when all are there.
func _go_back_to(root: Dictionary, loading: TWMachine) -> void:
	var known := _there
	_there = {}
	_records = {}
	_absent = []
	_know_all()
	_find(_scene, ".", root, known, loading)
	for absent: Array in _absent:
		_find(_who_comes(absent[0], absent[2]), absent[0], absent[1], known, loading)
	# A machine in a room that is switched on by this has to know already where it goes on.
	var inner_first := _there.keys()
	inner_first.reverse()
	for where: String in inner_first:
		if _there[where] != known.get(where) or not _there[where].is_inside_tree():
			_set_up(_there[where])
	for node: Node in _original_of:
		if _original_of[node] and not _records.has(node) and node != loading and not node.is_ancestor_of(loading):
			# A machine in it may be about to start.
			node.process_mode = Node.PROCESS_MODE_DISABLED
			node.queue_free()
	if _scene.is_node_ready():
		_absent.map(_join)
		for node: Node in _made.values():
			if not node.get_parent():
				node.free()
	else:
		_scene.ready.connect(func() -> void: _go_back_to(root, loading), CONNECT_ONE_SHOT | CONNECT_DEFERRED)
	CarryOver.go_on(loading)


## Has below the node whoever was there as it was saved.
func _find(node: Node, where: String, record: Dictionary, known: Dictionary, loading: TWMachine) -> void:
	if record.has("machine") and known.get(where) != node:
		if not _scene.is_node_ready() and CarryOver.has_come_through_a_door(node):
			# He keeps what he brings.
			record = {}
			_brought.append_array(Bag.all_on(node.target))
		elif node.is_running() and node != loading:
			node.stop()
	_there[where] = node
	_records[node] = record
	var below: Dictionary = record.get("below", {})
	var wanted := {}
	for part in _original_of[node].get_children() if _original_of[node] else []:
		wanted[part.name] = part
	for part in _parts_of(node):
		if not _original_of[part]:
			wanted.get_or_add(part.name, null)
	for part: StringName in below:
		if below[part] == null:
			wanted.erase(part)
		elif below[part].has("from"):
			wanted[part] = _original(below[part].from)
	var last := ""
	for part: StringName in wanted:
		var place := where.path_join(part).simplify_path()
		var there := node.get_node_or_null(NodePath(part))
		if there and there == _menu:
			continue
		if there and not there.is_queued_for_deletion() and _original_of.get(there) == wanted[part]:
			_find(there, place, below.get(part, {}), known, loading)
		elif wanted[part]:
			_absent.append([place, below.get(part, {}), wanted[part], node, last])
		last = place


## One who hangs elsewhere now, or else a new one.
func _who_comes(where: String, original: Node) -> Node:
	var others: Array = _all_of.get(original, [])
	while others and _records.has(others.back()):
		others.pop_back()
	if others:
		return others.pop_back()
	if not _made.has(where):
		_made[where] = original.duplicate()
	_know(_made[where], original)
	return _made[where]


func _join(absent: Array) -> void:
	var node: Node = _there[absent[0]]
	var parent: Node = absent[3]
	var name: String = absent[0].get_file()
	if parent.has_node(name):
		# Its name is free at once.
		parent.get_node(name).name = "Leaving"
	if node.get_parent():
		TWMachine.move_node(node, parent, false)
	else:
		parent.add_child(node)
	node.name = name
	parent.move_child(node, _there[absent[4]].get_index() + 1 if absent[4] else 0)
	if not node.owner:
		node.owner = _scene
	_connect(node, absent[2])


## Those who are connected to its original in the file are connected to it.
func _connect(node: Node, original: Node) -> void:
	for part in [original] + original.find_children("*", "", true, false):
		var connections: Array = part.get_incoming_connections()
		for heard in part.get_signal_list():
			connections += part.get_signal_connection_list(heard.name)
		for connection in connections:
			var from: Array = _all_of.get(connection.signal.get_object(), [])
			var to: Array = _all_of.get(connection.callable.get_object(), [])
			if from and to:
				var then := Callable(to[0], connection.callable.get_method())
				if not from[0].is_connected(connection.signal.get_name(), then):
					from[0].connect(connection.signal.get_name(), then, connection.flags)


func _settings_of(node: Node, original: Node) -> Dictionary:
	var settings := {}
	for setting in _stored_by(node):
		var now: Variant = node.get(setting)
		var was: Variant = original.get(setting)
		if not is_same(now, was) and [now] != [was] and Text.can_hold(now):
			settings[setting] = Text.of(now, _scene)
	# What an action has changed for a while is put right by the library in a scene's file, too.
	var underneath: Array = node.get_meta(&"tarnwick_underneath", [])
	for i in range(0, underneath.size(), 3):
		settings[underneath[i]] = Text.of(underneath[i + 1], _scene)
	var changing := TWTweenPropertyAction.saved_while_changing(node)
	for setting: StringName in changing:
		settings[setting] = Text.of(changing[setting], _scene)
	return settings


func _set_up(node: Node) -> void:
	var record: Dictionary = _records[node]
	var original: Node = _original_of[node]
	if node is TWMachine and record.has("machine"):
		CarryOver.prepare(node, Text.given_back(record.machine, _there))
	if node is TWMachine or node is CanvasLayer or not original or node in _brought:
		return
	if node is RigidBody2D:
		# The physics hears of a new place only if the last one has been read.
		node.get_global_transform()
	TWMachine.native_helper(&"put_notes_on", [node, Text.given_back(record.get("notes", {}), _there)])
	var settings: Dictionary = record.get("settings", {})
	for setting: StringName in _stored_by(node):
		var wanted: Variant = original.get(setting)
		if not settings.has(setting) and Text.can_hold(wanted) and [wanted] != [node.get(setting)]:
			Text.put(node, setting, wanted)
	for setting: StringName in settings:
		# What is as it was stays the same one.
		if settings[setting] != Text.of(node.get(setting), _scene):
			Text.put(node, setting, Text.given_back(settings[setting], _there))
	var groups: Array = record.get("groups", _groups_of(original))
	for group: StringName in _groups_of(node) + groups:
		if group in groups:
			node.add_to_group(group)
		else:
			node.remove_from_group(group)
	if record.has("plays"):
		CarryOver.when_ready(node, _play.bind(node, record.plays))


## Asking each node would take long. What one has depends on its class, and on what it is made of.
static func _stored_by(node: Node) -> Array:
	var kind := [node.get_class(), node.get_script(), node.get(&"mesh"), node.get(&"tree_root")]
	if not _stored.has(kind):
		_stored[kind] = node.get_property_list().filter(func(property: Dictionary) -> bool:
			# A colour of a label's own is stored once it has one.
			return (property.usage & PROPERTY_USAGE_STORAGE or property.name.begins_with("theme_override_")) and not (
					property.name.begins_with("metadata/"))).map(
							func(property: Dictionary) -> StringName: return property.name)
	return _stored[kind]


## The engine's own begin with a line.
static func _groups_of(node: Node) -> Array:
	return node.get_groups().filter(func(group: String) -> bool: return not group.begins_with("_"))


static func _can_play(node: Node) -> bool:
	return node is Camera2D or node.has_method(&"is_playing") and node.has_method(&"play")


## An animation by its name, and a camera if it shows the game.
static func _what_plays(node: Node) -> Variant:
	return node.is_current() if node is Camera2D else node.current_animation if node is AnimationPlayer else node.is_playing()


static func _play(node: Node, what: Variant) -> void:
	if what == _what_plays(node):
		return
	if node is Camera2D:
		if what:
			node.make_current()
	elif what:
		node.callv(&"play", [] if what is bool else [what])
	else:
		node.call(&"pause" if node.has_method(&"pause") else &"stop")
