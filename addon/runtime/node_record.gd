extends RefCounted
## What is saved of one node: in what it is unlike its original, and what plays. Of a machine it is all that it is in.

const CarryOver := preload("tarnwick_carry_over.gd")
const Text := preload("saved_text.gd")

## Of what the library notes on nodes, all that nothing else tells.
const KEPT_NOTES := ["tarnwick_paused_speed", "tarnwick_faces_left", "tarnwick_gravity_scale", "tarnwick_weight_out_of_water",
		"tarnwick_picture_turned", "tarnwick_material_before", "tarnwick_pinch_first_view", "tarnwick_marker_turn",
		"tarnwick_mask", "tarnwick_driving_wheel_rest", "tarnwick_driving_wheel_grip", "tarnwick_driving_model_rest"]

## By kinds of nodes, the names of all properties that the engine would store.
static var _stored := {}


static func of(node: Node, original: Node, scene: Node) -> Dictionary:
	if node is TWMachine:
		return {machine = Text.of(CarryOver.state_of(node), scene)}
	if not original:
		return {}
	var record := {}
	var settings := _unlike(node, original)
	# What a menu shows or hides for the pause is no part of the game behind it.
	var was_shown: Variant = TWPauseGameAction._was_shown(node) if node is CanvasLayer else null
	if was_shown != null:
		record.shown_before_pause = was_shown
	for setting: StringName in settings:
		if Text.can_hold(settings[setting]):
			record.get_or_add("settings", {})[setting] = Text.of(settings[setting], scene)
	if _groups_of(node) != _groups_of(original):
		record.groups = _groups_of(node)
	var plays: Variant = _what_plays(node)
	if plays != null:
		record.plays = plays
	return record


## `there` has everybody by his place in the scene.
static func put_back(record: Dictionary, node: Node, original: Node, there: Dictionary) -> void:
	if record.has("machine"):
		CarryOver.going_on[node] = Text.given_back(record.machine, there)
	if node is TWMachine or not original:
		return
	var settings: Dictionary = record.get("settings", {})
	for setting: String in _unlike(node, original):
		# What is called "its weight" is made of other properties.
		if not settings.has(setting) and not setting.begins_with("its ") and Text.can_hold(original.get(setting)):
			Text.put(node, setting, original.get(setting))
	for setting: StringName in settings:
		# What is as it was stays the same one.
		if [settings[setting]] != [Text.of(node.get(setting), there["."])]:
			Text.put(node, setting, Text.given_back(settings[setting], there))
	var groups: Array = record.get("groups", _groups_of(original))
	for group: StringName in _groups_of(node) + groups:
		if group in groups:
			node.add_to_group(group)
		else:
			node.remove_from_group(group)
	if record.has("plays"):
		_play(node, record.plays)


## Asking each node which properties it has would take long: that depends on its class, and on what it is made of.
static func _unlike(node: Node, original: Node) -> Dictionary:
	# A mesh that code makes anew needn't be kept for this.
	var bones: int = node.get_bone_count() if node is Skeleton3D else 0
	var kind := hash([node.get_class(), node.get_script(), node.get(&"mesh"), node.get(&"tree_root"), bones])
	if not _stored.has(kind):
		_stored[kind] = node.get_property_list().filter(func(property: Dictionary) -> bool:
			# A label's own colour is stored once it has one, and the frame of a sprite while it stands.
			return (property.usage & PROPERTY_USAGE_STORAGE or property.name.begins_with("theme_override_") or
					property.name.begins_with("frame")) and not property.name.begins_with("metadata/")).map(
							func(property: Dictionary) -> StringName: return property.name)
		if node is Node2D or node is Node3D:
			# Who has turned by more than a right angle is told from his transform to have turned some other way. They come last, as
			# a frozen body that is let go is back where it was.
			for part: StringName in [&"transform", &"position", &"rotation", &"scale"]:
				_stored[kind].erase(part)
			_stored[kind].append_array([&"position", &"rotation", &"scale"])
	var stored: Array = _stored[kind]
	for name: String in node.get_meta_list() + original.get_meta_list():
		if not "tarnwick" in name or name in KEPT_NOTES:
			stored = stored + [StringName("metadata/" + name)]
	return TWMachine.native_helper(&"unlike", [node, original, stored])


## The engine's own begin with a line.
static func _groups_of(node: Node) -> Array:
	return node.get_groups().filter(func(group: String) -> bool: return not group.begins_with("_"))


## An animation by its name, how far it is and how fast, a timer by what is left of its time, a camera if it shows
## the game, and a tree of animations by the state that it is in.
static func _what_plays(node: Node) -> Variant:
	if node is Timer:
		return node.time_left
	if node is AnimationPlayer:
		# One that has ended still counts as active: what it has moved stays so.
		return [node.assigned_animation, node.current_animation_position, node.get_playing_speed()] if (
				node.is_animation_active()) else false
	if node is Camera2D:
		return node.is_current()
	if node is AnimationTree:
		var states := {}
		for property in node.get_property_list():
			if property.name.ends_with("/playback") and node.get(property.name):
				states[property.name] = String(node.get(property.name).get_current_node())
		return states if states else null
	return node.is_playing() if node.has_method(&"is_playing") and node.has_method(&"play") else null


static func _play(node: Node, what: Variant) -> void:
	if not node.is_node_ready():
		await node.ready
	if [what] == [_what_plays(node)]:
		return
	if node is Camera2D:
		if what:
			node.make_current()
	elif node is AnimationTree:
		for playback: String in what:
			if what[playback] and node.get(playback):
				node.get(playback).start(what[playback])
	elif what and node is Timer:
		var whole_time: float = node.wait_time
		node.start(what)
		node.wait_time = whole_time
	elif what is Array:
		# What it has called on its way isn't called again.
		node.assigned_animation = what[0]
		node.seek(what[1], true, true)
		if what[2]:
			node.play(what[0], -1, what[2] / node.speed_scale, what[2] < 0)
		else:
			node.pause()
	elif what:
		# An older game has only the animation's name.
		node.callv(&"play", [] if what is bool else [what])
	elif node is AnimationPlayer:
		# Paused, it would go on from there the next time.
		node.stop(true)
	else:
		node.call(&"pause" if node.has_method(&"pause") else &"stop")
