extends RefCounted
## Lets a body notice those of a group, whatever layers they are on.


static func notice(node: Node, who: String) -> void:
	if node.is_inside_tree() and who != "":
		for member in node.get_tree().get_nodes_in_group(who):
			if &"collision_layer" in member:
				node.collision_mask |= member.collision_layer
