/*
 * Finds the node that perceives for a character and reads its target, keeping the found node until
 * the signal says that the character's children changed.
 */
#include "senses.hpp"

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/until_changed.hpp"

using namespace godot;

Node *godot::perception_of(const Node *character) {
	static UntilChanged<HeldNode> perceptions("child_order_changed");
	const auto find = [character](HeldNode &perception) { perception = HeldNode(addon::senses.child_of(character)); };
	return character ? perceptions.of(character, find).get() : nullptr;
}

Node *godot::noticed_by(const Node *perception) {
	return perception ? as_node(perception->get(TW_NAME("target"))) : nullptr;
}
