/*
 * Uses an item in one of two ways, chosen by its used_up property. use_up looks for it in an
 * Inventory and applies its changes to a machine; spend_charge compares a variable with the charge
 * the item needs, sets it back to 0 and announces the item's own event. A null item does not count
 * as used up, so it goes to spend_charge and ends in not_ready_event. The same property decides
 * which settings the editor shows.
 */
#include "item_settings.hpp"

using namespace godot;

// The first three choose a line of the warnings array in _warn. NO_MACHINE has no line there and
// must stay last; _warn handles it before it comes to the array.
enum { NO_ITEM, NO_INVENTORY, DOES_NOTHING, NO_MACHINE };

static bool is_used_up(const Item &item) {
	return item.is_valid() && item->get(TW_NAME("used_up")).booleanize();
}

class TWUseItemAction : public TWMachineAction {
	TW_KIND(TWUseItemAction, TWMachineAction,
			"Use an item. One that is used up, such as a potion, comes out of an Inventory and makes its When Used changes. An active one is used once it is charged: the charge goes back to 0 and the item's own event is sent to this machine.")

	StringName item_variable;
	Item item;
	StringName charge_variable = "charge";
	StringName not_ready_event;
	NodePath bag_path;
	StringName none_left_event;
	NodePath on_path;

	String summary_default() const override {
		const String what = item_in_line(*this, not_picked());
		if (item_variable.is_empty() && item.is_null()) {
			return vformat("Use %s", what);
		}
		// An item from a variable may turn out to be of either sort. It is described by its charge
		// as long as a charge variable is set, and otherwise by the Inventory.
		return may_be_active() && !charge_variable.is_empty()
				? vformat("Use %s when %s is full", what, charge_variable)
				: vformat("Use %s from %s", what, name_in_line(bag_path, "the inventory"));
	}

	// Only of an item that is picked here is it known beforehand how it is used.
	bool is_picked() const { return item_variable.is_empty() && item.is_valid(); }
	// Unless an item is picked here, both are true and the settings for both ways are shown. With
	// one picked, exactly one of them is true.
	bool may_be_active() const { return !is_picked() || !is_used_up(item); }
	bool may_be_used_up() const { return !is_picked() || is_used_up(item); }

	// A named variable wins. The item picked beside it is then ignored, even when the variable
	// holds none.
	TW_BOUND(Item, _item, TWMachineBase *m) const {
		return item_variable.is_empty() ? item : item_in(m, item_variable);
	}

	void _warn(TWMachineBase *m, int32_t index, int32_t which, const Item &p_using) const {
		static constexpr Warning warnings[] = {
			"Use Item on {machine}: no item is picked, so nothing is used. Pick one in its Item, or a variable holding one.",
			"Use Item on {machine}: {item} is used up when used, but there is no Inventory to take it out of. Add an Inventory node under {node}, or point Bag at one.",
			"Use Item on {machine}: {item} is used up when used, but it has no When Used changes, so using it does nothing but take it out of the inventory.",
		};
		ERR_FAIL_NULL(m);
		if (which == NO_MACHINE) {
			return report_warning("Use Item on {machine}: {no_machine}, so the item is used on this machine instead.",
					m, String("use item on"), { { "no_machine", no_machine_words(m, on_path) } });
		}
		// The texts for these two name the item, so it has to be there. NO_ITEM comes with a null
		// one.
		if (which == NO_INVENTORY || which == DOES_NOTHING) {
			ERR_FAIL_COND(p_using.is_null());
		}
		report_warning(warnings, which, m, index, { { "item", text_of(p_using) }, { "node", name_in_line(bag_path) } });
	}
};

static void use_up(Work<TWUseItemAction> &work, const Item &item) {
	const Bag bag(work.node(work->bag_path));
	if (!bag) {
		return TW_WARN(work, _warn, NO_INVENTORY, item);
	}
	// Having none left is a normal outcome, so it sends an event and gives no warning.
	if (!bag.has(item)) {
		work.send(work->none_left_event);
		return;
	}
	// One must be in the Inventory either way, but an item without this flag stays there and can
	// be used again. It is taken before the changes are made, so whoever reacts to them finds the
	// number already lowered.
	if (item->get(TW_NAME("leaves_the_bag")).booleanize()) {
		bag.take(item, 1);
	}
	if (Array(item->get(TW_NAME("when_used"))).is_empty()) {
		TW_WARN(work, _warn, DOES_NOTHING, item);
	}
	MachineHandle user = changed_machine(work);
	// With a wrong On the changes go to this machine, so an item already taken out is not wasted.
	// The machine itself may be gone by now, and the handle is then made from null.
	if (!user.get()) {
		TW_WARN(work, _warn, NO_MACHINE);
		user = MachineHandle(work.machine_exists() ? work.machine : nullptr);
	}
	change_by_item(TW_NAME("use_up"), user, item);
}

static void spend_charge(Work<TWUseItemAction> &work, const Item &item) {
	const Variant charge = work.variable(work->charge_variable);
	// Negating <= makes a charge that is NaN count as not ready, which a plain "charge < needed"
	// would let through. An item that needs 4 is refused at 3.5 and used at 4.
	if (item.is_null() || !(double(whole_part(item->get(TW_NAME("charge")))) <= as_number(charge))) {
		work.send(work->not_ready_event);
		return;
	}
	// The zero is an int if the variable held an int, and a float otherwise. Charge beyond the
	// need is not kept: 6 with a need of 4 leaves 0, not 2.
	work.store(work->charge_variable, charge.get_type() == Variant::INT ? Variant(0) : Variant(0.0));
	work.finish();
	const Variant event = item->get(TW_NAME("use_event"));
	// A use_event that is not text becomes an empty name. The charge is spent all the same.
	work.announce(is_text(event) ? StringName(event) : StringName(), item);
}

static void use_item(Work<TWUseItemAction> &work) {
	const Item item = item_of(work);
	// A named variable that holds nothing gives no warning, as the player may not have found an
	// item yet. In both cases the run goes on.
	if (item.is_null() && is_empty(work->item_variable)) {
		TW_WARN(work, _warn, NO_ITEM, item);
	}
	if (is_used_up(item)) {
		use_up(work, item);
	} else {
		spend_charge(work, item);
	}
}

TW_DESCRIBE(TWUseItemAction) {
	kind.does_once<use_item>();

	TW_SETTING(item_variable,
			"A Resource variable holding the item, such as the active item the player has found. Leave empty to use the one below.");
	TW_SETTING(item, "The item to use.").resource("TWItem");
	TW_SETTING(charge_variable,
			"The float or int variable holding an active item's charge, such as the rooms cleared since it was last used.")
			.shown_when(&self_type::may_be_active);
	TW_SETTING(
			not_ready_event, "Sent when an active item is not charged yet, or there is no item. Empty sends nothing.")
			.shown_when(&self_type::may_be_active);
	TW_SETTING(bag_path,
			"The Inventory a used-up item comes out of. Leave empty for the Inventory on this machine's own node.")
			.shown_when(&self_type::may_be_used_up);
	TW_SETTING(none_left_event, "Sent when none is left in the Inventory, and nothing is used. Empty sends nothing.")
			.shown_when(&self_type::may_be_used_up);
	TW_SETTING(on_path,
			"Who is changed by a used-up item: a Machine, or a node with one on it. Leave empty for this machine.");

	TW_METHOD(_warn, "m", "index", "which", "using");
}
