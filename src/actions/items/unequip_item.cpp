/*
 * Takes a worn item out of its slot, puts it back into the carried Inventory and undoes its stat
 * changes. unequip_item finds the two Inventories and hands them to take_off, which settles slot,
 * wearer and room before it touches anything, and returns the item or null. That result decides
 * between taken_off_event and cannot_event. A missing Inventory gives a warning and neither event.
 */
#include "item_settings.hpp"

using namespace godot;

enum { NO_INVENTORY, NO_SLOT_NAMED, NO_SUCH_SLOT, NO_MACHINE };

class TWUnequipItemAction : public ItemAction {
	TW_KIND(TWUnequipItemAction, TWMachineAction,
			"Take something off. It goes back into the carried Inventory with its stat changes undone. When there is no room for it there, it stays on.")

	NodePath worn_path;
	NodePath to_path;
	StringName slot;
	NodePath on_path;
	StringName taken_off_event;
	StringName cannot_event;

	String summary_default() const override {
		return slot.is_empty() ? vformat("Take off %s", item_in_line(*this, "nothing yet"))
							   : vformat("Take off what is worn in %s", slot);
	}

	TW_WARNING(_warn, TWMachineBase *m, int32_t index, int32_t which, bool worn_missing, const StringName &from_slot,
			Node *worn) {
		static constexpr Warning warnings[] = {
			"Unequip Item on {machine}: it needs two Inventories, one with Slot Names for what is worn and an ordinary one to put it back in, and {missing} is missing.",
			"Unequip Item on {machine}: no Slot is named and {no_item}, so it cannot tell what to take off. Name a Slot, or pick the item.",
			"Unequip Item on {machine}: {worn} has no slot called {slot}, so nothing can be taken off it. Its Slot Names are {slots}.",
			"Unequip Item on {machine}: {no_machine}, so there is nobody whose changes to undo, and it is left on. On wants a node with a Machine on it, or a Machine node.",
		};
		ERR_FAIL_NULL(m);
		PackedStringArray slots;
		// Only this case reads the slot names, so only here must worn be there. The other calls
		// pass null for it.
		if (which == NO_SUCH_SLOT) {
			ERR_FAIL_NULL(worn);
			slots = worn->get("slot_names");
		}
		// An item picked here leads to NO_SLOT_NAMED only when it has no slot of its own, so the
		// words point at its Equips To and not at the choice of item.
		const bool is_picked = item_variable.is_empty() && item.is_valid();
		report_warning(warnings, which, m, index,
				{ { "missing", missing_inventory_words(worn_missing) },
						{ "no_item",
								is_picked ? String("the item's Equips To is empty") : no_item_words(item_variable) },
						{ "worn", worn }, { "slot", from_slot }, { "slots", String(", ").join(slots) },
						{ "no_machine", which == NO_MACHINE ? no_machine_words(m, on_path) : String() } });
	}
};

// What came off. Null when all stays as it was.
static Item take_off(Work<TWUnequipItemAction> &work, const Bag &worn, const Bag &carried) {
	// A named slot wins: the item is then not looked up, and whatever is worn there comes off.
	// Without one, the item gives the slot, and named is kept for the comparison below.
	const Item named = is_empty(work->slot) ? item_of(work) : Item();
	const StringName slot = named.is_valid() ? slot_of(named) : work->slot;
	if (is_empty(slot)) {
		// Neither of these warnings returns, so a wrong On is still reported in the same run as a
		// wrong slot.
		TW_WARN(work, _warn, NO_SLOT_NAMED, false, slot, nullptr);
	} else if (!worn.has_slot(slot)) {
		TW_WARN(work, _warn, NO_SUCH_SLOT, false, slot, worn.node());
	}
	// Settled before the item moves. If it came off first and no machine was found, its changes
	// would stay in force with nothing worn.
	const MachineHandle wearer = changed_machine(work);
	if (!wearer.get()) {
		TW_WARN(work, _warn, NO_MACHINE, false, slot, nullptr);
		return Item();
	}
	const Item old = worn.worn_in(slot);
	// Three refusals without a warning: the slot is empty, it holds another item than the one
	// named, or there is no room. Room is asked before take, as an item taken out with nowhere to
	// go would be lost. With a slot given, named is null and the second test does not apply.
	if (old.is_null() || (named.is_valid() && named != old) || carried.room_for(old) == 0) {
		return Item();
	}
	worn.take(old, 1);
	carried.add(old, 1);
	// After it has arrived: whoever watches a stat may use up the room that was meant for it.
	change_by_item(TW_NAME("undo_changes"), wearer, old);
	return old;
}

static void unequip_item(Work<TWUnequipItemAction> &work) {
	// The second argument tells the two sorts of Inventory apart, so both paths may be left empty
	// when both lie on this machine's own node.
	const Bag worn(work.node(work->worn_path), Inventory::WORN);
	const Bag carried(work.node(work->to_path), Inventory::CARRIED);
	if (!worn || !carried) {
		return TW_WARN(work, _warn, NO_INVENTORY, !worn, StringName(), nullptr);
	}
	if (const Item old = take_off(work, worn, carried); old.is_valid()) {
		work.announce(work->taken_off_event, old);
	} else {
		work.send(work->cannot_event);
	}
}

TW_DESCRIBE(TWUnequipItemAction) {
	kind.does_once<unequip_item>();

	TW_SETTING(worn_path,
			"The Inventory with Slot Names, holding what is worn. Leave empty for the one on this machine's own node.");
	TW_SETTING(
			to_path, "The Inventory it goes back into. Leave empty for the ordinary one on this machine's own node.");
	TW_SETTING(
			slot, "The slot to empty, one of the worn Inventory's Slot Names. Leave empty to take off the item below.");
	TW_SETTING(item, "The item to take off when no slot is named. Another item in its slot stays on.")
			.resource("TWItem");
	TW_SETTING(item_variable, "A Resource variable holding that item instead.");
	TW_SETTING(on_path,
			"Whose stats the item was changing: a Machine, or a node with one on it. Leave empty for this machine.");
	TW_SETTING(
			taken_off_event, "Sent once it is off and back in the Inventory, carrying the item. Empty sends nothing.");
	TW_SETTING(cannot_event,
			"Sent instead when nothing or another item is worn there, or there is no room for it. Empty sends nothing.");
}
