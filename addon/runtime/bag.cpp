/*
 * Keeps stacks of items on a node, and counts, adds, takes, moves, sorts and wears them. The work
 * is done by free functions that read the node's properties by name, and the script's methods at
 * the end hand their arguments to these. A carried and a worn inventory share one list of stacks;
 * an empty slot_names is what tells them apart. Adding asks for the room first, and moving is an
 * add to the other inventory followed by a take of just what fitted.
 */
#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <script/cpp_script.hpp>

#include <algorithm>
#include <tuple>

using namespace godot;

namespace {

using Item = Ref<Resource>;

const char *path = "res://addons/tarnwick/runtime/bag.gd";

// Climbs from the node's own script through its base scripts, so a script that extends this one
// counts too. A node without a script gives false.
bool is_inventory(const Node *p_node) {
	for (Ref<Script> script = p_node->get_script(); script.is_valid(); script = script->get_base_script()) {
		if (script->get_path() == path) {
			return true;
		}
	}
	return false;
}

// A character may carry one inventory and wear another, which is the one with names for its slots.
enum Which : int64_t { ANY, CARRIED, WORN };

bool is_wanted(const Node *p_node, int64_t p_which) {
	// The script is checked first, as other nodes need not have slot_names. Any value besides ANY
	// and CARRIED asks for a worn one.
	return is_inventory(p_node) &&
			(p_which == ANY || Array(p_node->get("slot_names")).is_empty() == (p_which == CARRIED));
}

bool is_same(const Item &p_a, const Item &p_b) {
	// Two empty items are the same, while an empty one and a real one are not. Separate copies of
	// an item match when their keys do.
	return p_a == p_b || (p_a.is_valid() && p_b.is_valid() && p_a->call("key") == p_b->call("key"));
}

// Writes to the Array go to the inventory's own.
Array held_by(const Node *p_bag) {
	return p_bag->get("held");
}

int64_t count(const Node *p_bag, const Item &p_item) {
	int64_t sum = 0;
	for (const Variant &entry : held_by(p_bag)) {
		const Ref<Resource> stack = entry;
		sum += is_same(stack->get("item"), p_item) ? int64_t(stack->get("how_many")) : 0;
	}
	return sum;
}

bool is_full(const Node *p_bag) {
	const int64_t slots = p_bag->get("slots");
	// With 0 slots it is never full.
	return slots > 0 && held_by(p_bag).size() >= slots;
}

Ref<Resource> new_stack(const Item &p_item) {
	Ref<Resource> stack;
	stack.instantiate();
	stack->set_script(Scripts::load("res://addons/tarnwick/runtime/item_stack.gd"));
	stack->set("item", p_item);
	// It starts at zero because add fills it by the same steps as a stack that was there before.
	stack->set("how_many", 0);
	return stack;
}

Item worn(const Node *p_bag, const StringName &p_slot) {
	if (!Array(p_bag->get("slot_names")).has(p_slot)) {
		return Item();
	}
	for (const Variant &entry : held_by(p_bag)) {
		const Item item = Ref<Resource>(entry)->get("item");
		if (item.is_valid() && StringName(item->get("equips_to")) == p_slot) {
			return item;
		}
	}
	return Item();
}

// Only one thing is worn in a slot, and only what is made for it.
int64_t room_for(const Node *p_bag, const Item &p_item) {
	const Array slot_names = p_bag->get("slot_names");
	if (!slot_names.is_empty()) {
		const StringName slot = p_item->get("equips_to");
		return slot_names.has(slot) && worn(p_bag, slot).is_null() && !is_full(p_bag) ? 1 : 0;
	}
	// One without a limit ends somewhere too, lest a wild number fills the memory.
	constexpr int64_t most_slots = 10000;
	const int64_t slots = p_bag->get("slots");
	// With this held to 32 bits and the slots to 10000, the product below stays well within 64
	// bits. A negative stack_size becomes 0 and leaves no room.
	const int64_t most = CLAMP(int64_t(p_item->get("stack_size")), int64_t(0), int64_t(INT32_MAX));
	// A free slot counts as a full stack, and the loop then adds the gaps in matching stacks. With
	// 5 slots, a stack_size of 10, one stack of 4 of this item and one stack of another, that is
	// 10 * 3 + 6 = 36.
	int64_t room = most * MAX((slots > 0 ? MIN(slots, most_slots) : most_slots) - held_by(p_bag).size(), int64_t(0));
	for (const Variant &entry : held_by(p_bag)) {
		const Ref<Resource> stack = entry;
		room += is_same(stack->get("item"), p_item) ? MAX(most - int64_t(stack->get("how_many")), int64_t(0)) : 0;
	}
	return room;
}

// As many as fit; what is left stays out.
int64_t add(const Node *p_bag, const Item &p_item, int64_t p_how_many) {
	// At least 1, or the loop that makes new stacks would not end for a worn item with a
	// stack_size of 0, since room_for gives 1 there without asking for the size.
	const int64_t most = MAX(int64_t(p_item->get("stack_size")), int64_t(1));
	const int64_t fitting = CLAMP(p_how_many, int64_t(0), room_for(p_bag, p_item));
	int64_t left = fitting;
	const auto fill = [&](const Ref<Resource> &p_stack) {
		const int64_t there = p_stack->get("how_many");
		// A stack that is already over the size has a negative gap, which the clamp turns into 0.
		const int64_t more = CLAMP(most - there, int64_t(0), left);
		p_stack->set("how_many", there + more);
		left -= more;
	};
	Array held = held_by(p_bag);
	for (const Variant &entry : held) {
		const Ref<Resource> stack = entry;
		if (is_same(stack->get("item"), p_item)) {
			fill(stack);
		}
	}
	// With a stack_size of 10 and room enough, adding 25 to a stack of 7 puts 3 there and then
	// makes stacks of 10, 10 and 2.
	while (left > 0) {
		const Ref<Resource> stack = new_stack(p_item);
		fill(stack);
		held.push_back(stack);
	}
	return fitting;
}

void take(const Node *p_bag, const Item &p_item, int64_t p_how_many) {
	Array held = held_by(p_bag);
	// Going from the end, removing a stack does not shift those still to be visited. Taking 7 from
	// stacks of 10 and 4 removes the 4 and leaves 7 in the first. Asking for more than there is
	// takes all of it.
	for (int64_t i = held.size() - 1; i >= 0 && p_how_many > 0; i--) {
		const Ref<Resource> stack = held[i];
		if (!is_same(stack->get("item"), p_item)) {
			continue;
		}
		const int64_t there = stack->get("how_many");
		const int64_t taken = MIN(there, p_how_many);
		p_how_many -= taken;
		stack->set("how_many", there - taken);
		if (taken == there) {
			held.remove_at(i);
		}
	}
}

int64_t move_to(const Node *p_bag, const Node *p_other, const Item &p_item, int64_t p_how_many) {
	// The other inventory decides how many fit, and no more than that is taken here, so what did
	// not fit stays where it was.
	const int64_t moved = p_other == p_bag ? 0 : add(p_other, p_item, MIN(p_how_many, count(p_bag, p_item)));
	take(p_bag, p_item, moved);
	return moved;
}

enum SortBy : int64_t { NAME, TYPE, RARITY };

// What is alike in that goes by name.
void sort_by(const Node *p_bag, int64_t p_order) {
	const auto rank = [p_order](const Ref<Resource> &p_stack) {
		const Item item = p_stack->get("item");
		if (item.is_null()) {
			return std::make_tuple(INT64_MAX, String(), String());
		}
		// Tuples compare from left to right, and the parts that the order does not use are equal
		// for all items. Rarity is negated so that 3 comes before 1. A stack without an item has
		// the highest first part and goes last.
		return std::make_tuple(p_order == RARITY ? -int64_t(item->get("rarity")) : 0,
				p_order == TYPE ? String(item->get("type")) : String(), String(item->call("shown_name")).to_lower());
	};
	Array held = held_by(p_bag);
	std::vector<Ref<Resource>> stacks(held.begin(), held.end());
	std::stable_sort(stacks.begin(), stacks.end(), [&](const auto &a, const auto &b) { return rank(a) < rank(b); });
	for (int64_t i = 0; i < held.size(); i++) {
		held[i] = stacks[i];
	}
}

// The stacks that a scene starts with are shared by all that are made from it.
void own_stacks(Node *p_bag, const Array &p_stacks) {
	Array own;
	for (const Variant &entry : p_stacks) {
		if (const Ref<Resource> stack = entry; stack.is_valid()) {
			// The copy is shallow: how_many becomes this inventory's own, while the item inside
			// stays shared.
			own.push_back(stack->duplicate());
		}
	}
	p_bag->set("_held", own);
}

} // namespace

static const ScriptFile file(path, "TWInventory", [](ScriptBuilder &script) {
	script.extends("Node")
			// 0 for as many as there are things to carry.
			.exported(PropertyInfo(Variant::INT, "slots", PROPERTY_HINT_RANGE, "0,100,1,or_greater"), 0)
			.exported(PropertyInfo(Variant::ARRAY, "slot_names", PROPERTY_HINT_TYPE_STRING, "21:"), Array())
			.variable("_held", Array())
			.exported(
					PropertyInfo(Variant::ARRAY, "held", PROPERTY_HINT_TYPE_STRING, "24/17:TWItemStack"),
					[](Object *self) { return self->get("_held"); },
					[](Object *self, const Variant &stacks) { own_stacks(Object::cast_to<Node>(self), stacks); })
			.static_method(
					D_METHOD("on", "node", "which"),
					[](Node *node, int64_t which) -> Node * {
						// Null comes straight back as null. The node itself is tried before its
						// children, and nothing deeper is searched.
						if (!node || is_wanted(node, which)) {
							return node;
						}
						for (int32_t i = 0; i < node->get_child_count(); i++) {
							if (is_wanted(node->get_child(i), which)) {
								return node->get_child(i);
							}
						}
						return nullptr;
					},
					0)
			.method(D_METHOD("add", "item", "how_many"),
					[](Node *self, const Item &item, int64_t how_many) { return add(self, item, how_many); })
			.method(D_METHOD("take", "item", "how_many"),
					[](Node *self, const Item &item, int64_t how_many) { take(self, item, how_many); })
			.method(
					D_METHOD("has", "item", "how_many"),
					[](Node *self, const Item &item, int64_t how_many) { return count(self, item) >= how_many; }, 1)
			.method(D_METHOD("count", "item"), [](Node *self, const Item &item) { return count(self, item); })
			.method(D_METHOD("room_for", "item"), [](Node *self, const Item &item) { return room_for(self, item); })
			.method(D_METHOD("move_to", "other", "item", "how_many"),
					[](Node *self, Node *other, const Item &item, int64_t how_many) {
						return move_to(self, other, item, how_many);
					})
			.method(D_METHOD("sort_by", "order"), [](Node *self, int64_t order) { sort_by(self, order); })
			.method(D_METHOD("empty"), [](Node *self) { held_by(self).clear(); })
			.method(D_METHOD("worn", "slot"), [](Node *self, const StringName &slot) { return worn(self, slot); })
			.method(D_METHOD("stacks"), [](Node *self) { return held_by(self).size(); })
			.method(D_METHOD("is_full"), [](Node *self) { return is_full(self); });
});
