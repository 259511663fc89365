extends RefCounted
## Who everybody in the scene is in a file of the game, which is his original.
##
## That is who lies in the same place there. Who hangs elsewhere now is known by his name, and who was added since by the file
## that he was made from, or by his kind. Whom code has made without either has none.

const Text := preload("saved_text.gd")

## So that the next save needn't read it from the disk.
static var _scene_file: PackedScene

## By node, null for whom there is none.
var of := {}
## What was made from each file.
var _roots := {}
## Those of whom there is nobody in their place, by what tells them apart elsewhere.
var _missed := {}
## The layer that somebody saves or loads on in a pause. It is passed over, with all that lies on it.
var _menu: Node


func _init(scene: Node, asking: Node) -> void:
	_menu = asking if asking.get_tree().paused else null
	while _menu and not _menu is CanvasLayer:
		_menu = _menu.get_parent()
	_scene_file = load(scene.scene_file_path)
	_roots[scene.scene_file_path] = _scene_file.instantiate()
	know(scene, _roots[scene.scene_file_path])
	for node: Node in of.keys():
		var missed: Array = _missed.get(_looks_of(node), [])
		if missed and not (of[node] and of[node].get_parent()):
			know(node, missed.pop_front())


func _notification(what: int) -> void:
	if what == NOTIFICATION_PREDELETE:
		for root: Node in _roots.values():
			if root:
				root.free()


## Who lies at a place in a file.
func at(from: Array) -> Node:
	if not _roots.has(from[0]):
		var file := Text.load_file(from[0]) as PackedScene
		_roots[from[0]] = file.instantiate() if file else TWMachine.native_helper(&"add_node_make", [from[0]])
	return _roots[from[0]].get_node_or_null(from[1]) if _roots[from[0]] else null


## The file, or the kind, and the place in it.
func place_of(original: Node) -> Array:
	var root := original
	while root.get_parent():
		root = root.get_parent()
	return [_roots.find_key(root), String(root.get_path_to(original))]


static func part(node: Node, name: StringName) -> Node:
	return node.get_node_or_null(NodePath(name)) if node else null


static func _looks_of(node: Node) -> Array:
	return [node.name, node.get_class(), node.scene_file_path]


## The one whom he was copied from, or what his file has.
func _from_elsewhere(node: Node) -> Node:
	var first: Variant = TWMachine.native_helper(&"unlike", [node, node, []]).get("made from")
	var original := at(first) if first else null
	var home := at([first[0], "."]) if first and not original else null
	if home:
		# That one had left his place before.
		original = home.find_child(first[1].get_file(), true, false)
	return original if original else at([node.scene_file_path, "."])


## With all who are below him.
func know(node: Node, original: Node) -> void:
	of[node] = original
	for child in node.get_children():
		var in_its_place := part(original, child.name)
		if child == _menu:
			if in_its_place:
				in_its_place.free()
		elif not child.is_queued_for_deletion() and not child.ready.is_connected(child.queue_free):
			# Who is on his way out counts as gone, and so does what its state takes away.
			know(child, in_its_place if in_its_place else _from_elsewhere(child))
	for gone in original.get_children() if original else []:
		if not of.has(part(node, gone.name)):
			for missed: Node in [gone] + gone.find_children("*", "", true, false):
				_missed.get_or_add(_looks_of(missed), []).append(missed)
