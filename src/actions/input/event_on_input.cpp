/*
 * Watches one input and sends an event when its press, release or hold matches the chosen When.
 * start notes the latest known press, and go_on compares against it in each update to tell a new
 * press from an old one. go_on then advances the clocks, stores the held time and asks is_due,
 * followed by _inside_check if an area is set. Only when those agree is the input marked as used
 * and the event sent. Memory carries the press number, the held time and the tap times from one
 * update to the next.
 */
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"

using namespace godot;

class TWEventOnInputAction : public TWMachineAction {
	TW_KIND(TWEventOnInputAction, TWMachineAction,
			"Send an event when a key, a mouse button or a gamepad input is pressed, released, held, tapped twice quickly, or held for a time. It can also keep how long it has been held in a variable, for a shot that charges up while the button is down and fires when it is let go. An input action from Project Settings > Input Map works as well, and so does Any Key or Button.")

	TW_ENUM(When, JUST_PRESSED, JUST_RELEASED, PRESSED, DOUBLE_TAPPED, HELD_FOR)

	StringName input_action = "ui_accept";
	When when = JUST_PRESSED;
	double seconds = 0.3;
	NodePath only_while_inside;
	StringName event_name;
	Variant data;
	StringName data_variable;
	StringName store_held_seconds_in;

	struct Memory {
		// A running clock, not the time since a tap. last_tap holds a reading of it, and the
		// difference between the two is the gap.
		double seconds = 0;
		// Stays as it is after the button is let go, so a release can still read it. The next
		// press sets it back to 0.
		double held_for = 0;
		bool has_sent_hold = false;
		// The frame of the press that is held, or was last.
		int64_t press = -1;
		// None after the second tap of a pair.
		std::optional<double> last_tap;
		// Between two taps.
		bool was_let_go = false;
	};

	TWEventOnInputAction() { set_run_mode(EVERY_FRAME); }

	bool uses_run_mode_default() const override { return true; }
	String summary_default() const override {
		static const char *const words[] = { "just pressed", "just released", "pressed", "double tapped" };
		if (input_action.is_empty()) {
			return "Pick a key or button to watch";
		}
		// HELD_FOR has its own wording because it shows the seconds. The other words are found by
		// the enum's order, so a new When needs its word at the same position. The range check
		// leaves the word empty for a value outside the enum instead of reading past the array.
		const String word = when == HELD_FOR			  ? vformat("held for %s s", number(seconds))
				: when >= JUST_PRESSED && when < HELD_FOR ? String(words[when])
														  : String();
		const String line = vformat("%s %s%s sends %s", input_action, word,
				only_while_inside.is_empty() ? "" : " beside it", name_or(event_name));
		if (!data_variable.is_empty()) {
			return vformat("%s carrying %s", line, data_variable);
		}
		return holds_nothing(data) ? line : vformat("%s carrying %s", line, said(data));
	}
	// Run once, it doesn't hold its state back, but goes on watching while the state runs.
	bool works_after_finishing_default() const override { return true; }

	void know_input() { note_presses_of(input_action); }

	TW_BOUND(void, _notice_area, TWMachineBase *m) const {
		if (Node *area = area_seen_by(m)) {
			addon::layers.call(TW_NAME("notice"), area, "player");
		}
	}
	TW_BOUND(bool, _inside_check, TWMachineBase *m, int32_t index) const;

	Node *area_seen_by(TWMachineBase *m) const { return m ? node_of(m, only_while_inside) : nullptr; }
};

// Tells whether a body of the "player" group overlaps the area. If the node is absent or can't
// list overlapping bodies, it warns and answers false, so go_on sends nothing.
bool TWEventOnInputAction::_inside_check(TWMachineBase *m, int32_t index) const {
	Node *area = area_seen_by(m);
	if (!area || !area->has_method(TW_NAME("get_overlapping_bodies"))) {
		report_warning(
				area ? "Event On Input on {machine}: Only While Inside names {node}, a {class}, which nobody can stand inside, so the press never counts. Pick an Area2D or Area3D."
					 : "Event On Input on {machine}: Only While Inside names {path}, and there is no node there, so the press never counts. Pick the area again.",
				m, index,
				{ { "path", only_while_inside }, { "node", area }, { "class", area ? area->get_class() : String() } });
		return false;
	}
	// Of several players each has keys of his own, and a machine that works on one asks for him.
	Node *own_player = worked_on_by(m);
	// Climbs from the node the machine works on to the nearest one in the "player" group, itself
	// included. If there is none, this ends as null and the body of any player counts below.
	while (own_player && !own_player->is_in_group(TW_NAME("player"))) {
		own_player = own_player->get_parent();
	}
	const Array inside = area->call(TW_NAME("get_overlapping_bodies"));
	for (int64_t i = 0; i < inside.size(); i++) {
		Node *body = as_node(inside[i]);
		// The body and the player's node may be different nodes of one branch, so it is enough
		// that either holds the other.
		if (body && body->is_in_group(TW_NAME("player")) &&
				(!own_player || is_or_holds(own_player, body) || is_or_holds(body, own_player))) {
			return true;
		}
	}
	return false;
}

static void start(Work<TWEventOnInputAction> &work) {
	// A button still held from before has this same number, so go_on doesn't take it for a new
	// press.
	work.own().press = last_press(work->input_action);
	// With the input already down this is false, and a stick must first come back to rest before
	// its push counts as a tap.
	work.own().was_let_go = input_strength(work->input_action) <= 0;
	// There the interval says how often the event is sent, such as for each shot.
	if (work->when != TWEventOnInputAction::PRESSED) {
		work.machine->hear_player();
	}
	if (!work->only_while_inside.is_empty()) {
		TW_CALL(work, _notice_area, work.machine);
	}
}

// Pairs up taps. With 0.3 seconds allowed, taps at 1.0 and 1.2 are 0.2 apart and make a pair,
// which clears last_tap, so a third at 1.3 is the first of a new pair. Had the second come at 1.5,
// it would have replaced the first and waited for a partner itself.
static bool is_second_tap(TWEventOnInputAction::Memory &own, const StringName &input, bool is_pressed, double within) {
	// Where stick_pushes says no, every press counts as a tap. Otherwise the strength must have
	// dropped to 0 in an earlier update, so one long push isn't counted twice.
	own.was_let_go = own.was_let_go || !stick_pushes(input);
	bool is_second = false;
	if (is_pressed && own.was_let_go) {
		is_second = own.last_tap && own.seconds - *own.last_tap <= within;
		own.last_tap = is_second ? std::nullopt : std::optional(own.seconds);
		own.was_let_go = false;
	}
	// Comes after the press was judged, so a release seen now only counts for the next call.
	own.was_let_go = own.was_let_go || input_strength(input) <= 0;
	return is_second;
}

// Call it once per update at most: for DOUBLE_TAPPED and HELD_FOR the answer also changes Memory,
// and a second call would see a different state.
static bool is_due(Work<TWEventOnInputAction> &work, bool is_held, bool is_pressed) {
	const StringName &input = work->input_action;
	switch (work->when) {
		case TWEventOnInputAction::JUST_PRESSED:
			return is_pressed;
		case TWEventOnInputAction::JUST_RELEASED:
			return input_just_released(work.machine, input);
		case TWEventOnInputAction::PRESSED:
			return is_held;
		case TWEventOnInputAction::DOUBLE_TAPPED:
			return is_second_tap(work.own(), input, is_pressed, work->seconds);
		case TWEventOnInputAction::HELD_FOR:
			// Once for each press.
			return is_held && !is_pressed && work.is_over(work.own().held_for, work->seconds) &&
					!has_hold_led_here(work.machine, input) && !std::exchange(work.own().has_sent_hold, true);
		default:
			return false;
	}
}

static void go_on(Work<TWEventOnInputAction> &work, double delta) {
	if (!work.every_frame() && !work.machine->is_finished(work.index)) {
		work.finish();
	}
	const bool is_held = input_held(work->input_action);
	auto &own = work.own();
	// Taps are timed by the player's game clock, while held_for below adds the plain delta.
	own.seconds += running::GameClock::for_player(delta);
	const bool is_pressed = input_just_pressed(work.machine, work->input_action);
	const int64_t press = last_press(work->input_action);
	// The update that brings a new press leaves held_for at 0, and it grows from the next one on.
	// With a delta of 0.1, the third update after the press reads about 0.3.
	if (std::exchange(own.press, press) != press) {
		own.has_sent_hold = false;
		own.held_for = 0;
	} else if (is_held) {
		own.held_for += delta;
	}
	// Stored before the event goes out, so whoever hears it reads the current time. In the update
	// of a release nothing is stored, and the variable keeps its last value. If storing fails,
	// nothing is sent.
	if ((is_held || is_pressed) && !work.store(work->store_held_seconds_in, own.held_for)) {
		return;
	}

	if (!is_due(work, is_held, is_pressed)) {
		return;
	}
	const StringName input = work->input_action;
	if (!work->only_while_inside.is_empty() && !TW_CALL(work, _inside_check, work.machine, work.index)) {
		return;
	}
	const Variant data = work.value(work->data, work->data_variable);
	const bool leads_on = work.machine->goes_on_by(work->event_name);
	if (work->when == TWEventOnInputAction::PRESSED) {
		promise_release(work.machine, input);
	}
	if (work->when == TWEventOnInputAction::JUST_RELEASED) {
		use_release(work.machine, input);
	} else if (work->when == TWEventOnInputAction::HELD_FOR) {
		// leads_on was asked before sending, as the event may change what the machine is doing.
		use_hold(work.machine, input, leads_on);
	} else if (is_pressed || leads_on) {
		// A press that isn't new, as in the later updates of PRESSED, is only used up when the
		// event leads on.
		use_press(work.machine, input, leads_on);
	}
	work.send(work->event_name, data);
}

TW_DESCRIBE(TWEventOnInputAction) {
	kind.enter<start>();
	kind.update<go_on>();

	TW_SETTING(input_action,
			"What to watch, whether a key, a mouse button, a gamepad input or an input action from Project Settings.",
			&self_type::know_input);
	TW_SETTING(when, "When to send the event.", &self_type::know_input);
	TW_SETTING(seconds,
			"For Double Tapped, the most time between the two presses. For Held For, how long it must be held.")
			.seconds()
			.shown_for<&self_type::when, DOUBLE_TAPPED, HELD_FOR>();
	TW_SETTING(only_while_inside,
			"Only while the player stands inside this area, as a door opened with E only when you are beside it. Empty counts the press anywhere.");
	TW_SETTING(event_name, "The event sent.");
	TW_SETTING(data,
			"A value carried with the event, such as which key was pressed. A transition waiting for an event that carries a value can put it in a variable, and Get Event Data reads it too. Empty carries nothing.");
	TW_SETTING(data_variable, "Read the value to carry from this variable instead.");
	TW_SETTING(store_held_seconds_in,
			"Keep how long it has been held, in seconds, in this variable. It counts up while it is down and is kept when it is let go, so the event sent on release can read how charged the shot is. Empty keeps nothing.");
}
