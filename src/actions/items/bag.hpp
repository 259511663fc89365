#pragma once

#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "toolbox/gameplay/items.hpp"

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/templates/local_vector.hpp>

namespace godot {

// A resource that runs the add-on's item script.
using Item = Ref<Resource>;

// A script may answer with anything, also an object that is gone.
inline Ref<Resource> resource_in(const Variant &value) {
	return Object::cast_to<Resource>(object_in(value));
}

// A node's Inventory, which the add-on's script keeps. Whoever hears of a change in one may free it: it then holds
// nothing and has no room.
class Bag {
public:
	struct Stack {
		Item item;
		int64_t how_many = 0;
	};

	explicit Bag(Node *owner, Inventory which = Inventory::ANY);

	Node *node() const { return node_by_id(id); }
	explicit operator bool() const { return node(); }

	bool has(const Item &item, int64_t at_least = 1) const { return call(TW_NAME("has"), item, at_least).booleanize(); }
	int64_t count(const Item &item) const { return whole_part(call(TW_NAME("count"), item)); }
	int64_t room_for(const Item &item) const { return whole_part(call(TW_NAME("room_for"), item)); }
	// What it holds just now.
	LocalVector<Stack> contents() const;
	int64_t stacks() const { return whole_part(call(TW_NAME("stacks"))); }
	// Below 1 for one without a limit.
	int64_t slots() const { return whole_part(get(TW_NAME("slots"))); }
	// As one is whose slots have become fewer.
	bool is_overfull() const { return slots() > 0 && stacks() > slots(); }

	// Both answer how many fitted. The others stay where they were.
	int64_t add(const Item &item, int64_t how_many) const { return whole_part(call(TW_NAME("add"), item, how_many)); }
	int64_t move_to(const Bag &other, const Item &item, int64_t how_many) const;
	void take(const Item &item, int64_t how_many) const { call(TW_NAME("take"), item, how_many); }
	void take_everything() const { call(TW_NAME("empty")); }
	void sort_by(int64_t order) const { call(TW_NAME("sort_by"), order); }

	// Of the one that is worn.
	bool has_slot(const StringName &slot) const { return Array(get(TW_NAME("slot_names"))).has(slot); }
	Item worn_in(const StringName &slot) const { return resource_in(call(TW_NAME("worn"), slot)); }

private:
	uint64_t id = 0;

	template <typename... Args>
	Variant call(const StringName &method, const Args &...arguments) const {
		Object *inventory = ObjectDB::get_instance(id);
		return inventory ? inventory->call(method, arguments...) : Variant();
	}
	Variant get(const StringName &property) const;
};

} // namespace godot
