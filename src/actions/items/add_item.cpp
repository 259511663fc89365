/*
 * Puts a number of one item into an inventory and sends one event for how it went. add_item looks
 * up the inventory, the item and the number before it changes anything. If one of them is no good
 * it reports a single warning and sends nothing. Otherwise what the inventory says it took in
 * decides between the two events.
 */
#include "item_settings.hpp"

using namespace godot;

// Used as the index into the texts of _warn, so the order has to match.
enum { NOT_EVEN_ONE, NO_INVENTORY, NO_ITEM };

class TWAddItemAction : public ItemAction {
	TW_KIND(TWAddItemAction, TWMachineAction,
			"Put a number of one item into an Inventory: loot into the player's pack, stock onto a shop shelf, a key into a chest.")

	NodePath bag_path;
	int64_t how_many = 1;
	StringName how_many_variable;
	StringName added_event;
	StringName no_room_event;

	String summary_default() const override {
		return vformat("Put %s %s in %s", how_many_in_line(*this), item_in_line(*this),
				name_in_line(bag_path, "the inventory"));
	}

	TW_WARNING(_warn, TWMachineBase *m, int32_t index, int32_t which, int64_t asked) {
		static constexpr Warning warnings[] = {
			"Add Item on {machine}: how many is {asked}{from}, so nothing is put in and no event is sent.",
			"Add Item on {machine}: there is no Inventory to put anything in. Add an Inventory node under {node}, or point Bag at one.",
			"Add Item on {machine}: {no_item}, so there is nothing to put in the inventory.",
		};
		report_warning(warnings, which, m, index,
				{ { "asked", asked }, { "from", from_variable_words(how_many_variable) },
						{ "node", name_in_line(bag_path) }, { "no_item", no_item_words(item_variable) } });
	}
};

static void add_item(Work<TWAddItemAction> &work) {
	const Bag bag(work.node(work->bag_path));
	const Item item = item_of(work);
	const int64_t asked = how_many_of(work);
	if (asked < 1 || !bag || item.is_null()) {
		// When several things are wrong only the first is told, in the order number, inventory,
		// item. Asking for 0 with no inventory warns about the 0.
		return TW_WARN(work, _warn, asked < 1 ? NOT_EVEN_ONE : !bag ? NO_INVENTORY : NO_ITEM, asked);
	}
	// If 5 are asked for and add answers 3, not all fitted and No Room Event is sent.
	const bool all_fitted = bag.add(item, asked) >= asked;
	work.send(all_fitted ? work->added_event : work->no_room_event);
}

TW_DESCRIBE(TWAddItemAction) {
	kind.does_once<add_item>();

	TW_SETTING(bag_path, "The Inventory to put it in. Leave empty for the Inventory on this machine's own node.");
	declare_item(kind, "The item to put in.");
	TW_SETTING(how_many, "How many of it, 1 or more.").range("1,100,1,or_greater,hide_slider");
	TW_SETTING(how_many_variable, "Read how many from this variable instead.");
	TW_SETTING(added_event, "Sent when every one of them went in. Empty sends nothing.");
	TW_SETTING(no_room_event,
			"Sent when there was no room for all of them. Those that fitted stay in. Empty sends nothing.");
}
