#include "items.hpp"

#include "base/addon_script.hpp"
#include "base/name.hpp"
#include "base/values.hpp"

using namespace godot;

static AddonScript bag_script("res://addons/tarnwick/runtime/bag.gd");
static AddonScript items_script("res://addons/tarnwick/runtime/tarnwick_items.gd");

Node *godot::inventory_on(Node *node, Inventory which) {
	return node ? Object::cast_to<Node>(object_in(bag_script.call(TW_NAME("on"), node, int64_t(which)))) : nullptr;
}

String godot::no_item_words(const StringName &item_variable) {
	return items_script.call("no_item_words", item_variable);
}
