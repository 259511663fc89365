extends RefCounted
## Keeps what a scene's file would say of each of its nodes now, and what each of its machines is.

const CarryOver := preload("tarnwick_carry_over.gd")
const FILE := &"tarnwick_file"
const BYTES := &"tarnwick_bytes"

static var _usual := {}


static func save(saving: TWMachine, path: String) -> bool:
	var scene := saving.get_tree().current_scene
	if not scene:
		return false
	var saved := {scene = scene.scene_file_path, at = Time.get_unix_time_from_system(), nodes = {}}
	for node in _nodes_of(scene):
		var record := {made_from = load(node.scene_file_path) if node.scene_file_path else null}
		if not node is TWMachine:
			record.settings = _settings_of(node)
		elif node.is_running():
			record.machine = CarryOver.record_of(node)
			record.machine.came_with = node.get_meta(CarryOver.ARRIVED_RECORD, {})
			record.machine.states = _states_of(node, node == saving)
		saved.nodes[String(node.get_path())] = record
	return _write(path, JSON.stringify(JSON.from_native(_by_files(saved))))


## Who loads goes on where he is. Who has come through a door since it was saved keeps what he has.
static func load_into(loading: TWMachine, path: String) -> bool:
	var scene := loading.get_tree().current_scene
	var saved := _read(path)
	if not scene or saved.get(&"scene") != scene.scene_file_path:
		return false
	for node in _nodes_of(scene):
		var record: Dictionary = saved.nodes.get(String(node.get_path()), {})
		if not record and node != loading and not node.is_ancestor_of(loading):
			# A machine in it may be about to start.
			node.process_mode = Node.PROCESS_MODE_DISABLED
			node.queue_free()
		elif node is TWMachine and node.is_running():
			if node.get_meta(CarryOver.ARRIVED_RECORD, {}).get(&"left_at", 0) > saved.at:
				record.machine = CarryOver.as_he_leaves(node)
			if node != loading:
				node.stop()

	var there := {}
	var machines := {}
	for where: String in saved.nodes:
		var record: Dictionary = saved.nodes[where]
		var home: Node = there.get(where.get_base_dir(), scene.get_node_or_null(where.get_base_dir()))
		var node := home.get_node_or_null(where.get_file()) if home else null
		if home and not node and record.made_from:
			node = record.made_from.instantiate()
			node.name = where.get_file()
			home.add_child.call_deferred(node)
		there[where] = node
		if node and record.has(&"settings"):
			_set_up(node, record.settings)
		elif node and record.has(&"machine"):
			machines[node] = record.machine
	CarryOver.put_back(machines, loading)
	return true


## What came from a scene's file. All else was added by an action or a script, which sees to it. What lies on a layer over
## the game, such as the menu that saves it, goes its own way.
static func _nodes_of(scene: Node) -> Array:
	var layers := scene.find_children("*", "CanvasLayer", true, false)
	return [scene] + scene.find_children("*", "", true, false).filter(func(node: Node) -> bool:
		return (node.owner or node.scene_file_path) and not layers.any(
				func(layer: Node) -> bool: return layer == node or layer.is_ancestor_of(node)))


## One in brackets had done all that it does. The state that saves is left out: its place begins anew.
static func _states_of(machine: TWMachine, is_saving: bool) -> Array:
	var left_out := []
	if is_saving:
		TWMachineTemplate._collect(machine.running_state(), left_out)
	var at_work := machine.live_rows().filter(func(row: Array) -> bool: return row[2] in ["running", "waiting"]).map(
			func(row: Array) -> StringName: return row[0])
	return machine.active_states().filter(func(state: TWMachineState) -> bool: return state not in left_out).map(
			func(state: TWMachineState) -> Variant:
		return state.state_name if state.state_name in at_work else [state.state_name])


static func _settings_of(node: Node) -> Dictionary:
	var settings := {}
	var usual := _usual_settings_of(node)
	for setting: StringName in usual:
		var value: Variant = node.get(setting)
		if _differs(value, usual[setting]):
			settings[setting] = value
	# What an action has changed for a while is put right by the library in a scene's file, too.
	var underneath: Array = node.get_meta(&"tarnwick_underneath", [])
	for i in range(0, underneath.size(), 3):
		settings[underneath[i]] = underneath[i + 1]
	return settings


static func _set_up(node: Node, settings: Dictionary) -> void:
	if node is RigidBody2D:
		# The physics hears of a new place only if the last one has been read.
		node.get_global_transform()
	var wanted := _usual_settings_of(node).merged(settings, true)
	for setting: StringName in wanted:
		if wanted[setting] != null and _differs(wanted[setting], node.get(setting)):
			node.set(setting, wanted[setting])


static func _differs(one: Variant, other: Variant) -> bool:
	return typeof(one) != typeof(other) or one != other


## What a scene's file leaves unsaid. Asking each node would take long.
static func _usual_settings_of(node: Node) -> Dictionary:
	var kind := [node.get_class(), node.get_script()]
	if not _usual.has(kind):
		_usual[kind] = {}
		for property in node.get_property_list():
			if property.usage & PROPERTY_USAGE_STORAGE and not property.name.begins_with("metadata/"):
				_usual[kind][property.name] = ClassDB.class_get_property_default_value(kind[0], property.name)
	return _usual[kind]


## A saved game has no objects. A resource goes by its file, and an item that turned out better by its numbers, too.
static func _by_files(value: Variant) -> Variant:
	if value is PackedByteArray:
		# The cells of a tile map are many.
		return {BYTES: Marshalls.raw_to_base64(value)}
	if typeof(value) != TYPE_OBJECT:
		return _with_each(value, _by_files)
	if not is_instance_valid(value) or not value is Resource:
		return null
	if value.has_meta(&"tarnwick_varied_from"):
		return {FILE: value.get_meta(&"tarnwick_varied_from"), &"numbers": TWDropLootAction.numbers_of(value)}
	return {FILE: value.resource_path}


static func _with_resources(value: Variant) -> Variant:
	if value is Dictionary and value.has(BYTES):
		return Marshalls.base64_to_raw(value[BYTES])
	if value is Dictionary and value.has(FILE):
		var is_there: bool = value[FILE].begins_with("res://") and ResourceLoader.exists(value[FILE])
		var resource: Resource = load(value[FILE]) if is_there else null
		return TWDropLootAction.with_numbers(resource, value.numbers) if resource and value.has(&"numbers") else resource
	return _with_each(value, _with_resources)


## A list or a table in which nothing changes keeps its type.
static func _with_each(value: Variant, change: Callable) -> Variant:
	var changed: Variant = value
	if value is Array:
		changed = value.map(change)
	elif value is Dictionary:
		changed = {}
		for key: Variant in value:
			changed[key] = change.call(value[key])
	return value if changed == value else changed


static func _read(path: String) -> Dictionary:
	var parsed: Variant = JSON.parse_string(FileAccess.get_file_as_string(path)) if FileAccess.file_exists(path) else null
	var saved: Variant = _with_resources(JSON.to_native(parsed)) if parsed is Dictionary else null
	return saved if saved is Dictionary else {}


static func _write(path: String, text: String) -> bool:
	DirAccess.make_dir_recursive_absolute(path.get_base_dir())
	# A save that fails leaves the earlier one as it was.
	var beside := path + ".tmp"
	var file := FileAccess.open(beside, FileAccess.WRITE)
	if file:
		file.store_string(text)
		file.close()
	return file and FileAccess.get_file_as_string(beside) == text and DirAccess.rename_absolute(beside, path) == OK
