#pragma once

#include "item_settings.hpp"

namespace godot {

// For the kinds that choose from a list `items`, the rarer ones less often.

// The same items in a list that takes nothing else, which is the very list when it is one already.
Array as_item_list(const Array &items = Array());

class RandomItemAction : public TWMachineAction {
public:
	Array items = as_item_list();
	double common_chance = 60;
	double uncommon_chance = 25;
	double rare_chance = 12;
	double legendary_chance = 3;

	void keep_items_typed() { items = as_item_list(items); }
};

template <typename T>
void declare_items(Kind<T> &kind, const char *help) {
	kind.template setting<&T::items, &T::keep_items_typed>("items", help)
			.hint(PROPERTY_HINT_TYPE_STRING, "24/17:TWItem");
}

template <typename T>
void declare_rarities(Kind<T> &kind) {
	const char *weight = "0,100,0.1,or_greater,hide_slider";
	kind.template setting<&T::common_chance>(
				"common_chance", "How likely a Common item is, against the others. The four need not add up to 100.")
			.range(weight);
	kind.template setting<&T::uncommon_chance>("uncommon_chance", "How likely an Uncommon item is.").range(weight);
	kind.template setting<&T::rare_chance>("rare_chance", "How likely a Rare item is.").range(weight);
	kind.template setting<&T::legendary_chance>("legendary_chance", "How likely a Legendary item is.").range(weight);
}

// The add-on chooses, under the rules that follow the list. Null when there is none left.
template <typename T, typename... Rules>
Item pick_from(const Work<T> &work, const Array &items, Rules... rules) {
	PackedFloat32Array weights;
	for (const double chance :
			{ work->common_chance, work->uncommon_chance, work->rare_chance, work->legendary_chance }) {
		weights.push_back(chance);
	}
	return resource_in(addon::items.call(TW_NAME("pick"), items, weights, rules...));
}

// When none was left, the variable is emptied.
template <typename T>
void store_picked(Work<T> &work, const Item &picked) {
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn);
	}
	work.store(work->store_in, picked.is_valid() ? Variant(picked) : Variant());
	if (picked.is_null()) {
		work.send(work->none_left_event);
	}
}

} // namespace godot
