extends RefCounted
## Values as a file holds them, which has no objects: a node goes by its place in the scene, a resource by its file, and an
## item that turned out better by its numbers, too.

const FILE := &"tarnwick_file"
const NODE := &"tarnwick_node"
const BYTES := &"tarnwick_bytes"


static func write(path: String, what: Dictionary) -> bool:
	var text := JSON.stringify(what)
	DirAccess.make_dir_recursive_absolute(path.get_base_dir())
	# A save that fails leaves the earlier one as it was.
	var beside := path + ".tmp"
	var file := FileAccess.open(beside, FileAccess.WRITE)
	if file:
		file.store_string(text)
		file.close()
	return file and FileAccess.get_file_as_string(beside) == text and DirAccess.rename_absolute(beside, path) == OK


static func read(path: String) -> Dictionary:
	var parsed: Variant = JSON.parse_string(FileAccess.get_file_as_string(path)) if FileAccess.file_exists(path) else null
	return parsed if parsed is Dictionary else {}


## What only this run of the game has is lost with it.
static func can_hold(value: Variant) -> bool:
	if value is Array:
		return value.all(can_hold)
	return not value is Object or value is Node or value is Resource and (
			value.resource_path or value.has_meta(&"tarnwick_varied_from"))


## A saved game may come from somebody else, and a resource can bring a script. So only files of the game are loaded.
static func load_file(file: String) -> Resource:
	var is_of_the_game := file.begins_with("res://") and not file.simplify_path().begins_with("res://..")
	return load(file) if is_of_the_game and ResourceLoader.exists(file) else null


static func of(value: Variant, scene: Node) -> Variant:
	return JSON.from_native(_without_objects(value, scene))


## `there` has the nodes by their places, with those that are still to join the scene.
static func given_back(text: Variant, there: Dictionary) -> Variant:
	return _with_objects(JSON.to_native(text), there)


static func _without_objects(value: Variant, scene: Node) -> Variant:
	if value is PackedByteArray:
		# The cells of a tile map are many.
		return {BYTES: Marshalls.raw_to_base64(value)}
	if typeof(value) != TYPE_OBJECT:
		return _with_each(value, _without_objects.bind(scene))
	if not is_instance_valid(value) or not can_hold(value):
		return null
	if value is Node:
		return {NODE: String(scene.get_path_to(value))} if value.is_inside_tree() else null
	if value.has_meta(&"tarnwick_varied_from"):
		return {FILE: value.get_meta(&"tarnwick_varied_from"), &"numbers": TWDropLootAction.numbers_of(value)}
	return {FILE: value.resource_path}


static func _with_objects(value: Variant, there: Dictionary) -> Variant:
	if value is Dictionary and value.has(BYTES):
		return Marshalls.base64_to_raw(value[BYTES])
	if value is Dictionary and value.has(NODE):
		return there.get(value[NODE], there["."].get_node_or_null(value[NODE]))
	if value is Dictionary and value.has(FILE):
		var resource := load_file(value[FILE])
		return TWDropLootAction.with_numbers(resource, value.numbers) if resource and value.has(&"numbers") else resource
	return _with_each(value, _with_objects.bind(there))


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
