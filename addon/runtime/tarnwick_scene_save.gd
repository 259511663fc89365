extends RefCounted
## A saved scene is what differs from its file, with all states of its machines. Who loads goes on where he is.
##
## Everybody has an original in a file of the game, also who was added or moved since. The record of a node tells in what it
## is unlike that, and `below` what there is to tell of its children: null for one that has gone, and where it comes `from`
## of one that its parent doesn't have in the file. Of what code has made without a file only the machines are kept, as the
## code makes it again. Whether a layer is shown, and the one on which somebody saves or loads, are no part of the scene.

const Bag := preload("bag.gd")
const CarryOver := preload("tarnwick_carry_over.gd")
const Music := preload("tarnwick_music.gd")
const Text := preload("saved_text.gd")

static var _stored := {}
## The scene's, so that the next save needn't read it from the disk.
static var _file: PackedScene
## When which file was loaded last.
static var _last_load := []

## Who saves or loads, and the layer that he is on.
var _asking: TWMachine
var _menu: Node
var _scene: Node
var _is_beginning: bool
## The visit to the scene.
var _saved_in: String
## What was made from each file, to compare with.
var _made_from := {}
## Of each node its original, and of each original those who have it.
var _original_of := {}
var _all_of := {}
## By their names, the originals of whom there is nobody in their place, and who is where there is none in the file.
var _missed := {}
var _strangers: Array[Node] = []

## Who is at each place of the saved scene, also if he is still to join it, as the others may look for him.
var _there := {}
## The same as it was looked first.
var _known := {}
## By the nodes that are there.
var _records := {}
## Who isn't where he was saved, and who was made for that.
var _absent: Array[Dictionary] = []
var _made := {}
## The bags of whoever comes through a door.
var _brought: Array[Node] = []


static func save(saving: TWMachine, path: String) -> bool:
	var scene := saving.get_tree().current_scene
	if not scene or not scene.scene_file_path:
		return false
	_file = load(scene.scene_file_path)
	var all := new(saving)
	all._know_all()
	var root := all._record_of(scene).merged({from = [scene.scene_file_path, "."]})
	return Text.write(path, {root = root, music = Text.of(Music.track(), scene)}.merged(CarryOver.state_of_the_game(scene)))


static func load_into(loading: TWMachine, path: String) -> bool:
	var this_load := [Engine.get_process_frames(), path]
	if this_load == _last_load:
		# Two who do it as they begin would have each other begin for ever.
		return true
	var scene := loading.get_tree().current_scene
	var saved := Text.read(path)
	if not scene or not saved.has("root") or saved.root.from[0] != scene.scene_file_path:
		return false
	_last_load = this_load
	var all := new(loading)
	if not all._is_beginning or not CarryOver.is_waiting():
		CarryOver.take_up_the_game(saved)
	all._saved_in = saved.get("visit", "")
	all._go_back_to(saved.root)
	Music.go_on_with(scene.get_tree(), Text.given_back(saved.music, all._there))
	return true


func _init(asking: TWMachine) -> void:
	_asking = asking
	_scene = asking.get_tree().current_scene
	_is_beginning = not _scene.is_node_ready()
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


func _know_all() -> void:
	for known: Variant in [_original_of, _all_of, _missed, _strangers]:
		known.clear()
	_know(_scene, _original([_scene.scene_file_path, "."]))
	# One of whom there is none in his place hangs elsewhere now.
	for node in _strangers:
		var missed: Node = _missed.get(node.name)
		if missed and missed.get_class() == node.get_class() and missed.scene_file_path == node.scene_file_path:
			_missed.erase(node.name)
			_know(node, missed)


func _know(node: Node, original: Node) -> void:
	_original_of[node] = original
	_all_of.get_or_add(original, []).append(node)
	var missed := _parts_by_name(original)
	for part in node.get_children():
		# Who is on his way out counts as gone, and so does what its state takes away.
		if part == _menu or part.is_queued_for_deletion() or part.ready.is_connected(part.queue_free):
			continue
		var there: Node = missed.get(part.name)
		missed.erase(part.name)
		if not there:
			_strangers.append(part)
		_know(part, there if there or not part.scene_file_path else _original([part.scene_file_path, "."]))
	for part: Node in missed.values():
		for below in [part] + part.find_children("*", "", true, false):
			_missed[below.name] = below


static func _parts_by_name(node: Node) -> Dictionary:
	var parts := {}
	for part in node.get_children() if node else []:
		parts[part.name] = part
	return parts


func _record_of(node: Node) -> Dictionary:
	var original: Node = _original_of[node]
	var there := _parts_by_name(original)
	var below := {}
	for part: StringName in there:
		if not node.has_node(NodePath(part)) or node.get_node(NodePath(part)).is_queued_for_deletion():
			below[part] = null
	for part in node.get_children():
		if not _original_of.has(part):
			continue
		var record := _record_of(part)
		var his: Node = _original_of[part]
		if his and his != there.get(part.name):
			var root := his
			while root.get_parent():
				root = root.get_parent()
			record.from = [root.scene_file_path, String(root.get_path_to(his))]
		if record:
			below[part.name] = record
	var record := {}
	if below:
		record.below = below
	if node is TWMachine:
		record.machine = Text.of(CarryOver.state_of(node), _scene)
	elif original and not node is CanvasLayer:
		var settings := _settings_of(node, original)
		if settings:
			record.settings = settings
		var notes: Dictionary = TWMachine.native_helper(&"notes_on", [node])
		if notes:
			record.notes = Text.of(notes, _scene)
		if _groups_of(node) != _groups_of(original):
			record.groups = _groups_of(node)
		if _can_play(node):
			record.plays = _what_plays(node)
	return record


func _settings_of(node: Node, original: Node) -> Dictionary:
	var settings := {}
	for setting: StringName in _unlike(node, original):
		settings[setting] = node.get(setting)
	# What an action has changed for a while is put right by the library in a scene's file, too.
	var underneath: Array = node.get_meta(&"tarnwick_underneath", [])
	for i in range(0, underneath.size(), 3):
		settings[underneath[i]] = underneath[i + 1]
	settings.merge(TWTweenPropertyAction.saved_while_changing(node), true)
	for setting: StringName in settings.keys():
		if Text.can_hold(settings[setting]):
			settings[setting] = Text.of(settings[setting], _scene)
		else:
			settings.erase(setting)
	return settings


## While a scene begins, others may still join it. So it is looked again when they have, and nobody comes back before.
func _go_back_to(root: Dictionary) -> void:
	_known = _there
	_there = {}
	_records.clear()
	_absent.clear()
	_know_all()
	_find(_scene, ".", root)
	for absent in _absent:
		_find(_who_comes(absent), absent.where, absent.record)
	# A machine in a room that is switched on by this has to know already where it goes on.
	var inner_first := _there.keys()
	inner_first.reverse()
	for where: String in inner_first:
		if _there[where] != _known.get(where) or not _there[where].is_inside_tree():
			_set_up(_there[where])
	for node: Node in _original_of:
		if _original_of[node] and not _records.has(node) and node != _asking and not node.is_ancestor_of(_asking):
			# A machine in it may be about to start.
			node.process_mode = Node.PROCESS_MODE_DISABLED
			node.queue_free()
	if _scene.is_node_ready():
		_absent.map(_join)
		for node: Node in _made.values():
			if not node.get_parent():
				node.free()
	else:
		(func() -> void: _go_back_to(root)).call_deferred()
	CarryOver.go_on(_asking)


## Has below the node whoever was there as it was saved.
func _find(node: Node, where: String, record: Dictionary) -> void:
	if record.has("machine") and _known.get(where) != node:
		if _is_beginning and CarryOver.has_been_elsewhere_since(node, _saved_in):
			# He keeps what he brings.
			record = {}
			_brought.append_array(Bag.all_on(node.target))
		elif node.is_running() and node != _asking:
			node.stop()
	_there[where] = node
	_records[node] = record
	var below: Dictionary = record.get("below", {})
	var wanted := _parts_by_name(_original_of[node])
	for part in node.get_children():
		if _original_of.has(part) and not _original_of[part]:
			wanted[part.name] = null
	for part: StringName in below:
		if below[part] == null:
			wanted.erase(part)
		elif below[part].has("from"):
			wanted[part] = _original(below[part].from)
	var after := ""
	for part: StringName in wanted:
		var place := where.path_join(part).simplify_path()
		var there := node.get_node_or_null(NodePath(part))
		if _original_of.has(there) and _original_of[there] in [wanted[part], null]:
			_find(there, place, below.get(part, {}))
		elif wanted[part] and (not there or there != _menu):
			_absent.append({where = place, original = wanted[part], record = below.get(part, {}), parent = node, after = after})
		after = place


## Who hangs elsewhere now, or else a new one.
func _who_comes(absent: Dictionary) -> Node:
	var others: Array = _all_of.get(absent.original, [])
	while others:
		var other: Node = others.pop_back()
		if not _records.has(other):
			return other
	if not _made.has(absent.where):
		_made[absent.where] = absent.original.duplicate()
	_know(_made[absent.where], absent.original)
	return _made[absent.where]


func _join(absent: Dictionary) -> void:
	var node: Node = _there[absent.where]
	var name: String = absent.where.get_file()
	var namesake: Node = absent.parent.get_node_or_null(name)
	if namesake:
		# It is on its way out.
		namesake.name = "Leaving"
	if node.get_parent():
		TWMachine.move_node(node, absent.parent, false)
	else:
		absent.parent.add_child(node)
	node.name = name
	absent.parent.move_child(node, _there[absent.after].get_index() + 1 if absent.after else 0)
	if not node.owner:
		node.owner = _scene
	_connect(absent.original)


## Whoever has that original hears, and is heard by, whom it is connected to in the file.
func _connect(original: Node) -> void:
	for part in [original] + original.find_children("*", "", true, false):
		var connections: Array = part.get_incoming_connections()
		for heard in part.get_signal_list():
			connections += part.get_signal_connection_list(heard.name)
		for connection: Dictionary in connections:
			var from: Array = _all_of.get(connection.signal.get_object(), [])
			var to: Array = _all_of.get(connection.callable.get_object(), [])
			if from and to:
				var then := Callable(to[0], connection.callable.get_method())
				if not from[0].is_connected(connection.signal.get_name(), then):
					from[0].connect(connection.signal.get_name(), then, connection.flags)


func _set_up(node: Node) -> void:
	var record: Dictionary = _records[node]
	var original: Node = _original_of[node]
	if record.has("machine"):
		CarryOver.prepare(node, Text.given_back(record.machine, _there))
	if node is TWMachine or node is CanvasLayer or not original or node in _brought:
		return
	if node is RigidBody2D:
		# The physics hears of a new place only if the last one has been read.
		node.get_global_transform()
	var notes: Dictionary = Text.given_back(record.notes, _there) if record.has("notes") else {}
	TWMachine.native_helper(&"put_notes_on", [node, notes])
	var settings: Dictionary = record.get("settings", {})
	for setting: StringName in _unlike(node, original):
		if not settings.has(setting) and Text.can_hold(original.get(setting)):
			Text.put(node, setting, original.get(setting))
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


## Asking each node which properties it has would take long. That depends on its class, and on what it is made of.
static func _unlike(node: Node, original: Node) -> Array:
	var kind := [node.get_class(), node.get_script(), node.get(&"mesh"), node.get(&"tree_root")]
	if not _stored.has(kind):
		_stored[kind] = node.get_property_list().filter(func(property: Dictionary) -> bool:
			# A label's own colour is stored once it has one.
			return (property.usage & PROPERTY_USAGE_STORAGE or property.name.begins_with("theme_override_")) and not (
					property.name.begins_with("metadata/"))).map(
							func(property: Dictionary) -> StringName: return property.name)
	var stored: Array = _stored[kind]
	for name: String in node.get_meta_list() + original.get_meta_list():
		if not "tarnwick" in name:
			stored = stored + [StringName("metadata/" + name)]
	return TWMachine.native_helper(&"unlike", [node, original, stored])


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
