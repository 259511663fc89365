/*
 * Holds a variable between two bounds and sends an event when it arrives at either end. Numbers
 * and text are clamped by their numeric value, while a vector is clamped by its length and keeps
 * its direction. The value is stored before the event goes out. Memory holds the end the value was
 * last at, so resting on a bound does not send the event on every run.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWClampAction : public TWMachineAction {
	TW_KIND(TWClampAction, TWMachineAction,
			"Keep a variable inside a range, and optionally send an event when it hits an end, such as a health bar that cannot go below zero or a score capped at a maximum.")

	StringName variable_name;
	double minimum = 0;
	double maximum = 1;
	StringName at_minimum_event;
	StringName at_maximum_event;

	// Empty until the first run, which differs from 0, the middle. 1 is the upper end.
	struct Memory {
		// -1 for the lower.
		std::optional<int> end;
	};

	TWClampAction() { set_run_mode(EVERY_FRAME); }

	String summary_default() const override {
		return vformat("Keep %s between %s and %s", variable_name, number(minimum), number(maximum));
	}
	bool needs_every_tick_default() const override { return false; }
	// A bound that is read from a variable can move past the value.
	PackedStringArray variables_to_watch_default() const override {
		// Run once, it has nothing to react to later, so nothing is watched.
		if (!repeats()) {
			return PackedStringArray();
		}
		PackedStringArray watched = those_set({ variable_name });
		watched.append_array(PackedStringArray(variables_used()));
		return watched;
	}

	TW_PLAIN_WARNING(_warn_no_variable,
			"Clamp on {machine} has no variable picked to keep in range, so nothing was kept. Pick one beside Variable Name.")
	TW_PLAIN_WARNING(_warn_upside_down,
			"Clamp on {machine}: Minimum {minimum} is above Maximum {maximum}, so {variable} is held at {maximum} whatever it is. Swap them round.",
			{ "minimum", number(minimum) }, { "maximum", number(maximum) }, { "variable", variable_name })
	TW_PLAIN_WARNING_OF(_warn_no_number, const Variant &held,
			"Clamp on {machine}: {variable} holds {held}, which has no size to keep in range, so it was left as it is. Pick a variable with a number or a place beside Variable Name.",
			{ "variable", variable_name }, { "held", kind_in_words(held) })
};

// A direction that is too long or too short keeps its way. One without a length has none.
static Variant with_length(const Variant &vector, double length, double wanted) {
	// A zero vector stays zero even below the minimum, as there is no direction to stretch and the
	// division below would be by zero. Otherwise (3, 4) with length 5 and a wanted 10 is doubled
	// to (6, 8).
	if (length == wanted || length == 0) {
		return vector;
	}
	return is_vector2(vector) ? Variant(Vector2(vector) * (wanted / length))
							  : Variant(Vector3(vector) * (wanted / length));
}

static void keep_in_range(Work<TWClampAction> &work) {
	if (is_empty(work->variable_name)) {
		return TW_WARN(work, _warn_no_variable);
	}
	const Variant held = work.variable(work->variable_name);
	if (holds_nothing(held)) {
		return;
	}
	const double minimum = work->minimum;
	const double maximum = work->maximum;
	// Warns and carries on. The maximum is applied last below, so it wins: with Minimum 10 and
	// Maximum 5, a value of 7 goes up to 10 and then down to 5.
	if (maximum < minimum) {
		TW_WARN(work, _warn_upside_down);
	}
	if (!is_number(held) && !is_text(held) && !is_vector(held)) {
		return TW_WARN(work, _warn_no_number, held);
	}
	const double value = as_number(held);
	const double kept = MIN(MAX(value, minimum), maximum);
	// Nothing to write: of a global variable each write asks all who follow it what they make of it.
	const bool is_in_range = is_number(held) && kept == value;
	// Only a number already in range skips the write. The length is kept from going below 0, since
	// a negative maximum would otherwise turn the vector round.
	const bool goes_on = is_in_range ||
			(is_vector(held) ? work.store(work->variable_name, with_length(held, value, MAX(kept, 0.0)))
							 : work.store_number(work->variable_name, kept));
	if (!goes_on) {
		return;
	}
	// Judged by the value before clamping, so with a range of 0 to 100 a jump to 120 counts as the
	// upper end, 50 as neither and 0 as the lower. When both bounds are equal, a value on them
	// counts as the lower end.
	const int end = !(value > minimum) ? -1 : value >= maximum ? 1 : 0;
	// The middle goes through is_news as well, before the test for 0, so that leaving an end is
	// noted and coming back to it is news again.
	if (is_news(work.own().end, end) && end != 0) {
		work.send(end < 0 ? work->at_minimum_event : work->at_maximum_event);
	}
}

TW_DESCRIBE(TWClampAction) {
	kind.does<keep_in_range>();

	TW_SETTING(variable_name, "The variable to keep in range.");
	TW_SETTING(minimum, "The lowest it may be.");
	TW_SETTING(maximum, "The highest it may be.");
	TW_SETTING(at_minimum_event, "Sent when the value is at or below the lowest. Empty sends nothing.");
	TW_SETTING(at_maximum_event, "Sent when the value is at or above the highest. Empty sends nothing.");
}
