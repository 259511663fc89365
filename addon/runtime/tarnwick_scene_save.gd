extends RefCounted
## Keeps how a scene differs from its file: what has come and gone, what has changed of each node, and what each of its
## machines is.

const CarryOver := preload("tarnwick_carry_over.gd")
const Music := preload("tarnwick_music.gd")
const FILE := &"tarnwick_file"
const NODE := &"tarnwick_node"
const BYTES := &"tarnwick_bytes"
## What only this run of the game has.
const UNKNOWN := {FILE: ""}

static var _stored := {}


## The nodes as their files have them.
class Originals:
	var by_place := {}
	var _made := {}

	func made_from(file: String) -> Node:
		if not _made.has(file) and ResourceLoader.exists(file):
			_made[file] = load(file).instantiate()
		return _made.get(file)

	func find(where: String, record: Dictionary) -> Node:
		if record.has(&"made_from"):
			by_place[where] = made_from(record.made_from)
		else:
			var home: Node = by_place.get(record.get(&"was_in", where.get_base_dir()))
			by_place[where] = home.get_node_or_null(record.get(&"was_at", where.get_file())) if home else null
		return by_place[where]

	func let_go() -> void:
		for original: Node in _made.values():
			original.free()


static func save(saving: TWMachine, path: String) -> bool:
	var scene := saving.get_tree().current_scene
	if not scene or not scene.scene_file_path:
		return false
	var saved := {scene = scene.scene_file_path, music = Music.track(), nodes = {}, gone = []}
	var originals := Originals.new()
	for node in _nodes_of(scene):
		var where := _place_of(node, scene)
		var record := {}
		if node == scene or not node.owner:
			record.made_from = node.scene_file_path
			saved.gone.append_array(_gone_from(node, originals.made_from(node.scene_file_path)).map(
					func(place: String) -> String: return where + place.trim_prefix(".")))
		if not originals.find(where, record) and node.owner:
			# It has another parent than in its file.
			var whole := _place_of(node.owner, scene)
			for gone: String in saved.gone:
				if gone.begins_with(whole + "/") and gone.get_file() == node.name:
					record.merge({was_in = whole, was_at = gone.trim_prefix(whole + "/")}, true)
			originals.find(where, record)
		if not node is TWMachine:
			record.settings = _settings_of(node, originals.by_place[where])
		elif node.is_running():
			record.machine = CarryOver.record_of(node)
			record.machine.came_with = node.get_meta(CarryOver.ARRIVED_RECORD, {})
			record.machine.states = _states_of(node)
			record.machine.paused = node.is_paused()
		elif CarryOver.waiting_for(node):
			record.machine = CarryOver.waiting_for(node)
		if node.has_method(&"is_playing") and node.has_method(&"play"):
			record.plays = _what_plays(node)
		saved.nodes[where] = record
	originals.let_go()
	return _write(path, JSON.stringify(JSON.from_native(_written(saved, scene))))


## Who loads goes on where he is. Who comes through the door as the scene begins keeps what he brings.
static func load_into(loading: TWMachine, path: String) -> bool:
	var scene := loading.get_tree().current_scene
	var saved := _read(path)
	if not scene or saved.get(&"scene") != scene.scene_file_path:
		return false
	var originals := Originals.new()
	for node in _nodes_of(scene):
		var where := _place_of(node, scene)
		if not saved.nodes.has(where):
			# It came later, unless an older save doesn't know it.
			if not originals.made_from(saved.scene).has_node(where):
				_take_away(node, loading)
		elif node is TWMachine and node.is_running():
			if not scene.is_node_ready() and node.get_meta(CarryOver.ARRIVED_RECORD, {}):
				saved.nodes[where].machine = CarryOver.as_he_leaves(node)
			if node != loading:
				node.stop()

	var there := {}
	for where: String in saved.nodes:
		var original := originals.find(where, saved.nodes[where])
		var home: Node = there.get(where.get_base_dir(), scene.get_node_or_null(where.get_base_dir()))
		var node: Node = scene if where == "." else home.get_node_or_null(where.get_file()) if home else null
		if home and original and not node:
			node = original if original.owner else load(original.scene_file_path).instantiate()
			node.name = where.get_file()
			_add(node, home)
		if node:
			there[where] = node
	for where: String in saved.gone:
		if there.has(where.get_base_dir()):
			_take_away(there[where.get_base_dir()].get_node_or_null(where.get_file()), loading)

	var machines := {}
	for where: String in there:
		var node: Node = there[where]
		var record: Dictionary = saved.nodes[where]
		if record.has(&"settings"):
			_set_up(node, originals.by_place[where], record.settings, there)
		if record.has(&"plays"):
			CarryOver.when_ready(node, _play.bind(node, record.plays))
		if record.has(&"machine"):
			machines[node] = _given_back(record.machine, there)
	originals.let_go()
	Music.go_on_with(scene.get_tree(), _given_back(saved.music, there))
	CarryOver.put_back(machines, loading)
	return true


## What came from a scene's file. All else was added by an action or a script, which sees to it. What lies on a layer over
## the game, such as the menu that saves it, goes its own way.
static func _nodes_of(scene: Node) -> Array:
	var layers := scene.find_children("*", "CanvasLayer", true, false)
	return [scene] + scene.find_children("*", "", true, false).filter(func(node: Node) -> bool:
		return (node.owner or node.scene_file_path) and not layers.any(
				func(layer: Node) -> bool: return layer == node or layer.is_ancestor_of(node)))


static func _place_of(node: Node, scene: Node) -> String:
	return "." if node == scene else "./%s" % scene.get_path_to(node)


## What the file has and the node has no more.
static func _gone_from(node: Node, original: Node) -> Array:
	return [] if not original else _nodes_of(original).map(_place_of.bind(original)).filter(
			func(place: String) -> bool: return not node.has_node(place))


## A node from a scene's file belongs to that scene again, with all in it.
static func _add(node: Node, home: Node) -> void:
	var own := ([node] + node.find_children("*", "", true, false)).filter(
			func(part: Node) -> bool: return part.owner and part.owner == node.owner)
	for part: Node in own:
		part.owner = null
	if node.get_parent():
		node.get_parent().remove_child(node)
	home.add_child.call_deferred(node)
	for part: Node in own:
		part.set_owner.call_deferred(home if home.scene_file_path else home.owner)


static func _take_away(node: Node, loading: TWMachine) -> void:
	if node and node != loading and not node.is_ancestor_of(loading):
		# A machine in it may be about to start.
		node.process_mode = Node.PROCESS_MODE_DISABLED
		node.queue_free()


## One in brackets had done all that it does. A state that is in the middle of it, such as the one that saves, is taken as
## finished. Where that leads nowhere its place begins anew.
static func _states_of(machine: TWMachine) -> Array:
	var left_out := []
	var next := []
	if machine.still_here():
		TWMachineTemplate._collect(machine.running_state(), left_out)
		next = machine.running_state().transitions.filter(func(transition: TWMachineTransition) -> bool:
			return transition.event == &"FINISHED").map(
					func(transition: TWMachineTransition) -> StringName: return transition.to_state).slice(0, 1)
	var at_work := machine.live_rows().filter(func(row: Array) -> bool: return row[2] in ["running", "waiting"]).map(
			func(row: Array) -> StringName: return row[0])
	return next + machine.active_states().filter(func(state: TWMachineState) -> bool: return state not in left_out).map(
			func(state: TWMachineState) -> Variant:
		return state.state_name if state.state_name in at_work else [state.state_name])


static func _settings_of(node: Node, original: Node) -> Dictionary:
	var settings := {}
	for setting in _stored_by(node) if original else []:
		if _differs(node.get(setting), original.get(setting)):
			settings[setting] = node.get(setting)
	# What an action has changed for a while is put right by the library in a scene's file, too.
	var underneath: Array = node.get_meta(&"tarnwick_underneath", [])
	for i in range(0, underneath.size(), 3):
		settings[underneath[i]] = underneath[i + 1]
	return settings


static func _set_up(node: Node, original: Node, settings: Dictionary, there: Dictionary) -> void:
	if node is RigidBody2D:
		# The physics hears of a new place only if the last one has been read.
		node.get_global_transform()
	for setting: StringName in _stored_by(node) + settings.keys():
		var now: Variant = node.get(setting)
		var wanted: Variant = original.get(setting) if original else now
		if settings.has(setting):
			var saved: Variant = settings[setting]
			wanted = now if UNKNOWN in [saved] + (saved if saved is Array else []) else _given_back(saved, there)
			if wanted is Array and now is Array:
				# It keeps its type.
				wanted = Array(wanted, now.get_typed_builtin(), now.get_typed_class_name(), now.get_typed_script())
		elif TWSaveGameAction._holds_an_object(wanted) and not (wanted is Resource and wanted.resource_path):
			# An older save doesn't know the setting, and what the original holds isn't this one's.
			continue
		if _differs(wanted, now):
			node.set(setting, wanted)


static func _differs(one: Variant, other: Variant) -> bool:
	return typeof(one) != typeof(other) or one != other


## Asking each node would take long.
static func _stored_by(node: Node) -> Array:
	var kind := [node.get_class(), node.get_script()]
	if not _stored.has(kind):
		_stored[kind] = node.get_property_list().filter(func(property: Dictionary) -> bool:
			return property.usage & PROPERTY_USAGE_STORAGE and not property.name.begins_with("metadata/")).map(
					func(property: Dictionary) -> StringName: return property.name)
	return _stored[kind]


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


## A saved game has no objects. A node goes by its place, a resource by its file, and an item that turned out better by its
## numbers, too.
static func _written(value: Variant, scene: Node) -> Variant:
	if value is PackedByteArray:
		# The cells of a tile map are many.
		return {BYTES: Marshalls.raw_to_base64(value)}
	if typeof(value) != TYPE_OBJECT:
		return _with_each(value, _written.bind(scene))
	if not is_instance_valid(value):
		return null
	if value is Node:
		return {NODE: _place_of(value, scene)} if value.is_inside_tree() else null
	if not value is Resource:
		return UNKNOWN
	if value.has_meta(&"tarnwick_varied_from"):
		return {FILE: value.get_meta(&"tarnwick_varied_from"), &"numbers": TWDropLootAction.numbers_of(value)}
	return {FILE: value.resource_path}


static func _given_back(value: Variant, there: Dictionary) -> Variant:
	if value is Dictionary and value.has(BYTES):
		return Marshalls.base64_to_raw(value[BYTES])
	if value is Dictionary and value.has(NODE):
		return there.get(value[NODE], there["."].get_node_or_null(value[NODE]))
	if value is Dictionary and value.has(FILE):
		var is_there: bool = value[FILE].begins_with("res://") and ResourceLoader.exists(value[FILE])
		var resource: Resource = load(value[FILE]) if is_there else null
		return TWDropLootAction.with_numbers(resource, value.numbers) if resource and value.has(&"numbers") else resource
	return _with_each(value, _given_back.bind(there))


## A list or a table in which nothing changes keeps its type.
static func _with_each(value: Variant, change: Callable) -> Variant:
	var changed: Variant = value
	if value is Array:
		changed = value.map(change)
	elif value is Dictionary:
		changed = {}
		for key: Variant in value:
			changed[change.call(key)] = change.call(value[key])
	return value if changed == value else changed


static func _read(path: String) -> Dictionary:
	var parsed: Variant = JSON.parse_string(FileAccess.get_file_as_string(path)) if FileAccess.file_exists(path) else null
	return JSON.to_native(parsed) if parsed is Dictionary else {}


static func _write(path: String, text: String) -> bool:
	DirAccess.make_dir_recursive_absolute(path.get_base_dir())
	# A save that fails leaves the earlier one as it was.
	var beside := path + ".tmp"
	var file := FileAccess.open(beside, FileAccess.WRITE)
	if file:
		file.store_string(text)
		file.close()
	return file and FileAccess.get_file_as_string(beside) == text and DirAccess.rename_absolute(beside, path) == OK
