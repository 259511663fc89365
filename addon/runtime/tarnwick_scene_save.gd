extends RefCounted
## A saved scene is what differs from its file, with all states of its machines. Who loads goes on where he is.
##
## The record of a node tells what is set otherwise, what plays, what its machine is, and `below` what there is to tell of
## its children: null for one that has gone. One that its parent doesn't have in the file comes `from` elsewhere. What an
## action or a script has made without a file is theirs to see to, and what lies on a layer over the game, such as the menu
## that saves it, goes its own way.

const Bag := preload("bag.gd")
const CarryOver := preload("tarnwick_carry_over.gd")
const Music := preload("tarnwick_music.gd")
const Text := preload("saved_text.gd")

static var _stored := {}
## The scene's, so that the next save needn't read it from the disk.
static var _file: PackedScene

var _scene: Node
## What was made from each file, to compare with.
var _originals := {}
## Who comes back, with his parent and whom he comes after. The others may look for him as soon as they go on.
var _joining := {}
## The bags of whoever comes through a door.
var _brought: Array[Node] = []


static func save(saving: TWMachine, path: String) -> bool:
	var scene := saving.get_tree().current_scene
	if not scene or not scene.scene_file_path:
		return false
	_file = load(scene.scene_file_path)
	var root := new(scene)._record_of(scene, [scene.scene_file_path, "."])
	return Text.write(path, {root = root, music = Text.of(Music.track(), scene)})


static func load_into(loading: TWMachine, path: String) -> bool:
	var scene := loading.get_tree().current_scene
	var saved := Text.read(path)
	if not scene or not saved.has("root") or saved.root.from[0] != scene.scene_file_path:
		return false
	new(scene)._go_back_to(saved, loading)
	return true


func _init(scene: Node) -> void:
	_scene = scene


func _notification(what: int) -> void:
	if what == NOTIFICATION_PREDELETE:
		for original: Node in _originals.values():
			original.free()


## Who lies at a place in a file.
func _original(from: Array) -> Node:
	var file: String = from[0] if from else ""
	if not _originals.has(file):
		var packed: Resource = load(file) if file == _scene.scene_file_path else Text.load_file(file)
		if packed is PackedScene:
			_originals[file] = packed.instantiate()
	return _originals[file].get_node_or_null(from[1]) if _originals.has(file) else null


## The file and the place in it of somebody who was made since, or moved.
func _origin_of(node: Node) -> Array:
	if node.scene_file_path:
		return [node.scene_file_path, "."]
	var home := _original([node.owner.scene_file_path, "."]) if node.owner else null
	for original in home.find_children(node.name, node.get_class(), true, false) if home else []:
		var place := home.get_path_to(original)
		if not node.owner.has_node(place):
			return [node.owner.scene_file_path, String(place)]
	return []


## Who is on his way out counts as gone.
static func _parts_of(node: Node) -> Array:
	return node.get_children().filter(func(part: Node) -> bool:
		return not part is CanvasLayer and not part.is_queued_for_deletion()) if node else []


func _record_of(node: Node, from: Array, original := _original(from)) -> Dictionary:
	var record := {from = from, below = {}}
	for part in _parts_of(original):
		record.below[part.name] = null
	for part in _parts_of(node):
		var there := original.get_node_or_null(NodePath(part.name)) if original else null
		record.below[part.name] = _record_of(part, [], there) if there else _record_of(part, _origin_of(part))
		if record.below[part.name] == {}:
			record.below.erase(part.name)
	if node is TWMachine and original:
		record.machine = Text.of(CarryOver.state_of(node), _scene)
	elif original:
		record.settings = _settings_of(node, original)
		if _groups_of(node) != _groups_of(original):
			record.groups = _groups_of(node)
		if _can_play(node):
			record.plays = _what_plays(node)
	for what: String in ["from", "below", "settings"]:
		if not record.get(what):
			record.erase(what)
	return record


func _go_back_to(saved: Dictionary, loading: TWMachine) -> void:
	var found := {}
	_find(_scene, ".", _original(saved.root.from), saved.root, loading, found)
	var there := {}
	for where: String in found:
		there[where] = found[where][0]
	# A machine in a room that is switched on by this has to know already where it goes on.
	var inner_first := found.keys()
	inner_first.reverse()
	for where: String in inner_first:
		var node: Node = there[where]
		var original: Node = found[where][1]
		var record: Dictionary = found[where][2]
		if record.has("machine"):
			CarryOver.prepare(node, Text.given_back(record.machine, there))
		elif original and not node is TWMachine and not node in _brought:
			_set_up(node, original, record, there)
	for node: Node in _joining:
		var join := _join.bindv([node] + _joining[node] + [_scene])
		if _scene.is_node_ready():
			join.call()
		else:
			join.call_deferred()
	Music.go_on_with(_scene.get_tree(), Text.given_back(saved.music, there))
	CarryOver.go_on(loading)


## Has below the node whoever was there as it was saved. Finds each by its place, with its original and its record.
func _find(node: Node, where: String, original: Node, record: Dictionary, loading: TWMachine, found: Dictionary) -> void:
	if record.has("machine"):
		if not _scene.is_node_ready() and CarryOver.has_come_through_a_door(node):
			# He keeps what he brings.
			record = {}
			_brought.append_array(Bag.all_on(node.target))
		elif node.is_running() and node != loading:
			node.stop()
	found[where] = [node, original, record]
	var below: Dictionary = record.get("below", {})
	var wanted := {}
	for part in _parts_of(original):
		wanted[part.name] = part
	for part: StringName in below:
		if below[part] == null:
			wanted.erase(part)
		else:
			wanted.get_or_add(part, _original(below[part].get("from", [])))
	for part in _parts_of(node):
		if not part.owner and not part.scene_file_path:
			wanted.get_or_add(part.name, null)
		elif not wanted.has(part.name):
			_take_away(part, loading)
	var before: Node
	for part: StringName in wanted:
		var there := node.get_node_or_null(NodePath(part))
		if there and there.is_queued_for_deletion():
			# Its name is free at once.
			there.name = "Leaving"
			there = null
		if not there and wanted[part]:
			there = wanted[part].duplicate()
			there.name = part
			_joining[there] = [node, before]
		if there:
			before = there
			_find(there, where.path_join(part).simplify_path(), wanted[part], below.get(part, {}), loading, found)


static func _join(node: Node, parent: Node, before: Node, scene: Node) -> void:
	parent.add_child(node)
	parent.move_child(node, before.get_index() + 1 if before else 0)
	node.owner = scene


static func _take_away(node: Node, loading: TWMachine) -> void:
	if node != loading and not node.is_ancestor_of(loading):
		# A machine in it may be about to start.
		node.process_mode = Node.PROCESS_MODE_DISABLED
		node.queue_free()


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


static func _set_up(node: Node, original: Node, record: Dictionary, there: Dictionary) -> void:
	if node is RigidBody2D:
		# The physics hears of a new place only if the last one has been read.
		node.get_global_transform()
	var settings: Dictionary = record.get("settings", {})
	for setting: StringName in _stored_by(node) + settings.keys():
		var is_saved := settings.has(setting)
		var wanted: Variant = Text.given_back(settings[setting], there) if is_saved else original.get(setting)
		var now: Variant = node.get(setting)
		if [wanted] == [now] or not (is_saved or Text.can_hold(wanted)):
			continue
		if wanted is Array and now is Array:
			# It keeps its type.
			now = now.duplicate()
			now.assign(wanted)
			wanted = now
		node.set_indexed(NodePath(setting), wanted)
	var groups: Array = record.get("groups", _groups_of(original))
	for group: StringName in _groups_of(node) + groups:
		if group in groups:
			node.add_to_group(group)
		else:
			node.remove_from_group(group)
	if record.has("plays"):
		CarryOver.when_ready(node, _play.bind(node, record.plays))


## Asking each node would take long.
static func _stored_by(node: Node) -> Array:
	var kind := [node.get_class(), node.get_script()]
	if not _stored.has(kind):
		_stored[kind] = node.get_property_list().filter(func(property: Dictionary) -> bool:
			return property.usage & PROPERTY_USAGE_STORAGE and not property.name.begins_with("metadata/")).map(
					func(property: Dictionary) -> StringName: return property.name)
	return _stored[kind]


## The engine's own begin with a line.
static func _groups_of(node: Node) -> Array:
	return node.get_groups().filter(func(group: String) -> bool: return not group.begins_with("_"))


static func _can_play(node: Node) -> bool:
	return node.has_method(&"is_playing") and node.has_method(&"play")


## An animation by its name.
static func _what_plays(node: Node) -> Variant:
	return node.current_animation if node is AnimationPlayer else node.is_playing()


static func _play(node: Node, what: Variant) -> void:
	if what == _what_plays(node):
		return
	if what:
		node.callv(&"play", [] if what is bool else [what])
	else:
		node.call(&"pause" if node.has_method(&"pause") else &"stop")
