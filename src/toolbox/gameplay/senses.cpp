#include "senses.hpp"

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "toolbox/nodes/claims.hpp"

using namespace godot;

Node *godot::perception_of(const Node *character) {
	return addon::senses.child_of(character);
}

Node *godot::noticed_by(const Node *perception) {
	return perception ? as_node(perception->get(TW_NAME("target"))) : nullptr;
}

bool godot::is_out_of_play(const Node *node) {
	if (node->can_process()) {
		return false;
	}
	while (node && whole_part(value_underneath(node, TW_NAME("process_mode"))) != Node::PROCESS_MODE_DISABLED) {
		node = node->get_parent();
	}
	return node;
}
