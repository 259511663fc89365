#pragma once

#include "base/nodes.hpp"
#include "toolbox/nodes/switched_off.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

namespace godot {

// Gives the function every node that is in the group just now. It must not free any.
//
// Nobody is told when a node joins or leaves, so members can't be remembered. But a list of them is dear to make, and
// the groups that are asked about every frame mostly have one member, such as the player.
template <typename F>
void each_in_group(SceneTree *tree, const StringName &group, F visit) {
	const int32_t count = tree ? tree->get_node_count_in_group(group) : 0;
	if (count == 1) {
		visit(tree->get_first_node_in_group(group));
	} else if (count > 1) {
		const TypedArray<Node> members = tree->get_nodes_in_group(group);
		for (int32_t i = 0; i < count; i++) {
			visit(as_node(members[i]));
		}
	}
}

// For whoever looks for others: not those in the pool, or in a room that is switched off. One who only stands still, as
// in a cutscene, is there all the same.
inline bool is_in_play(const Node *node) {
	// Who runs isn't switched off, and that is quicker to ask.
	return node->can_process() || !is_put_aside(node);
}

template <typename F>
void each_in_play(SceneTree *tree, const StringName &group, F visit) {
	each_in_group(tree, group, [&](Node *member) {
		if (is_in_play(member)) {
			visit(member);
		}
	});
}

} // namespace godot
