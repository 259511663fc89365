/*
 * Starts or stops the buzz of a gamepad, or buzzes the phone or tablet itself when no pad is
 * found. vibrate turns the Pad setting into a device number, with -1 for none, and either stops
 * that device or hands it to buzz. buzz tries the pad first, then the mobile device, and reports a
 * warning when there is neither.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/os.hpp>

using namespace godot;

class TWVibrateAction : public TWMachineAction {
	TW_KIND(TWVibrateAction, TWMachineAction,
			"Make a gamepad buzz, for a hit taken, an explosion close by, or an engine running. On a phone or tablet with no gamepad, the device itself buzzes. Or stop a buzz that is still going.")

	TW_ENUM(Change, VIBRATE, STOP)

	Change change = VIBRATE;
	int64_t pad = 0;
	double gentle = 0.5;
	double heavy = 0.5;
	double seconds = 0.3;

	String summary_default() const override {
		const String which = pad >= 1 ? vformat("pad %d", pad) : String("the pad used last");
		return change == STOP ? vformat("Stop %s buzzing", which) : vformat("Buzz %s for %s s", which, number(seconds));
	}

	TW_WARNING(_warn_vibrate, TWMachineBase *m, int32_t index, int64_t plugged) {
		// The last value fills in both the plural and the verb: one pad gives "1 gamepad is", two
		// give "2 gamepads are".
		report_warning(plugged == 0
						? "Vibrate on {machine}: no gamepad is plugged in, so nothing buzzes. A computer cannot buzz by itself, so plug in a gamepad that can."
						: "Vibrate on {machine}: Pad is {pad}, and only {plugged} gamepad{s are} plugged in, so nothing buzzes. Use 0 for the one the player used last.",
				m, index, { { "pad", pad }, { "plugged", plugged }, { "s are", plugged == 1 ? " is" : "s are" } });
	}
};

// 0 to 1, and nothing for what is no number.
static double motor_strength(double wanted) {
	// NaN fails the comparison and so becomes 0, as a negative number does. 1.7 becomes 1.
	return wanted > 0 ? MIN(wanted, 1.0) : 0.0;
}

static void buzz(const Work<TWVibrateAction> &work, int32_t device) {
	Input *input = Input::get_singleton();
	const double weak = motor_strength(work->gentle);
	const double strong = motor_strength(work->heavy);
	// Device numbers start at 0, so 0 is a real pad and only a negative number means none.
	if (device >= 0) {
		input->start_joy_vibration(device, weak, strong, work->seconds);
	} else if (OS::get_singleton()->has_feature("mobile")) {
		// The engine wants whole milliseconds here, so 0.3 seconds becomes 300. The limit is
		// applied before the cast, as a larger number wouldn't fit an int32_t. There is one
		// strength instead of two, so the stronger counts: 0.5 and 0.8 give 0.8.
		input->vibrate_handheld(int32_t(MIN(work->seconds * 1000, double(INT32_MAX))), MAX(weak, strong));
	} else {
		TW_WARN(work, _warn_vibrate, input->get_connected_joypads().size());
	}
}

static void vibrate(Work<TWVibrateAction> &work) {
	const Variant found = addon::devices.call(TW_NAME("pad_numbered"), work.tree(), work->pad);
	// An answer that is no number means no pad, and becomes -1.
	const int32_t device = is_number(found) ? int32_t(whole_part(found)) : -1;
	if (work->change == TWVibrateAction::STOP) {
		// With no pad there is nothing to stop, and no warning is given.
		if (device >= 0) {
			Input::get_singleton()->stop_joy_vibration(device);
		}
	} else if (work->seconds > 0) {
		// To the engine no time at all would be for ever.
		buzz(work, device);
	}
}

TW_DESCRIBE(TWVibrateAction) {
	kind.does_once<vibrate>();

	TW_SETTING(change, "What to do.");
	TW_SETTING(pad, "Which gamepad. 0 is the one the player used last, 1 the first connected, 2 the second, and so on.")
			.range("0,8,1,or_greater,hide_slider");
	TW_SETTING(gentle,
			"How hard the gentle, fast buzz is, from 0 to 1. Good for small things, such as a footstep or a tick.")
			.range("0.0,1.0,0.01")
			.hidden_for<&self_type::change, STOP>();
	TW_SETTING(heavy,
			"How hard the heavy, slow rumble is, from 0 to 1. Good for big things, such as an explosion or a crash.")
			.range("0.0,1.0,0.01")
			.hidden_for<&self_type::change, STOP>();
	TW_SETTING(seconds, "How long it buzzes, in seconds. 0 does not buzz.")
			.seconds()
			.hidden_for<&self_type::change, STOP>();
}
