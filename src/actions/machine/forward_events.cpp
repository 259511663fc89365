/*
 * Lets a state relay the events of its own machine to a second one. Entering the state registers a
 * callable with this machine, and leaving it takes the same callable away again. For an event
 * offered to it, the callable checks the list, looks up the other machine, hands the event over
 * and answers whether this machine should leave it alone. The other machine is found anew for an
 * event that passes the list, so nothing holds a pointer to it between events.
 */
#include "base/node_paths.hpp"
#include "kind/kind.hpp"

using namespace godot;

// NONE_PICKED comes from start, before there is any event to name. The other two come from pass_on
// and name the event that stayed behind.
enum { NONE_PICKED, NO_MACHINE, ITSELF };

class TWForwardEventsAction : public ActionThatEnds {
	TW_KIND(TWForwardEventsAction, TWMachineAction,
			"While this state runs, pass the events this machine gets on to another machine as well. A player sitting in a car hands HIT and REPAIRED to the car's machine. A turret's control desk passes FIRE to the turret it works, and a menu hands the key presses it gets to whichever panel is open. Every event can go, or only the ones listed. An event passed on carries whatever it carried. FINISHED is never passed on, because it belongs to the state it is sent in. With Set As Handled on, this machine does not act on the events it passes on, so the other machine has them to itself.")

	TW_ENUM(Which, EVERY_EVENT, ONLY_THESE, ALL_BUT_THESE)

	NodePath machine_path;
	Which which = EVERY_EVENT;
	TypedArray<StringName> events;
	bool set_as_handled = false;

	struct Memory {
		// Kept so that stop can remove the very callable that start added. It stays empty when no
		// machine was picked.
		Callable forwarder;
	};

	String summary_default() const override;
	// It sends nothing of its own.
	PackedStringArray events_sent_default() const override { return PackedStringArray(); }

	// With HIT listed, ONLY_THESE passes HIT alone and ALL_BUT_THESE passes anything except HIT.
	// With an empty list, ONLY_THESE passes nothing and ALL_BUT_THESE passes everything.
	// EVERY_EVENT never looks at the list.
	bool passes_on(const StringName &event) const {
		return which == ONLY_THESE ? events.has(event) : which != ALL_BUT_THESE || !events.has(event);
	}

	TW_WARNING(_warn_forward, TWMachineBase *m, int32_t index, int32_t which_warning, const StringName &event_name) {
		if (which_warning == NONE_PICKED) {
			report_warning(
					"Forward Events on {machine} has no machine to pass events on to, so nothing is passed on. Pick one under Machine.",
					m, index);
		} else {
			// pass_on gives -1 for the index, so this report goes under a key made from the
			// action's instance id instead.
			report_warning(which_warning == NO_MACHINE
							? "Forward Events on {machine}: Machine points at no machine, so {event} was not passed on. Pick a Machine, or a node with one under it."
							: "Forward Events on {machine}: Machine is this machine itself, so there is nowhere to pass {event} on to. Pick another machine.",
					m, vformat("forward:%d", get_instance_id()), { { "event", event_name } });
		}
	}
};

String TWForwardEventsAction::summary_default() const {
	if (machine_path.is_empty()) {
		return "Pick the machine that gets the events";
	}
	const String target = name_in_line(machine_path);
	const String tail = set_as_handled ? ", not acting on them here" : "";
	const PackedStringArray names = those_set(PackedStringArray(events));
	// ALL_BUT_THESE with no names holds nothing back, so it reads the same as EVERY_EVENT.
	if (which != ONLY_THESE && (which != ALL_BUT_THESE || names.is_empty())) {
		return vformat("Forward every event to %s%s", target, tail);
	}
	if (names.is_empty()) {
		return vformat("Pick the events to forward to %s", target);
	}
	return vformat(which == ONLY_THESE ? "Forward %s to %s%s" : "Forward every event but %s to %s%s",
			String(", ").join(names), target, tail);
}

// Answers whether the event is kept from the machine that got it.
static bool pass_on(Work<TWForwardEventsAction> &work, const StringName &event, const Variant &data) {
	TWMachine *other = TWMachine::machine_of_or_above(node_at(work.machine, work->machine_path));
	// Both failures answer false, so this machine still acts on the event even with set_as_handled
	// on. Otherwise the event would be lost to both.
	if (!other || other == work.machine) {
		TW_CALL(work, _warn_forward, work.machine, -1, other ? ITSELF : NO_MACHINE, event);
		return false;
	}
	// Read before the event is handed over, because the other machine's reaction runs inside that
	// call and may change things here.
	const bool is_handled = work->set_as_handled;
	other->take_forwarded_event(event, data);
	return is_handled;
}

static void start(Work<TWForwardEventsAction> &work) {
	if (work->machine_path.is_empty()) {
		TW_WARN(work, _warn_forward, NONE_PICKED);
	} else {
		// An event that comes back while it is passed on stays here, or two machines could hand it round for ever.
		const std::shared_ptr<bool> is_busy = std::make_shared<bool>(false);
		const Callable offer = work.later("Forward Events: pass on",
				[is_busy](Work<TWForwardEventsAction> &late, const LateArguments &arguments) {
					const StringName event = arguments[0];
					// Say A forwards HIT to B, and B forwards it back to A. A's flag is still true
					// then, so the answer is false and A keeps it. The flag is for the whole
					// action, so a different event that arrives during the pass stays here as
					// well.
					if (*is_busy || !late->passes_on(event)) {
						return false;
					}
					*is_busy = true;
					const bool is_handled = pass_on(late, event, arguments[1]);
					*is_busy = false;
					return is_handled;
				});
		work.own().forwarder = offer;
		work.machine->add_forwarder(offer);
	}
}

static void stop(Work<TWForwardEventsAction> &work) {
	work.machine->remove_forwarder(work.own().forwarder);
}

TW_DESCRIBE(TWForwardEventsAction) {
	kind.does_once<start>();
	kind.exit<stop>();

	TW_SETTING(machine_path,
			"The machine that gets the events. It can be a Machine node, a node with one under it, or a node inside something with a machine, such as an enemy's hurtbox.");
	TW_SETTING(which, "Which events go, whether every one, only the ones listed, or all but those.");
	TW_SETTING(events, "The events to pass on, or to keep back, as the setting above says.")
			.hidden_for<&self_type::which, EVERY_EVENT>();
	TW_SETTING(set_as_handled,
			"Pass them on only. This machine does not act on the events it passes on, so its own transitions waiting for them do nothing while this state runs. Off, both machines act on them.");
}
