/*
 * Runs a clock whose time is kept in a machine variable, or only in the action's own progress when
 * no variable is named. On entering, start picks the first value, and go_on then moves it by the
 * time passed until the end is reached. Both set the time through write and read it through
 * time_so_far, so fractions aren't lost when the variable shows whole numbers.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/exact_number.hpp"

using namespace godot;

class TWTimerAction : public ActionThatEnds {
	TW_KIND(TWTimerAction, TWMachineAction,
			"Count a variable down in game time and send an event when it reaches zero, for a round timer, a fuse, or a power-up wearing off. Or count it up from zero, as a stopwatch for how long a level took. It follows the game's speed, so a slow-motion moment slows the count too, and a paused game holds it.")

	StringName variable_name = "time left";
	double seconds = 10.0;
	bool restart_each_time = true;
	StringName finished_event = "TimeUp";
	bool count_up = false;

	struct Memory {
		// Settled once in start, before the first write, and then used for every value shown
		// during this visit.
		bool shows_whole = false;
		// For the first update.
		double late_by = 0;
	};

	String summary_default() const override {
		if (!count_up) {
			return vformat("Count %s down from %s s", variable_name, number(seconds));
		}
		return vformat("Count %s up%s", variable_name, seconds > 0 ? vformat(" to %s s", number(seconds)) : String());
	}
	PackedStringArray variables_read_default() const override { return PackedStringArray(); }
	PackedStringArray variables_written_default() const override { return those_set({ variable_name }); }

	TW_PLAIN_WARNING(_warn_no_variable,
			"Timer on {machine} has no Variable Name, so the time is kept nowhere to show or check. It still counts. Type a name beside Variable Name.")
};

// A whole number shows 3 until 2 seconds are left, or until 4 have passed. The margin keeps a time that is whole but
// for rounding from jumping a step.
static Variant shown(double time, bool as_whole, bool counts_up) {
	if (!as_whole) {
		return time;
	}
	// Counting down, 3.00001 gives ceil(2.99991) = 3 and not 4. Counting up, 2.99999 gives
	// floor(3.00009) = 3 and not 2.
	return to_whole(counts_up ? Math::floor(time + 0.0001) : Math::ceil(time - 0.0001));
}

// A limit short of the end is no change by something else, or the timer would never get there.
static void write(Work<TWTimerAction> &work, double time) {
	const StringName &variable = work->variable_name;
	// Set before the early return, since this is the only place the time is kept when there is no
	// variable. It is also what start goes on from after a save.
	work.progress() = time;
	if (is_empty(variable)) {
		return;
	}
	const bool counts_up = work->count_up;
	const Variant wanted = shown(time, work.own().shows_whole, counts_up);
	const Variant allowed = work.machine->_within_limits(variable, wanted);
	// Held back means stopped short in the direction of the count. Counting down to 4 with a
	// minimum of 5 is held back, as 5 > 4. Starting at 60 with a maximum of 30 is not, as 30 > 60
	// is false.
	const bool is_held_back = counts_up ? double(allowed) < double(wanted) : double(allowed) > double(wanted);
	keep_exact_number(work.machine, variable, time, is_held_back ? allowed : wanted);
	work.store(variable, wanted);
}

static double time_so_far(const Work<TWTimerAction> &work) {
	return is_empty(work->variable_name) ? work.progress() : exact_number_in(work.machine, work->variable_name);
}

static void start(Work<TWTimerAction> &work) {
	const StringName variable = work->variable_name;
	if (variable.is_empty()) {
		TW_WARN(work, _warn_no_variable);
	}
	work.own().shows_whole = holds_whole(work.machine, variable);
	work.own().late_by = work.machine->late_by();

	const bool goes_on = work.machine->goes_on_from_a_save();
	// The exact time is noted again beside the value it shows, such as 2.3 behind a whole 3. This
	// has to come before time_so_far asks for it below.
	if (goes_on) {
		// Of a whole number that nobody has changed since.
		const double time = work.progress();
		keep_exact_number(work.machine, variable, time, shown(time, work.own().shows_whole, work->count_up));
	}
	const bool carries_on =
			goes_on || (!variable.is_empty() && !work->restart_each_time && work.has_variable(variable));
	const double left_over = carries_on ? time_so_far(work) : 0;
	// A countdown with nothing left starts from Seconds, even when it was to carry on. A count up
	// takes left_over as it is, since 0 is its proper start.
	write(work, work->count_up || left_over > 0 ? left_over : work->seconds);
}

static void go_on(Work<TWTimerAction> &work, double delta) {
	const double seconds = work->seconds;
	const bool counts_up = work->count_up;
	// The exchange empties late_by, so the delay in entering is counted in the first update and in
	// no later one.
	const double passed = delta + std::exchange(work.own().late_by, 0);
	const double time = time_so_far(work) + (counts_up ? passed : -passed);
	// The countdown is negated so that both directions ask whether a rising number has reached its
	// limit. A count up with Seconds at 0 has no limit and is never over.
	const bool is_over = counts_up ? seconds > 0 && work.is_over(time, seconds) : work.is_over(-time, 0);
	// The last step lands on the end value itself: with 0.01 left and 0.016 passed it writes 0,
	// not -0.006. This comes before the event is sent, so whatever answers the event doesn't find
	// an older time.
	write(work, is_over ? (counts_up ? seconds : 0) : time);
	if (is_over) {
		work.finish();
		work.send(work->finished_event);
	}
}

TW_DESCRIBE(TWTimerAction) {
	kind.script("countdown");
	kind.key("timer");
	kind.enter<start>();
	kind.update<go_on>();

	TW_SETTING(variable_name,
			"The variable counted down. It starts at Seconds unless it still has time left from before.");
	TW_SETTING(seconds, "What it starts at, in seconds.").range("0,600,0.001,or_greater,suffix:s,hide_slider");
	TW_SETTING(restart_each_time,
			"Start from Seconds every time the state is entered. Off carries on from the time left over from last time, and starts from Seconds when there is none.");
	TW_SETTING(finished_event, "Sent when it reaches zero, or when counting up, when it reaches Seconds.");
	TW_SETTING(count_up,
			"Count up from zero, like a stopwatch, to get the time a level has taken. It stops at Seconds and sends Finished Event there. 0 counts for as long as the state runs.");
}
