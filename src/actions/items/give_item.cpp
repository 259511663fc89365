/*
 * Finds the item and the machine that receives it, then has one of the add-on's rules give the
 * item or take it away. An empty path means this machine, and otherwise the named node or one
 * above it must have a machine. If the machine or the item is missing, it warns, changes nothing
 * and sends no event.
 */
#include "item_settings.hpp"

#include "base/node_paths.hpp"

using namespace godot;

enum { NO_MACHINE, NO_ITEM };

class TWGiveItemAction : public ItemAction {
	TW_KIND(TWGiveItemAction, TWMachineAction,
			"Give an item to a machine, usually the player's. Every stat the item changes is changed there, and the item counts as held in this run and as found for good. Remove takes it back and undoes its changes.")

	TW_ENUM(What, GIVE, REMOVE)

	What what = GIVE;
	NodePath machine_path;
	StringName item_event;

	String summary_default() const override {
		return vformat(what == GIVE ? "Give %s to %s" : "Take %s back from %s", item_in_line(*this, not_picked()),
				name_in_line(machine_path, "this machine"));
	}

	TW_WARNING(_warn, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			{ "Give Item on {machine}: {no_machine}, so there is nobody to give it to and none of the item's changes are made. Machine wants a node with a Machine on it, or under it.",
					Told::EVERY_TIME },
			"Give Item on {machine}: {no_item}, so nothing is {done}.",
		};
		ERR_FAIL_NULL(m);
		// Looked up again to tell two cases apart: a node without a machine, and no node at all.
		const Node *node = node_at(m, machine_path);
		const String no_machine = node ? vformat("%s has no Machine on it or above it", node->get_name())
									   : String("the node named in Machine was not found");
		report_warning(warnings, which, m, index,
				{ { "no_machine", no_machine }, { "no_item", no_item_words(item_variable) },
						{ "done", what == GIVE ? "given" : "taken back" } });
	}
};

static void give_item(Work<TWGiveItemAction> &work) {
	const Item item = item_of(work);
	const MachineHandle receiver(work->machine_path.is_empty()
					? work.machine
					: TWMachine::machine_of_or_above(work.node(work->machine_path)));
	if (!receiver.get() || item.is_null()) {
		// The machine comes first: when both are missing, the warning is about the machine.
		return TW_WARN(work, _warn, receiver.get() ? NO_ITEM : NO_MACHINE);
	}
	const bool gives = work->what == TWGiveItemAction::GIVE;
	// A receiver that hasn't started is changed once it does, so the event below can go out before
	// its stats have changed.
	change_by_item(gives ? TW_NAME("give") : TW_NAME("take_away"), receiver, item);
	// Taking back passes an empty name, even if an event is still set from when the action gave.
	work.announce(gives ? work->item_event : StringName(), item);
}

TW_DESCRIBE(TWGiveItemAction) {
	kind.does_once<give_item>();

	TW_SETTING(what, "Give the item, or take it back.");
	declare_item(kind, "The item to give or to take back.");
	TW_SETTING(machine_path,
			"Who gets it: a Machine, or a node with one on it or above it, such as the player. Leave empty for this machine.");
	TW_SETTING(item_event,
			"Sent to this machine after giving, carrying the item, so that the game can show its name and line. Empty sends nothing.")
			.shown_for<&self_type::what, GIVE>();
}
