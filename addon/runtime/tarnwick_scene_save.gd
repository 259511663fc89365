extends RefCounted
## A saved scene is what differs from its file, with all states of its machines. Who loads goes on where he is.
##
## The record of a node tells in what it is unlike its original in the file, and `below` what there is to tell of its
## children: null for one that has gone, and where it comes `from` if its parent doesn't have it in the file. Of what code has
## made without a file only the machines are kept, as the code makes it again. The layer on which somebody saves or loads is no
## part of the scene.

const CarryOver := preload("tarnwick_carry_over.gd")
const Music := preload("tarnwick_music.gd")
const NodeRecord := preload("node_record.gd")
const Originals := preload("originals.gd")
const SceneChanger := preload("tarnwick_scene_changer.gd")
const Text := preload("saved_text.gd")

## Who saves or loads.
var _asking: TWMachine
var _scene: Node
var _originals: Originals

## Whoever was there, by his place in the scene and parents first: his original, his record, and the place above his.
var _saved := {}
## Who is at each of these places now, or comes there, as the others may look for him.
var _there := {}


static func save(saving: TWMachine, path: String) -> bool:
	var scene := saving.get_tree().current_scene
	if not scene or not scene.scene_file_path:
		return false
	if not scene.is_node_ready():
		SceneChanger.stand_player()
	var root := new(saving)._record_of(scene).merged({from = [scene.scene_file_path, "."]})
	return Text.write(path, {
		root = root,
		music = Text.of(Music.track(), scene),
		background = Text.of(RenderingServer.get_default_clear_color(), scene),
		visit = CarryOver.visit,
		carried = Text.of(CarryOver.carried, scene),
	})


## Others may still join a scene that is beginning. So it is loaded once they have, and nobody begins before that.
static func load_into(loading: TWMachine, path: String) -> Variant:
	var scene := loading.get_tree().current_scene
	var saved := Text.read(path)
	if not scene or not saved.has("root") or saved.root.from[0] != scene.scene_file_path:
		return false
	if not scene.is_node_ready():
		TWMachine._wait_with_scene(scene)
		return ERR_BUSY
	# Who outlasts the scenes may go to this one to load it.
	var is_by_level := SceneChanger.has_just_changed() and scene.is_ancestor_of(loading)
	new(loading)._go_back(saved, TWMachine._waiting_scene() == scene or is_by_level)
	return true


func _init(asking: TWMachine) -> void:
	_asking = asking
	_scene = asking.get_tree().current_scene
	_originals = Originals.new(_scene, asking)


func _record_of(node: Node) -> Dictionary:
	var original: Node = _originals.of[node]
	var below := {}
	for part in original.get_children() if original else []:
		if not _originals.of.has(Originals.part(node, part.name)):
			below[part.name] = null
	var last := 0
	var is_in_another_order := false
	for part in node.get_children():
		if _originals.of.has(part):
			var record := _record_of(part)
			var its_own: Node = _originals.of[part]
			if its_own and original:
				# Who was added comes behind the others, unless it is noted.
				var index: int = its_own.get_index() if its_own.get_parent() == original else original.get_child_count()
				is_in_another_order = is_in_another_order or index < last
				last = index
			if its_own and its_own != Originals.part(original, part.name):
				record.from = _originals.place_of(its_own)
			if record:
				below[part.name] = record
	var all := NodeRecord.of(node, original, _scene).merged({below = below} if below else {})
	if is_in_another_order:
		all.order = node.get_children().map(func(part: Node) -> String: return part.name)
	return all


func _list(place: String, original: Node, record: Dictionary, above := "") -> void:
	_saved[place] = {original = original, record = record, above = above}
	var parts := {}
	for part in original.get_children() if original else []:
		parts[part.name] = part
	var below: Dictionary = record.get("below", {})
	for part: StringName in below:
		if below[part] == null:
			parts.erase(part)
		else:
			parts[part] = _originals.at(below[part].from) if below[part].has("from") else parts.get(part)
	# Cards that were sorted, and the pieces of a puzzle.
	for part: StringName in record.get("order", []) + parts.keys():
		var its_place := place.path_join(part).simplify_path()
		if parts.has(part) and not _saved.has(its_place):
			_list(its_place, parts[part], below.get(part, {}), place)


func _go_back(saved: Dictionary, as_it_begins: bool) -> void:
	var faded_out := _scene.get_node_or_null(^"/root/TarnwickScreenFade")
	if faded_out:
		# Whoever died behind it is no longer there to fade the screen in again. A fade that goes on has one of its own.
		faded_out.name = "Leaving"
		faded_out.queue_free()
	if saved.has("background"):
		RenderingServer.set_default_clear_color(Text.given_back(saved.background, {}))
	var elsewhere_since := CarryOver.elsewhere_since(saved.get("visit", "")) if as_it_begins else []
	if not elsewhere_since:
		CarryOver.take_up_the_game(saved)
	_list(".", _originals.at(saved.root.from), saved.root)
	_find(_scene, ".")
	for place: String in _saved:
		var original: Node = _saved[place].original
		if original and not _there.has(place) and _there.has(_saved[place].above):
			# Somebody who is elsewhere now, or else a new one.
			var comes: Node = _originals.of.find_key(original)
			if not comes:
				comes = original.duplicate(Node.DUPLICATE_GROUPS | Node.DUPLICATE_SCRIPTS | Node.DUPLICATE_USE_INSTANTIATION)
				_originals.know(comes, original)
			_find(comes, place)
	if TWPauseGameAction._kept_running().keys().any(func(id: int) -> bool: return instance_from_id(id) in _there.values()):
		# Who has paused the game is back where he was. A menu that isn't part of the scene goes on with that.
		TWPauseGameAction.resume(_scene.get_tree())
	_set_up(elsewhere_since)
	# Who is left wasn't there. What code has made without a file stays.
	var left := _originals.of.keys().filter(func(node: Node) -> bool:
		return _originals.of[node] and node != _asking and not node.is_ancestor_of(_asking))
	for node: Node in left:
		# A machine in it may be about to start.
		node.process_mode = Node.PROCESS_MODE_DISABLED
		node.queue_free()
	_connect()
	_join()
	# Whoever counts those who leave has yet to go on. One that has just touched somebody can't go at once.
	for node: Node in left if not Engine.is_in_physics_frame() else []:
		if node.is_inside_tree():
			node.get_parent().remove_child(node)
	TWMachine._wait_with_scene(null)
	CarryOver.go_on(_asking)
	# Whoever had paused the game may go on with that, and then shows what he did.
	for place: String in _there if not _scene.get_tree().paused else {}:
		if _saved[place].record.has("shown_before_pause"):
			_there[place].visible = _saved[place].record.shown_before_pause
	Music.go_on_with(_scene.get_tree(), Text.given_back(saved.music, _there))


## Takes him for who was at that place, and those below him who are where they were saved, or whom code has made there again.
func _find(node: Node, place: String) -> void:
	_there[place] = node
	_originals.of.erase(node)
	for part in node.get_children():
		var its_place := place.path_join(part.name).simplify_path()
		if _originals.of.has(part) and _saved.has(its_place):
			if not _originals.of[part] or _originals.of[part] == _saved[its_place].original:
				_find(part, its_place)


func _set_up(elsewhere_since: Array) -> void:
	var as_they_are := []
	for place: String in _there:
		var machine := _there[place] as TWMachine
		if not machine or not _saved[place].record.has("machine"):
			continue
		if not machine.target:
			# It has yet to join the scene, or to start.
			machine.target = machine.node_at(machine.target_path if machine.target_path else ^"..")
		if CarryOver.name_of(machine) in elsewhere_since:
			as_they_are.append_array([machine] + CarryOver.parts_of(machine, &"stacks"))
			# He may have vanished into the door that he left by.
			var settings: Dictionary = _saved.get(_there.find_key(machine.target), {record = {}}).record.get("settings", {})
			if settings.get("visible") == false:
				settings.erase("visible")
		elif machine.is_running() and machine != _asking:
			machine.stop()
	# Inner ones first: a machine in a room that is switched on by this has to know already where it goes on.
	var places := _there.keys()
	places.reverse()
	# What an animation has moved may have been moved since.
	var is_player := func(place: String) -> bool: return _there[place] is AnimationPlayer
	for place: String in places.filter(is_player) + places.filter(func(place: String) -> bool: return not is_player.call(place)):
		if not _there[place] in as_they_are:
			NodeRecord.put_back(_saved[place].record, _there[place], _saved[place].original, _there)


## Whoever is made anew hears, and is heard by, whom he is connected to in the editor.
func _connect() -> void:
	var now := {}
	for place: String in _there:
		now[_saved[place].original] = _there[place]
	for original: Node in now:
		for connection in original.get_incoming_connections() if original else []:
			var from: Node = now.get(connection.signal.get_object())
			var to: Node = now[original]
			if not from or not connection.flags & CONNECT_PERSIST or from.is_inside_tree() and to.is_inside_tree():
				continue
			var heard: Callable = connection.callable
			var hears := Callable(to, heard.get_method())
			if heard.get_unbound_arguments_count():
				hears = hears.unbind(heard.get_unbound_arguments_count())
			if not from.is_connected(connection.signal.get_name(), hears):
				from.connect(connection.signal.get_name(), hears.bindv(heard.get_bound_arguments()), connection.flags)


## Whoever isn't at his place, behind the one who was before him.
func _join() -> void:
	var last_below := {}
	for place: String in _saved:
		var node: Node = _there.get(place)
		if node and node != _scene:
			var parent: Node = _there[_saved[place].above]
			if _scene.get_node_or_null(place) != node:
				_put_under(parent, node, place.get_file())
				parent.move_child(node, last_below[parent].get_index() + 1 if last_below.has(parent) else 0)
			elif last_below.has(parent) and node.get_index() < last_below[parent].get_index():
				parent.move_child(node, last_below[parent].get_index())
			last_below[parent] = node
	SceneChanger.stand_player()
	SceneChanger.arrives_at = ""
	# Else whoever has been put elsewhere would open the door that he has come in by.
	TWMachine.native_helper(&"catch_up_with_changes", [_scene])


func _put_under(parent: Node, node: Node, name: String) -> void:
	var namesake := Originals.part(parent, name)
	if namesake:
		# It is on its way out.
		namesake.name = "Leaving"
	if node.get_parent():
		TWMachine.move_node(node, parent, false)
	else:
		parent.add_child(node)
		for part: Node in [node] + node.find_children("*", "", true, false):
			if not part.owner:
				part.owner = _scene
	node.name = name
