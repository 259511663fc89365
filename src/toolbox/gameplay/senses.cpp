#include "senses.hpp"

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"

using namespace godot;

Node *godot::perception_of(const Node *character) {
	return addon::senses.child_of(character);
}

Node *godot::noticed_by(const Node *perception) {
	return perception ? as_node(perception->get(TW_NAME("target"))) : nullptr;
}
