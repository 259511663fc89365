/*
 * Takes a number of one item out of an Inventory, all of them or none. remove_item settles the
 * Bag, the item and the number first, and stops with one warning and no event when any of them
 * cannot be used. After that it sends either removed_event or not_enough_event.
 */
#include "item_settings.hpp"

using namespace godot;

enum { NOT_EVEN_ONE, NO_INVENTORY, NO_ITEM };

class TWRemoveItemAction : public ItemAction {
	TW_KIND(TWRemoveItemAction, TWMachineAction,
			"Take a number of one item out of an Inventory: a key spent on a door, the price of a purchase, a purse lifted by a thief. It takes all of them or none.")

	NodePath bag_path;
	int64_t how_many = 1;
	StringName how_many_variable;
	StringName removed_event;
	StringName not_enough_event;

	String summary_default() const override {
		return vformat("Take %s %s out of %s", how_many_in_line(*this), item_in_line(*this),
				name_in_line(bag_path, "the inventory"));
	}

	// asked is handed in because it may have been read from a variable, and then differs from
	// how_many.
	TW_WARNING(_warn, TWMachineBase *m, int32_t index, int32_t which, int64_t asked) {
		static constexpr Warning warnings[] = {
			"Remove Item on {machine}: how many is {asked}{from}, so nothing is taken out and no event is sent.",
			"Remove Item on {machine}: there is no Inventory to take anything out of. Add an Inventory node under {node}, or point Bag at one.",
			"Remove Item on {machine}: {no_item}, so there is nothing to take out.",
		};
		report_warning(warnings, which, m, index,
				{ { "asked", asked }, { "from", from_variable_words(how_many_variable) },
						{ "node", name_in_line(bag_path) }, { "no_item", no_item_words(item_variable) } });
	}
};

static void remove_item(Work<TWRemoveItemAction> &work) {
	const Bag bag(work.node(work->bag_path));
	const Item item = item_of(work);
	const int64_t asked = how_many_of(work);
	if (asked < 1 || !bag || item.is_null()) {
		// One warning at most: a number below 1 comes before a missing Inventory, and that before
		// a missing item. A number of 0 does not mean all of them here, as it does in Move Item.
		return TW_WARN(work, _warn, asked < 1 ? NOT_EVEN_ONE : !bag ? NO_INVENTORY : NO_ITEM, asked);
	}
	// Asking first is what makes it all or none. With 3 in the bag and 5 asked, nothing is taken
	// and not_enough_event is sent.
	if (bag.has(item, asked)) {
		bag.take(item, asked);
		work.send(work->removed_event);
	} else {
		work.send(work->not_enough_event);
	}
}

TW_DESCRIBE(TWRemoveItemAction) {
	kind.does_once<remove_item>();

	TW_SETTING(bag_path, "The Inventory to take it from. Leave empty for the Inventory on this machine's own node.");
	declare_item(kind, "The item to take out.");
	TW_SETTING(how_many, "How many of it, 1 or more.").range("1,100,1,or_greater,hide_slider");
	TW_SETTING(how_many_variable, "Read how many from this variable instead.");
	TW_SETTING(removed_event, "Sent when every one of them came out. Empty sends nothing.");
	TW_SETTING(not_enough_event, "Sent when there were not enough, and nothing is taken. Empty sends nothing.");
}
