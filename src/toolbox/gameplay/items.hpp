#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// The add-on keeps the items; actions and conditions only find its nodes and hand things on.

// A character may have two: what it carries and what it wears.
enum class Inventory : int64_t { ANY, CARRIED, WORN };
// Null when the node has none.
Node *inventory_on(Node *node, Inventory which = Inventory::ANY);

// Part of a warning: why the settings name no item.
String no_item_words(const StringName &item_variable);

} // namespace godot
