/*
 * Puts the stacks of one Inventory in order by name, type or rarity. sort_inventory finds the
 * Inventory, warns when there is none, and passes the order number to the Bag, which does the
 * sorting. The same number chooses the summary line and the entry in the editor.
 */
#include "bag.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWSortInventoryAction : public TWMachineAction {
	TW_KIND(TWSortInventoryAction, TWMachineAction,
			"Put an Inventory's stacks in order, so that a panel draws them tidily. Nothing is added or taken away. Run it when a panel opens or after a fight.")

	// The Inventory's script has the constants.
	enum { BY_NAME, BY_TYPE, BY_RARITY };

	NodePath bag_path;
	int64_t order = BY_NAME;

	String summary_default() const override {
		// Chosen by order, so the lines must follow the enum: 2, which is BY_RARITY, gives the
		// line with the rarest first.
		static constexpr const char *lines[] = { "Order {bag} by name", "Order {bag} by what things are",
			"Order {bag} with the rarest first" };
		return line_for(order, lines, { { "bag", name_in_line(bag_path, "the inventory") } }, BY_NAME);
	}

	TW_PLAIN_WARNING(_warn,
			"Sort Inventory on {machine}: there is no Inventory to put in order. Add an Inventory node under {node}, or point Bag at one.",
			{ "node", name_in_line(bag_path) })
};

static void sort_inventory(Work<TWSortInventoryAction> &work) {
	const Bag bag(work.node(work->bag_path));
	if (!bag) {
		return TW_WARN(work, _warn);
	}
	bag.sort_by(work->order);
}

TW_DESCRIBE(TWSortInventoryAction) {
	kind.script("sort_bag");
	kind.does_once<sort_inventory>();

	TW_SETTING(bag_path, "The Inventory to put in order. Leave empty for the Inventory on this machine's own node.");
	// The numbers in this list are what order holds, so they must match the enum above.
	TW_SETTING(order, "By name, by what sort of thing they are, or with the rarest first.")
			.choice("TWInventory.SortBy", "Name:0,Type:1,Rarity:2");
}
