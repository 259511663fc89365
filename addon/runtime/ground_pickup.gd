extends RefCounted
## What the pickups of 2D and 3D have in common.

const Bag := preload("bag.gd")


static func lay(scene: String, home: Node, place: Variant, item: Resource, count: int) -> Node:
	var pickup: Node = load("res://addons/tarnwick/runtime/" + scene).instantiate()
	pickup.item = item
	pickup.how_many = 1 if item else count
	pickup.ready.connect(func() -> void: pickup.global_position = place, CONNECT_ONE_SHOT)
	if home.is_node_ready():
		home.add_child(pickup, true)
	else:
		home.add_child.call_deferred(pickup, true)
	return pickup


static func show_words(pickup: Node) -> void:
	var thing: String = pickup.item.shown_name() if pickup.item else "gold"
	var is_one: bool = pickup.item and pickup.how_many == 1
	pickup.get_node("Words").text = thing if is_one else "%d %s" % [pickup.how_many, thing]


## To the first of the group "player" that is near or, if he is tall, touches it. What there is no room for stays.
static func offer(pickup: Node, reach: float) -> void:
	for player in pickup.get_tree().get_nodes_in_group(&"player"):
		var is_near: bool = player.global_position.distance_to(pickup.global_position) <= reach
		if (is_near or pickup.get_node("Area").overlaps_body(player)) and not TWEnableNodeAction._is_put_aside(player):
			if pickup.item:
				_give_items(pickup, Bag.on(player, Bag.Which.CARRIED))
			else:
				_give_gold(pickup, player)
			return


static func _give_items(pickup: Node, bag: Node) -> void:
	var taken: int = bag.add(pickup.item, pickup.how_many) if bag else 0
	if taken > 0:
		_play_sound(pickup)
		pickup.how_many -= taken
		show_words(pickup)
	if pickup.how_many == 0:
		pickup.queue_free()


## To the first of his machines that has a variable for it.
static func _give_gold(pickup: Node, player: Node) -> void:
	for machine in player.get_children():
		if machine is TWMachine and machine.has_value(pickup.gold_variable):
			_play_sound(pickup)
			pickup.queue_free()
			machine.set_value(pickup.gold_variable, machine.get_value(pickup.gold_variable) + pickup.how_many)
			return


## The sound outlasts the pickup.
static func _play_sound(pickup: Node) -> void:
	if pickup.picked_up_sound:
		var player := AudioStreamPlayer.new()
		player.stream = pickup.picked_up_sound
		player.autoplay = true
		player.finished.connect(player.queue_free)
		pickup.get_parent().add_child(player)
