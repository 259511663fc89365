/*
 * Follows a list of inputs pressed in order and sends an event when the last one comes in time.
 * Memory holds how far the combo has come and the time since the last press that was heard. go_on
 * moves both on in each update, and a wrong or late press sends it back towards the start.
 */
#include "base/lists.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"

#include <algorithm>

using namespace godot;

class TWInputComboAction : public TWMachineAction {
	TW_KIND(TWInputComboAction, TWMachineAction,
			"Send an event when keys or buttons are pressed one after another, in order, each soon enough after the one before. It suits Down then Attack for a slide kick, Left, Right, Left for a secret, or a fighting game's special move. Pressing something else in between, or waiting too long, starts again.")

	TypedArray<StringName> inputs;
	// The inputs as a plain vector, which go_on gets through this. It is mutable so that it can be
	// filled where the action is const.
	mutable ReadList<StringName> read_inputs;
	double within_seconds = 0.5;
	StringName event_name;

	struct Memory {
		// How many inputs of the combo have come.
		int64_t step = 0;
		double seconds_since = 0;
	};

	TWInputComboAction() { set_run_mode(EVERY_FRAME); }

	bool uses_run_mode_default() const override { return true; }
	String summary_default() const override;
	// Run once, it doesn't hold its state back, but goes on watching while the state runs.
	bool works_after_finishing_default() const override { return true; }
};

// "Key: S" is "S".
static String without_its_kind(String input) {
	for (const char *kind : { "KEY", "PAD", "MOUSE" }) {
		const Variant prefix = addon::input.constant(kind);
		input = is_text(prefix) ? input.trim_prefix(prefix) : input;
	}
	return input;
}

String TWInputComboAction::summary_default() const {
	if (inputs.is_empty()) {
		return "Pick the keys or buttons of the combo";
	}
	PackedStringArray words;
	for (int64_t i = 0; i < inputs.size(); i++) {
		words.push_back(without_its_kind(inputs[i]));
	}
	return vformat("%s sends %s", String(" then ").join(words), name_or(event_name));
}

static void start(Work<TWInputComboAction> &work) {
	work.machine->hear_player();
}

static void go_on(Work<TWInputComboAction> &work, double delta) {
	if (!work.every_frame() && !work.machine->is_finished(work.index)) {
		work.finish();
	}
	const std::vector<StringName> &inputs =
			work->read_inputs.of(work->inputs, [](const StringName &input) { return input; });
	const int64_t length = inputs.size();
	if (length == 0 || !work.tree()) {
		return;
	}
	auto &[step, since] = work.own();
	since += running::GameClock::for_player(delta);
	// With 0.5 seconds allowed, a press 0.6 after the last one starts again. The check on length
	// keeps inputs[step] in range if the list has become shorter meanwhile.
	if (since > work->within_seconds || step >= length) {
		step = 0;
	}
	// For Left, Right, Left at step 1, Right moves on to 2, another Left stays at 1 as a new first
	// press, and anything else goes back to 0.
	const auto comes = [&](const StringName &input) { return input_just_pressed(work.machine, input); };
	// An action of the input map may be pressed by code, which no device tells of.
	if (comes(TW_NAME("Any Key or Button")) || std::any_of(inputs.begin(), inputs.end(), comes)) {
		// A wrong press may be the first of a new try.
		step = comes(inputs[step]) ? step + 1 : comes(inputs[0]) ? 1 : 0;
		// Wrong presses restart the time too. The limit is for each gap, not the whole combo:
		// presses at 0, 0.4 and 0.8 all fit within 0.5.
		since = 0;
	}
	if (step == length) {
		// Set back before sending, so the next combo starts from its first input.
		step = 0;
		use_press(work.machine, inputs[length - 1], work.machine->goes_on_by(work->event_name));
		work.send(work->event_name);
	}
}

TW_DESCRIBE(TWInputComboAction) {
	kind.enter<start>();
	kind.update<go_on>();

	TW_SETTING(inputs, "The keys or buttons, in the order they must be pressed.");
	TW_SETTING(within_seconds, "The most time allowed between one press and the next, in seconds.").seconds();
	TW_SETTING(event_name, "The event sent when the whole combo is done.");
}
