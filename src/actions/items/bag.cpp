/*
 * Remembers an Inventory by its instance id and looks the object up anew at each use, so a Bag can
 * outlive the node without holding a stale pointer.
 */
#include "bag.hpp"

using namespace godot;

Bag::Bag(Node *owner, Inventory which) {
	if (const Node *inventory = inventory_on(owner, which)) {
		id = inventory->get_instance_id();
	}
}

LocalVector<Bag::Stack> Bag::contents() const {
	LocalVector<Stack> found;
	// An entry that is gone, or whose item is no valid resource, is left out.
	for (const Variant &each : Array(get(TW_NAME("held")))) {
		const Object *entry = object_in(each);
		const Item item = entry ? resource_in(entry->get(TW_NAME("item"))) : Item();
		if (item.is_valid()) {
			found.push_back({ item, whole_part(entry->get(TW_NAME("how_many"))) });
		}
	}
	return found;
}

int64_t Bag::move_to(const Bag &other, const Item &item, int64_t how_many) const {
	return other ? whole_part(call(TW_NAME("move_to"), other.node(), item, how_many)) : 0;
}

Variant Bag::get(const StringName &property) const {
	const Object *inventory = ObjectDB::get_instance(id);
	return inventory ? inventory->get(property) : Variant();
}
