/*
 * Hands out one item of a list per visit and sends an event to say whether there was one. The
 * place is kept in a machine variable rather than in the action, so it is still there when the
 * state is reached again. take_next fetches the list through list_to_walk, reads the place, stores
 * the item with its index, moves the place on and sends the event last. A list that is missing or
 * of the wrong type is treated as empty, and that leads to the done event.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/visits.hpp"

using namespace godot;

// Used as an index into the warnings below, so both have to keep the same order.
enum { NO_VARIABLE, NO_LIST };

class TWForEachAction : public TWMachineAction {
	TW_KIND(TWForEachAction, TWMachineAction,
			"Walk through a list one item at a time, such as every enemy in the room, every spawn point or every line of dialogue. Each time this state is reached it hands out the next item and sends the Next event. When the list runs out it sends Done instead. The usual shape is two states in a ring. This one has Next leading to the state that does the work, and that state's FINISHED leads back here. Done takes you out of the ring.")

	StringName list_variable = "list";
	StringName store_item_in = "item";
	StringName store_index_in;
	StringName next_event = "Next";
	StringName done_event = "Done";
	StringName progress_variable = "for each step";
	bool start_again_when_done = true;

	String summary_default() const override { return vformat("Next of %s into %s", list_variable, store_item_in); }

	TW_WARNING(_warn_for_each, TWMachineBase *m, int32_t index, int32_t which, const Variant &held) {
		static constexpr Warning warnings[] = {
			"For Each on {machine}: this machine has no variable called {list}, so there was nothing to walk through and it sent {event}. Pick the variable holding the list beside List Variable.",
			"For Each on {machine}: {list} holds {held}, which is not a list, so there was nothing to walk through and it sent {event}. Fill it with the Array action, or make it an Array in the Variables tab.",
		};
		report_warning(warnings, which, m, index,
				{ { "list", list_variable }, { "held", text_of(held) }, { "event", done_event } });
	}
};

// Gives an empty array for whatever isn't an Array, after a warning. take_next then finds no item
// and sends done_event, just as the warning says. Packed arrays have Variant types of their own
// and are turned down too.
static Array list_to_walk(const Work<TWForEachAction> &work) {
	const StringName variable = work->list_variable;
	const Variant held = work.variable(variable);
	if (held.get_type() != Variant::ARRAY) {
		TW_WARN(work, _warn_for_each, work.has_variable(variable) ? NO_LIST : NO_VARIABLE, held);
		return Array();
	}
	return held;
}

static void take_next(Work<TWForEachAction> &work) {
	const Array list = list_to_walk(work);
	const StringName progress = work->progress_variable;
	const int64_t place = steps_taken(work.machine, progress);
	// With three items, the visits at places 0, 1 and 2 hand one out and the visit at place 3
	// sends done_event. Testing for >= also covers a list that has become shorter since the last
	// visit.
	if (place >= list.size()) {
		if (work->start_again_when_done) {
			// Cleared before the event goes out, because the event may lead straight back here.
			// When this is switched off the count stays at the end, and later visits send
			// done_event again.
			work.store(progress, 0);
		}
		work.send(work->done_event);
		return;
	}
	// Item and index are in place before next_event is sent, so the state it leads to can read
	// them at once.
	work.store(work->store_item_in, list[place]);
	work.store(work->store_index_in, place);
	// The place moves on before the event. If the store returns false nothing is sent, as the next
	// visit could hand out the same item again.
	if (work.store(progress, place + 1)) {
		work.machine->progress_made(work.holder, list.size());
		work.send(work->next_event);
	}
}

TW_DESCRIBE(TWForEachAction) {
	kind.finishes_and_does<take_next>();

	TW_SETTING(list_variable, "The variable holding the list, as filled by the Array action.");
	TW_SETTING(store_item_in, "The variable the current item is put into, for the next state to use.");
	TW_SETTING(store_index_in, "The variable the item's place in the list is put into. Empty stores nothing.");
	TW_SETTING(next_event, "Sent when there was another item. Point a transition at the state that does the work.");
	TW_SETTING(done_event, "Sent when the list has run out.");
	TW_SETTING(progress_variable,
			"Where the count of how far through it is kept, so the walk survives leaving and coming back. Two For Each actions in one machine need different names here.");
	TW_SETTING(start_again_when_done,
			"Start again from the first item once the list has run out. Off leaves it finished until you reset the count yourself.");
}
