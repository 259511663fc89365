/*
 * Moves a carried item into its slot in the worn Inventory and brings back what was there. put_on
 * checks everything that can be known beforehand: the slot, that the item is carried, and the
 * machine whose stats change. exchange then moves both items or returns them to where they were.
 * Stats are touched only after it succeeds, the old item's changes being undone before the new
 * one's are made.
 */
#include "item_settings.hpp"

using namespace godot;

enum { NO_INVENTORY, NO_ITEM, NO_SLOT, NO_MACHINE };

class TWEquipItemAction : public ItemAction {
	TW_KIND(TWEquipItemAction, TWMachineAction,
			"Wear something: a sword into the weapon slot, a helmet onto the head. Its stat changes last while it is worn, and what was in the slot goes back into the carried Inventory. The character needs two Inventories: one with Slot Names, and an ordinary one.")

	NodePath worn_path;
	NodePath from_path;
	NodePath on_path;
	StringName equipped_event;
	StringName cannot_event;

	String summary_default() const override { return vformat("Wear %s", item_in_line(*this)); }

	TW_WARNING(
			_warn, TWMachineBase *m, int32_t index, int32_t which, bool worn_missing, const Item &wearing, Node *worn) {
		static constexpr Warning warnings[] = {
			"Equip Item on {machine}: it needs two Inventories, one with Slot Names for what is worn and an ordinary one for what is carried, and {missing} is missing.",
			"Equip Item on {machine}: {no_item}, so there is nothing to wear.",
			"Equip Item on {machine}: {item} goes in no slot {worn} has. Set the item's Slot to one of that inventory's Slot Names.",
			"Equip Item on {machine}: {no_machine}, so there is nobody for {item} to change and it is not put on. On wants a node with a Machine on it, or a Machine node.",
		};
		ERR_FAIL_NULL(m);
		// Both texts name the item, and the one about the slot also names the worn Inventory, so
		// these must be there.
		if (which == NO_SLOT || which == NO_MACHINE) {
			ERR_FAIL_COND(wearing.is_null());
		}
		if (which == NO_SLOT) {
			ERR_FAIL_NULL(worn);
		}
		report_warning(warnings, which, m, index,
				{ { "missing", missing_inventory_words(worn_missing) }, { "no_item", no_item_words(item_variable) },
						{ "item", text_of(wearing) }, { "worn", worn },
						{ "no_machine", which == NO_MACHINE ? no_machine_words(m, on_path) : String() } });
	}
};

// The item takes the place of what was worn, if anything was. False when either doesn't fit, and nothing has moved
// then: what has just left an Inventory can go back, unless that holds more than it has slots.
static bool exchange(const Bag &carried, const Bag &worn, const Item &item, const Item &old) {
	if (old.is_null()) {
		// Added before it is taken: if worn has no room, carried hasn't been touched yet.
		if (worn.add(item, 1) == 0) {
			return false;
		}
		carried.take(item, 1);
		return true;
	}
	// An overfull Inventory may refuse even what has just left it, and then the steps below
	// couldn't be undone. An overfull carried one will do if it has room for the old item already.
	if (worn.is_overfull() || (carried.is_overfull() && carried.room_for(old) == 0)) {
		return false;
	}
	worn.take(old, 1);
	if (worn.add(item, 1) > 0) {
		// It fits beside the item, or needs its place.
		const bool fits_beside = carried.add(old, 1) > 0;
		// With 12 of 12 slots carried, the old item finds no room at first. Taking the new one may
		// empty a slot, and the second add then succeeds. If the old item did fit beside it, that
		// second add is skipped, so it isn't added twice.
		carried.take(item, 1);
		if (fits_beside || carried.add(old, 1) > 0) {
			return true;
		}
		// The old item fits neither way, so the new one returns to carried and leaves worn, which
		// makes room for the old one below.
		carried.add(item, 1);
		worn.take(item, 1);
	}
	// Also reached when worn refused the new item, and then this is all there is to put back.
	worn.add(old, 1);
	return false;
}

static bool put_on(Work<TWEquipItemAction> &work, const Bag &carried, const Bag &worn, const Item &item) {
	const StringName slot = slot_of(item);
	if (is_empty(slot) || !worn.has_slot(slot)) {
		TW_WARN(work, _warn, NO_SLOT, false, item, worn.node());
		return false;
	}
	if (!carried.has(item)) {
		return false;
	}
	const MachineHandle wearer = changed_machine(work);
	// Checked before the exchange, so that no item is worn without a machine to change.
	if (!wearer.get()) {
		TW_WARN(work, _warn, NO_MACHINE, false, item, nullptr);
		return false;
	}
	// Read before the exchange, which puts the new item into this slot.
	const Item old = worn.worn_in(slot);
	if (!exchange(carried, worn, item, old)) {
		return false;
	}
	// After both have arrived: whoever watches a stat may use up the room that was meant for one.
	if (old.is_valid()) {
		change_by_item(TW_NAME("undo_changes"), wearer, old);
	}
	change_by_item(TW_NAME("apply_changes"), wearer, item);
	return true;
}

static void equip_item(Work<TWEquipItemAction> &work) {
	const Bag worn(work.node(work->worn_path), Inventory::WORN);
	const Bag carried(work.node(work->from_path), Inventory::CARRIED);
	const Item item = item_of(work);
	if (!worn || !carried || item.is_null()) {
		// The flag picks which Inventory the text calls missing. When both are, it names the worn
		// one.
		return TW_WARN(work, _warn, worn && carried ? NO_ITEM : NO_INVENTORY, !worn, nullptr, nullptr);
	}
	if (put_on(work, carried, worn, item)) {
		work.announce(work->equipped_event, item);
	} else {
		// Follows the warnings about the slot and the machine too, but not those given above.
		work.send(work->cannot_event);
	}
}

TW_DESCRIBE(TWEquipItemAction) {
	kind.does_once<equip_item>();

	TW_SETTING(worn_path,
			"The Inventory with Slot Names, holding what is worn. Leave empty for the one on this machine's own node.");
	TW_SETTING(from_path,
			"The Inventory the item is carried in. Leave empty for the ordinary one on this machine's own node.");
	declare_item(kind, "The item to wear.");
	TW_SETTING(on_path,
			"Whose stats the item changes: a Machine, or a node with one on it. Leave empty for this machine.");
	TW_SETTING(equipped_event, "Sent once it is worn, carrying the item. Empty sends nothing.");
	TW_SETTING(cannot_event,
			"Sent instead when it is not carried, fits no slot, or there is no room for what was worn before. Empty sends nothing.");
}
