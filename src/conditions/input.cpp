/*
 * Answers whether an input is held, was just pressed or was just released. A held input is simply
 * read, while a press or a release that gives a yes is also marked as used for this machine.
 * remember_presses hangs on all three settings, because the input, the moment and the time
 * together decide whether presses must be kept for later.
 */
#include "toolbox/input/input.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWInputCondition : public TWMachineCondition {
	TW_KIND(TWInputCondition, TWMachineCondition,
			"True while a key, a mouse button or a gamepad input is held, or on the frame it is pressed or released. An input action from Project Settings > Input Map works the same way.")

	TW_ENUM(When, PRESSED, JUST_PRESSED, JUST_RELEASED)

	StringName input_action = "ui_accept";
	When when = JUST_PRESSED;
	double remembered_for = 0;

	String summary_default() const override {
		static const char *const words[] = { "pressed", "just pressed", "just released" };
		if (input_action.is_empty()) {
			return "Pick a key or button to watch";
		}
		// The range check guards the lookup in words. A value outside the enum leaves the word
		// out.
		const String line = vformat("%s %s", input_action, when >= PRESSED && when <= JUST_RELEASED ? words[when] : "");
		return remembers() ? vformat("%s, or in the last %s s", line, number(remembered_for)) : line;
	}

	// A time left over from another choice has no effect: 0.2 with Pressed chosen remembers
	// nothing.
	bool remembers() const { return when == JUST_PRESSED && remembered_for > 0; }
	// Presses are only remembered from when they are asked for.
	void remember_presses() {
		note_presses_of(input_action);
		if (remembers() && !Engine::get_singleton()->is_editor_hint()) {
			remember_presses_of(input_action);
		}
	}
};

static bool holds(Question<TWInputCondition> &question) {
	const StringName &input = question->input_action;
	TWMachineBase *machine = question.machine;
	// Held input returns before hear_player and never reaches use_press, so asking about it uses
	// up no press.
	if (question->when == TWInputCondition::PRESSED) {
		const bool is_held = input_held(input);
		if (is_held) {
			promise_release(machine, input);
		}
		return is_held;
	}
	machine->hear_player();
	if (question->when == TWInputCondition::JUST_RELEASED) {
		if (!input_just_released(machine, input)) {
			return false;
		}
		use_release(machine, input);
		return true;
	}
	// This frame's press is tried first, and the look back happens only when that fails. With 0.15
	// set, a press 0.1 s ago still counts and one 0.2 s ago does not.
	if (!input_just_pressed(machine, input) &&
			!(question->remembers() && pressed_lately(machine, input, question->remembered_for))) {
		return false;
	}
	// Written only on the way to a yes, so a failed check leaves the earlier record as it was.
	question.template remembered<PressBehindAnswer>().input = input;
	use_press(machine, input, false);
	// Without this, a remembered press could answer yes again on later checks until its time ran
	// out.
	if (question->remembers()) {
		take_press(input);
	}
	return true;
}

TW_DESCRIBE(TWInputCondition) {
	kind.check<holds>();

	TW_SETTING(input_action,
			"What to watch. It can be a key, a mouse button, a gamepad input or an input action from Project Settings.",
			&self_type::remember_presses);
	TW_SETTING(when,
			"Pressed while it is held down, or Just Pressed and Just Released only on the frame it changes. A stick direction counts as pressed from half way. An input action you made in the Input Map, used alone, keeps the Deadzone set there (0.5 suits a stick).",
			&self_type::remember_presses);
	TW_SETTING(remembered_for,
			"Just Pressed only. A press this many seconds ago still counts, once, if no check has taken it yet. Press dash a moment before the dash before it ends, or jump a moment before landing, and it still happens. 0 counts only this frame's press.",
			&self_type::remember_presses)
			.range("0.0,1.0,0.01,or_greater,suffix:s")
			.shown_for<&self_type::when, JUST_PRESSED>();
}
