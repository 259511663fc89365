/*
 * Counts one of three things in an Inventory and stores the number in a variable. The Inventory is
 * checked first, and a missing one ends in a warning. The two slot counts need no item, so an item
 * is resolved, and its absence warned about, just when items are counted. After a warning nothing
 * is stored, and the variable keeps what it held.
 */
#include "item_settings.hpp"

using namespace godot;

enum { NO_INVENTORY, NO_ITEM };

class TWCountItemAction : public ItemAction {
	TW_KIND(TWCountItemAction, TWMachineAction,
			"Put into a variable how many of one item an Inventory carries, or how full it is: the number on an arrow counter, the coins a shop compares with a price, a panel showing 12 of 20 slots.")

	TW_ENUM(Counts, ONE_ITEM, STACKS_USED, SLOTS_FREE)

	NodePath bag_path;
	Counts counts = ONE_ITEM;
	StringName store_in = "how many";

	String summary_default() const override {
		// One line for each value of Counts, in the order of that enum.
		static constexpr const char *lines[] = { "Count the {item} in {bag} into {answer}",
			"Count the slots {bag} has in use into {answer}", "Count the slots {bag} has free into {answer}" };
		return line_for(counts, lines,
				{ { "item", item_in_line(*this) }, { "bag", name_in_line(bag_path, "the inventory") },
						{ "answer", store_in } },
				ONE_ITEM);
	}

	TW_WARNING(_warn, TWMachineBase *m, int32_t index, int32_t which) {
		// In the order of the enum at the top, whose values pick the text.
		static constexpr Warning warnings[] = {
			"Count Item on {machine}: there is no Inventory to count in. Add an Inventory node under {node}, or point Bag at one.",
			"Count Item on {machine}: {no_item}, so there is nothing to count.",
		};
		report_warning(warnings, which, m, index,
				{ { "node", name_in_line(bag_path) }, { "no_item", no_item_words(item_variable) } });
	}
};

// With 20 slots and 12 stacks this gives 8. With 12 slots and 15 stacks MIN brings the stacks down
// to 12 and the answer is 0, so an overfull Inventory can't come out at -1 and pass for one
// without a limit.
static int64_t slots_free(const Bag &bag) {
	constexpr int64_t no_limit = -1;
	const int64_t slots = bag.slots();
	return slots < 1 ? no_limit : slots - MIN(bag.stacks(), slots);
}

static void count_item(Work<TWCountItemAction> &work) {
	const Bag bag(work.node(work->bag_path));
	if (!bag) {
		TW_WARN(work, _warn, NO_INVENTORY);
	} else if (work->counts == TWCountItemAction::SLOTS_FREE) {
		work.store(work->store_in, slots_free(bag));
	} else if (work->counts == TWCountItemAction::STACKS_USED) {
		work.store(work->store_in, bag.stacks());
	} else if (const Item item = item_of(work); item.is_valid()) {
		work.store(work->store_in, bag.count(item));
	} else {
		TW_WARN(work, _warn, NO_ITEM);
	}
}

TW_DESCRIBE(TWCountItemAction) {
	kind.does_once<count_item>();

	TW_SETTING(bag_path, "The Inventory to count in. Leave empty for the Inventory on this machine's own node.");
	TW_SETTING(counts, "What to count. Slots Free is -1 for an Inventory that has no limit.");
	TW_SETTING(item, "The item to count.").resource("TWItem").shown_for<&self_type::counts, ONE_ITEM>();
	TW_SETTING(item_variable, "A Resource variable holding the item instead, such as the one Pick Item chose.")
			.shown_for<&self_type::counts, ONE_ITEM>();
	TW_SETTING(store_in, "The int variable the answer goes into.");
}
