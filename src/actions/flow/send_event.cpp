/*
 * Sends a named event, with or without a value, to this machine, a group, a node's machines or
 * every machine. start() decides when: at once, through a delayed call, or, on Every Frame, from a
 * noted time after which go_on() sends at each update. All of these end in send_now(), which
 * checks the settings, notes the sender and picks the route. The value is read there, so a delayed
 * event carries what the variable holds when it is sent, not when the wait began.
 */
#include "kind/kind.hpp"

using namespace godot;

// Picks the message in _warn_send, so the order must match the list there.
enum { NO_EVENT, NO_GROUP, NO_NODE, NO_MACHINE };

class TWSendEventAction : public TWMachineAction {
	TW_KIND(TWSendEventAction, TWMachineAction,
			"Send a named event to this machine, to every machine in a group, or to every machine in the game. A transition with the same name in its Event field takes it.")

	TW_ENUM(Reach, THIS_MACHINE, A_GROUP, EVERY_MACHINE, A_NODE)

	StringName event_name;
	Reach reach = THIS_MACHINE;
	StringName to_group;
	NodePath to_node_path;
	Variant data;
	StringName data_variable;
	double delay = 0.0;
	StringName delay_variable;

	struct Memory {
		// On Every Frame, when the delay is over, in seconds since the state began.
		double starts_at = 0;
	};

	bool uses_run_mode_default() const override { return true; }
	String summary_default() const override;
	// True only when nothing can make it wait. A delay from a variable isn't known until the state
	// runs, so it counts as a wait here even if it turns out to be 0.
	bool finishes_as_it_starts_default() const override {
		return !repeats() && delay <= 0 && delay_variable.is_empty() && is_typed_in("delay");
	}
	bool needs_every_tick_default() const override { return repeats(); }
	PackedStringArray events_sent_default() const override { return those_set({ event_name }); }

	TW_BOUND(static void, note_sender, const StringName &sent, Object *from) { TWMachineBase::note_sender(sent, from); }
	TW_BOUND(static Node *, sender_of, const StringName &sent) {
		return Object::cast_to<Node>(TWMachineBase::sender_of(sent));
	}
	// For the add-on's scripts, which have news for somebody.
	TW_BOUND(static void, _tell, Node *node, const StringName &event, const Variant &news) {
		// Does nothing without a machine on or above the node, or without an event name. The first
		// machine found does the sending, to all that were found, itself included.
		const Machines machines = TWMachine::machines_of_or_above(node);
		if (!machines.is_empty() && !is_empty(event)) {
			machines[0].get()->send_event_to(machines, event, news);
		}
	}
	TW_BOUND(void, _send_later, TWMachineBase *m, int32_t index) {
		TWMachineBase::native_action("send_event", 3, this, m, index);
	}

	TW_WARNING(_warn_send, TWMachineBase *m, int32_t index, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Send Event on {machine} has no Event Name, so nothing is sent. Type or pick the event to send.",
			"Send Event on {machine}: Reach is A Group, but no group is picked, so nobody hears {event}. Pick the group under To Group.",
			"Send Event on {machine}: To Node points at no node, so nobody hears {event}. Pick the node whose machine should hear it.",
			"Send Event on {machine}: {node} has no machine, on it or on anything it sits in, so nobody hears {event}. Pick a node with a Machine.",
		};
		report_warning(warnings, which, m, index, { { "event", event_name }, { "node", node } });
	}
};

String TWSendEventAction::summary_default() const {
	String words = vformat("Send %s", event_name);
	if (reach == A_GROUP) {
		words += vformat(" to %s", to_group);
	} else if (reach == A_NODE) {
		words += vformat(" to %s", name_in_line(to_node_path));
	} else if (reach == EVERY_MACHINE) {
		words += " to every machine";
	}
	// The variable wins over the typed value, and a value that holds nothing isn't mentioned.
	if (!data_variable.is_empty() || !holds_nothing(data)) {
		words += vformat(" carrying %s", name_or(data_variable, said(data)));
	}
	if (!delay_variable.is_empty() || delay > 0) {
		words += vformat(" after %s s", amount_in_line(delay, delay_variable));
	}
	return words;
}

static void send_to_node(Work<TWSendEventAction> &work, const StringName &event, const Variant &data) {
	Node *node = work.node(work->to_node_path);
	const Machines machines = TWMachine::machines_of_or_above(node);
	// An empty list has two causes, a path that finds no node and a node without a machine.
	// Whether node is null tells which to report.
	if (machines.is_empty()) {
		TW_WARN(work, _warn_send, node ? NO_MACHINE : NO_NODE, node);
	} else {
		work.machine->send_event_to(machines, event, data);
	}
}

static void send_now(Work<TWSendEventAction> &work) {
	const TWSendEventAction::Reach reach = work->reach;
	if (is_empty(work->event_name)) {
		return TW_WARN(work, _warn_send, NO_EVENT, nullptr);
	}
	// A global event goes everywhere whatever Reach says, so it needs no group.
	if (reach == TWSendEventAction::A_GROUP && is_empty(work->to_group) &&
			!TWMachineBase::core_is_global_event(work->event_name)) {
		return TW_WARN(work, _warn_send, NO_GROUP, nullptr);
	}
	const Variant data = work.value(work->data, work->data_variable);
	const StringName &event = work->event_name;
	// Noted before the event goes out, so a machine that reacts at once and asks who sent it finds
	// this sender.
	if (Node *target = work.target()) {
		TWMachineBase::note_sender(event, target);
	}
	// Broadcasting to a group is done by the machine node, so that branch needs one as well as the
	// reach.
	TWMachine *node = work.machine->as_machine_node();
	if (reach == TWSendEventAction::A_GROUP && node) {
		// A copy: those who hear it may run the same design.
		node->broadcast_event(work->to_group, StringName(event), data);
	} else if (reach == TWSendEventAction::EVERY_MACHINE) {
		work.machine->broadcast_everywhere(event, data);
	} else if (reach == TWSendEventAction::A_NODE) {
		send_to_node(work, event, data);
	} else {
		// Also after the state was left: scripts may ask for it at any time.
		work.machine->send_own_event(event, data);
	}
}

static void start(Work<TWSendEventAction> &work) {
	// Read once on entering, so a variable that changes during the wait doesn't move the time.
	const double delay = work.number(work->delay, work->delay_variable);
	if (work.every_frame()) {
		// Measured on the state's own clock: entered at 0 with a delay of 2, it sends at each
		// update once 2 seconds are over.
		work.own().starts_at = work.machine->state_time() + delay;
	} else if (delay > 0) {
		work.finish_after(delay, false,
				work.later("Send Event: send",
						[](Work<TWSendEventAction> &work, const LateArguments &) { send_now(work); }));
		// Leaves finishing to the delayed call. Going on to finish_if_once() would end the action
		// before the event was sent.
		return;
	}
	// Reached on Once without a delay, and on Every Frame with any delay. In the second case a
	// delay above 0 leaves the first sending to go_on().
	if (delay <= 0) {
		send_now(work);
	}
	work.finish_if_once();
}

static void go_on(Work<TWSendEventAction> &work, double) {
	// On Once the event is sent by start() or its delayed call, so updates must not send it again.
	if (work.every_frame() && work.is_over(work.machine->state_time(), work.own().starts_at)) {
		send_now(work);
	}
}

// Scripts send at once, whatever the delay.
static void send_for_script(Work<TWSendEventAction> &work, int32_t) {
	send_now(work);
}

TW_DESCRIBE(TWSendEventAction) {
	kind.enter<start>();
	kind.update<go_on>();
	kind.other<send_for_script>();

	TW_SETTING(event_name, "The event to send, such as Opened or PlayerSpotted.");
	TW_SETTING(
			reach, "Who hears it. An event the template declares global always goes everywhere, whatever this says.");
	TW_SETTING(to_group,
			"Who hears it, when the setting above says A Group. Pick them in the scene, such as every copy of the guard.")
			.shown_for<&self_type::reach, A_GROUP>();
	TW_SETTING(to_node_path,
			"The node whose machine hears it, when the setting above says A Node. Leave empty for Self, the node this Machine works on. A machine on the node itself, or on one of the nodes it sits under, such as a hurtbox inside an enemy, hears it.")
			.shown_for<&self_type::reach, A_NODE>();
	TW_SETTING(data,
			"Value carried with the event. A transition waiting for an event that carries a value can put it in a variable. Get Event Data reads it too.");
	TW_SETTING(data_variable, "Read the value to carry from this variable instead.");
	TW_SETTING(delay,
			"Seconds to wait before sending, zero for at once. The action is not finished until the event has gone, so its state waits for it before sending FINISHED, and leaving the state first means it is never sent. Cancel Delayed Events can call it off while the state still runs.")
			.seconds();
	TW_SETTING(delay_variable, "Read the delay from this variable instead.");
}
