/*
 * Passes questions about inventories and items on to the add-on's scripts, and gives back the node
 * or words they answer.
 */
#include "items.hpp"

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"

using namespace godot;

Node *godot::inventory_on(Node *node, Inventory which) {
	return node ? as_node(addon::bag.call(TW_NAME("on"), node, int64_t(which))) : nullptr;
}

String godot::no_item_words(const StringName &item_variable) {
	return addon::items.call("no_item_words", item_variable);
}
