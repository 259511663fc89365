/*
 * Calls off delayed events that the machine's Send Event actions still hold. cancel settles which
 * event is wanted and hands the machine a test, which is put to the waiting actions and answers
 * true for the ones to call off. An empty name stands for every event in that test.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWCancelDelayedEventsAction : public ActionThatEnds {
	TW_KIND(TWCancelDelayedEventsAction, TWMachineAction,
			"Call off events this machine's Send Event actions are still waiting to send after a Delay. Examples are a bomb's BOOM when the fuse is cut, a guard's GIVE_UP when the player is seen again before the search runs out, and a hint that should not pop up once the puzzle is solved. Leaving the state that sent them calls them off as well. This is for calling them off while that state is still running. It reaches every state this machine is running, so a Send Event in a parent state, or in a parallel state beside this one, is called off too. A Send Event whose event is called off has nothing left to wait for, so it counts as finished and its state can still finish.")

	TW_ENUM(Which, ALL, ONE_EVENT)

	Which which = ALL;
	StringName event_name;

	String summary_default() const override {
		return which == ONE_EVENT ? vformat("Cancel %s if it is still waiting to be sent", event_name)
								  : String("Cancel every event still waiting to be sent");
	}
	// It names an event only to keep it from being sent.
	PackedStringArray events_sent_default() const override { return PackedStringArray(); }

	// Given for One Event without a name, in which case nothing is called off.
	TW_PLAIN_WARNING(_warn_cancel,
			"Cancel Delayed Events on {machine} has no event to call off. Pick one under Event Name, or choose All.")
};

static void cancel(Work<TWCancelDelayedEventsAction> &work) {
	const bool only_one = work->which == TWCancelDelayedEventsAction::ONE_EVENT;
	const StringName wanted = only_one ? work->event_name : StringName();
	// Has to be refused here: the test below takes an empty name as a match for everything, so One
	// Event without a name would call off all of them.
	if (only_one && wanted.is_empty()) {
		return TW_WARN(work, _warn_cancel);
	}
	// Other kinds wait too, and go on waiting.
	work.machine->cancel_timeouts(late_call(
			work.machine, "Cancel Delayed Events: which", [wanted](TWMachineBase *, const LateArguments &arguments) {
				// The first argument is the action that waits. If it isn't an object, or is of
				// another class, the test says false and its wait goes on. With BOOM wanted, a
				// Send Event holding GIVE_UP fails the comparison of names and is left waiting
				// too.
				const Object *action = object_in(arguments[0]);
				return action && action->is_class("TWSendEventAction") &&
						(wanted.is_empty() || StringName(action->get(TW_NAME("event_name"))) == wanted);
			}));
}

TW_DESCRIBE(TWCancelDelayedEventsAction) {
	kind.finishes_and_does<cancel>();

	TW_SETTING(which, "Call off every waiting event, or only one of them.");
	TW_SETTING(event_name, "With One Event, the event to call off, as the Send Event names it.")
			.shown_for<&self_type::which, ONE_EVENT>();
}
