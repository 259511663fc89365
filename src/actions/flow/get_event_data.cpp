/*
 * Stores what an event carried, and who sent it, in the machine's variables, and sends another
 * event when nothing was carried. read() looks both up by event name, or takes the machine's
 * latest event when no name is set. The fallback event goes out last, after the variables have
 * been dealt with.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWGetEventDataAction : public TWMachineAction {
	TW_KIND(TWGetEventDataAction, TWMachineAction,
			"Read the value an event arrived with. Send Event can carry anything (who touched the door, how much damage was dealt, which button was pressed), and the state that catches the event reads it with this. Put it in the state the transition leads to. The value is there for the frame the event arrives, so read it in the first action of that state.")

	StringName event_name;
	StringName store_in;
	StringName store_sender_in;
	Variant if_it_carried_nothing;
	StringName nothing_event;

	String summary_default() const override {
		const String event = name_or(event_name, "the event");
		// With only the sender kept, the line leaves out the value.
		if (store_in.is_empty() && !store_sender_in.is_empty()) {
			return vformat("%s = who sent %s", store_sender_in, event);
		}
		const String carried = vformat("%s = what %s carried", store_in, event);
		return store_sender_in.is_empty() ? carried : vformat("%s, %s = who sent it", carried, store_sender_in);
	}
	PackedStringArray events_sent_default() const override { return those_set({ nothing_event }); }
};

// The latest event, whether named or not, is answered from the machine's own record. Any other
// name is looked up in the record TWMachineBase keeps by event name, where the cast turns a sender
// that isn't a Node into null.
static Variant sender(const TWMachineBase *machine, const StringName &event) {
	const StringName last = machine->_core_last_event_name();
	if (event.is_empty() || event == last) {
		return machine->last_event_sender();
	}
	return Object::cast_to<Node>(TWMachineBase::sender_of(event));
}

static void read(Work<TWGetEventDataAction> &work) {
	const StringName wanted = work->event_name;
	const Variant carried = wanted.is_empty() ? work.machine->last_event_data() : work.machine->event_data(wanted);
	const bool is_nothing = holds_nothing(carried);
	// The sender goes first, and the value is stored only if that call returns true.
	if (work.store(work->store_sender_in, sender(work.machine, wanted))) {
		work.store(work->store_in, is_nothing ? own_copy(work->if_it_carried_nothing) : carried);
	}
	// Decided by what the event carried, not by what was stored, so the event is sent even when a
	// replacement value went into the variable.
	if (is_nothing) {
		work.send(work->nothing_event);
	}
}

TW_DESCRIBE(TWGetEventDataAction) {
	kind.does_once<read>();

	TW_SETTING(event_name, "The event to read. Leave it empty to read whichever event brought the machine here.");
	TW_SETTING(store_in, "The variable the value goes into.");
	TW_SETTING(store_sender_in,
			"Also keep who sent it, meaning the node whose machine sent the event with Send Event, such as the soldier whose shot hit. Empty keeps nothing.");
	TW_SETTING(if_it_carried_nothing,
			"Used when the event carried nothing, so the variable is never left holding the last event's value.");
	TW_SETTING(nothing_event,
			"Event sent when there was nothing to read, because the event carried no value or it was not waiting this frame.");
}
