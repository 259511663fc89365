extends RefCounted
## What the pickups of 2D and 3D have in common.

const Bag := preload("bag.gd")


static func lay(pickup: Node, words: Node, home: Node, item: Resource, count: int) -> Node:
	pickup.item = item
	pickup.how_many = 1 if item else count
	words.name = "Words"
	pickup.add_child(words)
	show_words(pickup)
	if home.is_node_ready():
		home.add_child(pickup)
	else:
		home.add_child.call_deferred(pickup)
	return pickup


static func show_words(pickup: Node) -> void:
	var thing: String = pickup.item.shown_name() if pickup.item else "gold"
	var is_one: bool = pickup.item and pickup.how_many == 1
	pickup.get_node("Words").text = thing if is_one else "%d %s" % [pickup.how_many, thing]


## To the first of the group "player" that is near. What there is no room for stays.
static func offer(pickup: Node, reach: float) -> void:
	for player in pickup.get_tree().get_nodes_in_group(&"player"):
		if not TWEnableNodeAction.is_out_of_play(player) \
				and player.global_position.distance_to(pickup.global_position) <= reach:
			if pickup.item:
				_give_items(pickup, Bag.on(player, Bag.Which.CARRIED))
			else:
				_give_gold(pickup, TWMachine.machine_of(player))
			return


static func _give_items(pickup: Node, bag: Node) -> void:
	var taken: int = bag.add(pickup.item, pickup.how_many) if bag else 0
	if taken > 0:
		_play_sound(pickup)
		pickup.how_many -= taken
		show_words(pickup)
	if pickup.how_many == 0:
		pickup.queue_free()


static func _give_gold(pickup: Node, machine: TWMachine) -> void:
	if machine and machine.has_value(pickup.gold_variable):
		_play_sound(pickup)
		pickup.queue_free()
		machine.set_value(pickup.gold_variable, machine.get_value(pickup.gold_variable) + pickup.how_many)


## The sound outlasts the pickup.
static func _play_sound(pickup: Node) -> void:
	if pickup.picked_up_sound:
		var player := AudioStreamPlayer.new()
		player.stream = pickup.picked_up_sound
		player.autoplay = true
		player.finished.connect(player.queue_free)
		pickup.get_parent().add_child(player)
