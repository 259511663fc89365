extends RefCounted
## Keeps the one node that moves all walkers in bulk.

static var _lane: Node


static func lane_for(node: Node) -> Node:
	if not is_instance_valid(_lane) and node.is_inside_tree():
		_lane = ClassDB.instantiate(&"TWFastLane")
		_lane.name = "TarnwickFastLane"
		_lane.process_mode = Node.PROCESS_MODE_ALWAYS
		node.get_tree().root.add_child.call_deferred(_lane)
	return _lane
