/*
 * Keeps the number of connected gamepads in a variable and sends an event when one comes or goes.
 * start connects to the Input singleton and stores a first count, without an event. After that
 * each change runs hear, which counts anew and then sends, until stop_listening runs on exit.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/signals.hpp"

#include <godot_cpp/classes/input.hpp>

using namespace godot;

class TWJoypadConnectedAction : public TWMachineAction {
	TW_KIND(TWJoypadConnectedAction, TWMachineAction,
			"Count the gamepads plugged in, and send an event when one is plugged in or taken out while this state runs. Pause the game when the player's pad loses its battery, or say \"Press Start\" when a second player plugs one in.")

	StringName store_count_in = "gamepads";
	StringName connected_event;
	StringName disconnected_event;

	String summary_default() const override {
		PackedStringArray parts;
		if (!connected_event.is_empty()) {
			parts.push_back(vformat("connected sends %s", connected_event));
		}
		if (!disconnected_event.is_empty()) {
			parts.push_back(vformat("disconnected sends %s", disconnected_event));
		}
		return parts.is_empty() ? vformat("%s = the number of gamepads connected", store_count_in)
								: vformat("A gamepad %s", String(", ").join(parts));
	}
};

// Asks Input for the whole list each time instead of adding or taking away one, so the count can't
// drift. The result tells whether storing worked.
static bool count_pads(const Work<TWJoypadConnectedAction> &work) {
	return work.store(work->store_count_in, Input::get_singleton()->get_connected_joypads().size());
}

static void hear(Work<TWJoypadConnectedAction> &work, const LateArguments &arguments) {
	// The count goes first, so whoever hears the event reads the new number. If storing fails, no
	// event is sent.
	if (count_pads(work)) {
		// The signal hands over the device and then whether it is connected, so arguments[1] picks
		// the event.
		work.send_from_signal(as_truth(arguments[1]) ? work->connected_event : work->disconnected_event);
	}
}

// It listens first: the count may end the state, and only what is there by then is taken back.
static void start(Work<TWJoypadConnectedAction> &work) {
	listen(work, Input::get_singleton(), TW_NAME("joy_connection_changed"), "Gamepad Connected: a gamepad came or went",
			hear);
	count_pads(work);
}

TW_DESCRIBE(TWJoypadConnectedAction) {
	kind.script("gamepad_connected");
	kind.does_once<start>();
	kind.exit<stop_listening>();

	TW_SETTING(store_count_in,
			"The variable the number of gamepads plugged in goes into, kept up to date while the state runs.");
	TW_SETTING(connected_event, "Sent when a gamepad is plugged in. Empty sends nothing.");
	TW_SETTING(disconnected_event, "Sent when a gamepad is taken out or its battery runs down. Empty sends nothing.");
}
