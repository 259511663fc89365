extends RefCounted
## Values as a file holds them, which has no objects: a node goes by its place in the scene, a resource by its file or by
## what it is made of, and an item that turned out better by its numbers, too.

const FILE := &"tarnwick_file"
const NODE := &"tarnwick_node"
const BYTES := &"tarnwick_bytes"
const KIND := &"tarnwick_kind"
## What has no file is kept by what it is made of if it is a few values, and does nothing by itself: a saved game may come
## from somebody else.
const PLAIN := [&"Material", &"Environment", &"PhysicsMaterial"]


static func write(path: String, what: Dictionary) -> bool:
	DirAccess.make_dir_recursive_absolute(path.get_base_dir())
	# Those who were dealt as 1, 2 to 12 come back in that order, and numbers as they were.
	return TWMachine.native_helper(&"write_whole_file", [path, JSON.stringify(what, "", false, true)])


static func read(path: String) -> Dictionary:
	var parsed: Variant = JSON.parse_string(FileAccess.get_file_as_string(path)) if FileAccess.file_exists(path) else null
	return parsed if parsed is Dictionary else {}


## What only this run of the game has is lost with it. So is who isn't there, such as whom somebody knows in his file.
static func can_hold(value: Variant) -> bool:
	if value is Array:
		return value.all(can_hold)
	# Who is gone is kept as nobody.
	if typeof(value) != TYPE_OBJECT or not is_instance_valid(value):
		return true
	return value is Node and value.is_inside_tree() or value is Resource and (value.resource_path or _is_plain(value.get_class()))


static func _is_plain(kind: StringName) -> bool:
	return kind == &"Resource" or PLAIN.any(func(plain: StringName) -> bool: return ClassDB.is_parent_class(kind, plain))


## Only files of the game are loaded, as a resource can bring a script. One that lies in a scene is there once that is.
static func load_file(file: String) -> Resource:
	var _around := load_file(file.get_slice("::", 0)) if "::" in file else null
	var is_of_the_game := file.begins_with("res://") and not file.simplify_path().begins_with("res://..")
	return load(file) if is_of_the_game and ResourceLoader.exists(file) else null


## By its file, or for this run if it has none.
static func key_of(thing: Resource) -> String:
	return thing.resource_path if thing and thing.resource_path else str(thing)


static func of(value: Variant, scene: Node) -> Variant:
	return JSON.from_native(_without_objects(value, scene))


## `there` has the nodes by their places, with those that are still to join the scene.
static func given_back(text: Variant, there: Dictionary) -> Variant:
	return _with_objects(JSON.to_native(text), there)


## Lists and tables keep the type that they have there. A joint takes hold of bodies where they are, so that comes last. As a
## property, metadata would be there with nothing in it.
static func put(object: Object, setting: StringName, value: Variant) -> void:
	if setting in [&"node_a", &"node_b"]:
		return object.set_deferred(setting, value)
	if setting.begins_with("metadata/"):
		return object.set_meta(setting.trim_prefix("metadata/"), value)
	var now: Variant = object.get(setting)
	if typeof(value) in [TYPE_ARRAY, TYPE_DICTIONARY] and typeof(now) == typeof(value):
		now = now.duplicate()
		now.assign(value)
		value = now
	TWMachine.native_helper(&"set_property_or_note", [object, setting, value])


static func _without_objects(value: Variant, scene: Node) -> Variant:
	if value is PackedByteArray and value:
		# The cells of a tile map are many.
		return {BYTES: Marshalls.raw_to_base64(value)}
	if typeof(value) != TYPE_OBJECT:
		return _with_each(value, _without_objects.bind(scene))
	if not is_instance_valid(value) or not can_hold(value):
		return null
	if value is Node:
		return {NODE: String(scene.get_path_to(value))}
	if value.has_meta(&"tarnwick_varied_from"):
		return {FILE: value.get_meta(&"tarnwick_varied_from"), &"numbers": TWDropLootAction.numbers_of(value)}
	if value.resource_path:
		return {FILE: value.resource_path}
	var made_of := {KIND: value.get_class()}
	var blank: Resource = ClassDB.instantiate(value.get_class())
	var changing: Dictionary = TWMachine.native_helper(&"saved_while_changing", [value])
	for property in value.get_property_list():
		var part: Variant = changing.get(property.name, value.get(property.name))
		if property.usage & PROPERTY_USAGE_STORAGE and [part] != [blank.get(property.name)]:
			made_of[property.name] = _without_objects(part, scene)
	return made_of


static func _with_objects(value: Variant, there: Dictionary) -> Variant:
	if value is Dictionary and value.has(BYTES):
		return Marshalls.base64_to_raw(value[BYTES])
	if value is Dictionary and value.has(NODE):
		return there.get(value[NODE], there["."].get_node_or_null(value[NODE]))
	if value is Dictionary and value.has(FILE):
		var resource := load_file(value[FILE])
		return TWDropLootAction.with_numbers(resource, value.numbers) if resource and value.has(&"numbers") else resource
	if value is Dictionary and value.has(KIND):
		var made: Resource = ClassDB.instantiate(value[KIND]) if _is_plain(value[KIND]) else null
		for property: StringName in value if made else {}:
			if property != KIND:
				put(made, property, _with_objects(value[property], there))
		return made
	return _with_each(value, _with_objects.bind(there))


## What can only hold numbers or words keeps its type.
static func _with_each(value: Variant, change: Callable) -> Variant:
	if value is Array:
		var changed: Array = value.map(change)
		return value if value.is_typed() and value.get_typed_builtin() != TYPE_OBJECT and changed == value else changed
	if value is Dictionary:
		var changed := {}
		for key: Variant in value:
			changed[change.call(key)] = change.call(value[key])
		var holds := [value.get_typed_key_builtin(), value.get_typed_value_builtin()]
		return value if value.is_typed() and not TYPE_OBJECT in holds and changed == value else changed
	return value
