/*
 * Chooses an item from a list and puts it in a variable, without counting it as seen. offer_item
 * builds its own list of what may be offered, then pick_from chooses from it by the rarity weights
 * and store_picked writes the result. With nothing to offer, the variable is emptied and
 * none_left_event is sent.
 */
#include "random_items.hpp"

using namespace godot;

class TWOfferItemAction : public RandomItemAction {
	TW_KIND(TWOfferItemAction, TWMachineAction,
			"Choose an item to show without using it up: a pedestal the player may walk away from, or a shop shelf. Only Give Item uses it up, so what was left standing can come round again. Where every pedestal should show something new, use Pick Item.")

	bool not_taken_this_run = true;
	StringName store_in = "item";
	StringName none_left_event;

	String summary_default() const override {
		return vformat("%s = an item offered from %d%s", name_or(store_in), items.size(),
				not_taken_this_run ? " not taken yet" : "");
	}

	TW_PLAIN_WARNING(_warn,
			"Offer Item on {machine} has no Store In, so the item it picked was lost. Pick a Resource variable beside Store In.")
};

static void offer_item(Work<TWOfferItemAction> &work) {
	Array on_offer = as_item_list();
	for (const Variant &item : Array(work->items)) {
		// Entries that hold no object are dropped whatever the setting. The add-on is asked about
		// an item only when not_taken_this_run is on.
		if (object_in(item) &&
				!(work->not_taken_this_run && addon::items.call(TW_NAME("was_given"), item).booleanize())) {
			on_offer.push_back(item);
		}
	}
	constexpr bool leaves_out_seen = false;
	constexpr bool counts_as_seen = false;
	store_picked(work, pick_from(work, on_offer, leaves_out_seen, counts_as_seen));
}

TW_DESCRIBE(TWOfferItemAction) {
	kind.does_once<offer_item>();

	declare_items(kind, "The items to choose from.");
	declare_rarities(kind);
	TW_SETTING(not_taken_this_run, "Leave out items that Give Item has already given this run.");
	TW_SETTING(store_in, "The Resource variable the chosen item goes into.");
	TW_SETTING(none_left_event, "Sent when there is no item left to choose. Empty sends nothing.");
}
