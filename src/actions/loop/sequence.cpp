/*
 * Sends the next event of a list on each visit and keeps its place in a machine variable.
 * send_next reads the place, wraps it round or sends the done event at the end, stores the
 * following place and then sends. An empty list is dealt with first, so there is an event to take
 * after a wrap.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/visits.hpp"

using namespace godot;

class TWSequenceAction : public TWMachineAction {
	TW_KIND(TWSequenceAction, TWMachineAction,
			"Send a different event each time this state is reached, working down a list in order. Think of a boss with three attacks in turn, a tutorial with steps, or a lift that visits its floors in order.")

	TypedArray<StringName> events;
	bool loop = true;
	StringName done_event = "Done";
	StringName progress_variable = "sequence step";

	String summary_default() const override { return vformat("Next of %d events in turn", events.size()); }

	TW_PLAIN_WARNING(_warn_no_events,
			"Sequence on {machine} has no events in its list, so it sent nothing. Add them beside Events, in the order they are sent.")
};

static void send_next(Work<TWSequenceAction> &work) {
	const TypedArray<StringName> events = work->events;
	if (events.is_empty()) {
		return TW_WARN(work, _warn_no_events);
	}
	const StringName progress = work->progress_variable;
	int64_t place = steps_taken(work.machine, progress);
	if (place >= events.size()) {
		// The place isn't touched here, so with Loop off later visits send done_event too.
		if (!work->loop) {
			work.send(work->done_event);
			return;
		}
		// With three events, place 3 becomes 0: this same visit sends the first event and stores
		// 1.
		place = 0;
	}
	const StringName event = events[place];
	// Moved on before the send, because the event may lead straight back to this state.
	if (work.store(progress, place + 1)) {
		work.machine->progress_made(work.holder, events.size());
		work.send(event);
	}
}

TW_DESCRIBE(TWSequenceAction) {
	kind.finishes_and_does<send_next>();

	TW_SETTING(events, "The events sent, one per visit, in this order.");
	TW_SETTING(loop, "Go back to the first event after the last one. Off, it stops at the last.");
	TW_SETTING(done_event, "Sent once the list is used up, when Loop is off.");
	TW_SETTING(progress_variable,
			"Where the place in the list is kept, so it survives leaving and coming back. Two Sequence actions in one machine need different names here.");
}
