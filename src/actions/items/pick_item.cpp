/*
 * Chooses an item at random by rarity and puts it in a variable. The work lies in two shared
 * templates: pick_from hands the add-on the list, the four weights and the not_seen_this_run rule,
 * and store_picked writes the answer, or empties the variable and sends none_left_event.
 */
#include "random_items.hpp"

using namespace godot;

class TWPickItemAction : public RandomItemAction {
	TW_KIND(TWPickItemAction, TWMachineAction,
			"Choose an item at random for a pedestal, a chest or a shop shelf. Rarer items come up less often. The item goes into a variable, for Give Item to give and Set Text to name.")

	bool not_seen_this_run = true;
	StringName store_in = "item";
	StringName none_left_event;

	String summary_default() const override {
		return vformat(
				"%s = an item from %d%s", name_or(store_in), items.size(), not_seen_this_run ? " not seen yet" : "");
	}

	TW_PLAIN_WARNING(_warn,
			"Pick Item on {machine} has no Store In, so the item it picked was lost. Pick a Resource variable beside Store In.")
};

static void pick_item(Work<TWPickItemAction> &work) {
	// One rule is passed here, where Offer Item passes two. Whether the pick counts as seen is
	// left to the add-on.
	store_picked(work, pick_from(work, work->items, work->not_seen_this_run));
}

TW_DESCRIBE(TWPickItemAction) {
	kind.does_once<pick_item>();

	declare_items(kind, "The items to choose from.");
	declare_rarities(kind);
	TW_SETTING(not_seen_this_run, "Leave out items that have already turned up this run.");
	TW_SETTING(store_in, "The Resource variable the chosen item goes into.");
	TW_SETTING(none_left_event, "Sent when there is no item left to choose. Empty sends nothing.");
}
