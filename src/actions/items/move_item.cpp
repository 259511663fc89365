/*
 * Moves a number of one item, or everything, from one Inventory to another and reports how many
 * went over. move_item wraps both nodes in a Bag, finds the item and leaves the work to move_some
 * or move_everything, which both answer with a Moved. Its count goes into a variable, and is_all
 * decides which of the two events is announced. A missing Inventory ends the run before anything
 * is stored.
 */
#include "item_settings.hpp"

using namespace godot;

enum { NO_INVENTORY, NO_ITEM };

class TWMoveItemAction : public ItemAction {
	TW_KIND(TWMoveItemAction, TWMachineAction,
			"Move items from one Inventory to another: loot out of a chest, a purchase from a shop, a quest item handed over. What the other has no room for stays where it was. With no item chosen, everything moves.")

	NodePath from_path;
	NodePath to_path;
	int64_t how_many = 1;
	StringName how_many_variable;
	StringName store_moved_in;
	StringName moved_event;
	StringName no_room_event;

	String summary_default() const override {
		const String other = name_in_line(to_path, "the other inventory");
		return names_an_item() ? vformat("Move %s %s to %s", how_many_or_every(*this), item_in_line(*this), other)
							   : vformat("Move everything to %s", other);
	}

	// Also true when a variable is named but holds no item. That lets move_item tell a failed
	// choice from no choice, and stop instead of moving everything.
	bool names_an_item() const { return item.is_valid() || !item_variable.is_empty(); }

	TW_WARNING(_warn, TWMachineBase *m, int32_t index, int32_t which, bool from_missing) {
		static constexpr Warning warnings[] = {
			"Move Item on {machine}: it needs an Inventory at both ends, and {end} is missing. Add an Inventory node there, or point From or To at one.",
			"Move Item on {machine}: {no_item}, so nothing is moved. Leave Item Variable empty as well as Item to move everything.",
		};
		report_warning(warnings, which, m, index,
				{ { "end", from_missing ? "From" : "To" }, { "no_item", no_item_words(item_variable) } });
	}
};

struct Moved {
	int64_t how_many = 0;
	bool is_all = false;
};

static Moved move_some(const Bag &from, const Bag &to, const Item &item, int64_t how_many) {
	// Below 1 stands for every one there is: with 7 in the bag and how_many at 0, asked becomes 7.
	// The count has to be taken before the move.
	const int64_t asked = how_many < 1 ? from.count(item) : how_many;
	const int64_t moved = from.move_to(to, item, asked);
	// Without the first test, an item that is not there at all would give 0 asked and 0 moved, and
	// pass for a complete move.
	return { moved, asked >= 1 && moved >= asked };
}

// An item that lies in several stacks goes in one move.
static Moved move_everything(const Bag &from, const Bag &to) {
	HashSet<String> keys;
	int64_t moved = 0;
	for (const Bag::Stack &stack : from.contents()) {
		const String key = stack.item->call(TW_NAME("key"));
		// The first stack of a key moves the count for the whole item, so stacks of 5 and 3 ask
		// for 8 at once. The later stack is skipped, as it would only ask again for what had no
		// room.
		if (!keys.has(key)) {
			keys.insert(key);
			moved += from.move_to(to, stack.item, from.count(stack.item));
		}
	}
	// Judged by what is left and not by a number asked, so an Inventory that was empty from the
	// start counts as all moved.
	return { moved, from.stacks() == 0 };
}

static void move_item(Work<TWMoveItemAction> &work) {
	const Bag from(work.node(work->from_path));
	// An empty From stands for the Inventory on the machine's own node. An empty To must not, so
	// it becomes null and ends in the warning.
	const Bag to(work->to_path.is_empty() ? nullptr : work.node(work->to_path));
	const Item item = item_of(work);
	if (!from || !to) {
		// When both ends are missing, the warning names From.
		return TW_WARN(work, _warn, NO_INVENTORY, !from);
	}
	if (item.is_null() && work->names_an_item()) {
		TW_WARN(work, _warn, NO_ITEM);
		// Stores 0 so that the variable does not keep the count of an earlier run. No event is
		// sent.
		work.store(work->store_moved_in, 0);
		return;
	}
	const Moved moved = item.is_valid() ? move_some(from, to, item, how_many_of(work)) : move_everything(from, to);
	work.store(work->store_moved_in, moved.how_many);
	work.announce(moved.is_all ? work->moved_event : work->no_room_event);
}

TW_DESCRIBE(TWMoveItemAction) {
	kind.does_once<move_item>();

	TW_SETTING(from_path, "The Inventory it comes from. Leave empty for the Inventory on this machine's own node.");
	TW_SETTING(to_path, "The Inventory it goes to.");
	declare_item(kind, "The item to move. Leave this and Item Variable empty to move everything.");
	TW_SETTING(how_many, "How many of it. 0 moves every one there is.")
			.range("0,100,1,or_greater,hide_slider")
			.shown_when(&self_type::names_an_item);
	TW_SETTING(how_many_variable, "Read how many from this variable instead.").shown_when(&self_type::names_an_item);
	TW_SETTING(store_moved_in, "The variable that receives how many really moved. Empty stores nothing.");
	TW_SETTING(moved_event, "Sent when every one of them moved. Empty sends nothing.");
	TW_SETTING(no_room_event,
			"Sent when some or none moved, because the other Inventory had no room or there were not that many. Empty sends nothing.");
}
