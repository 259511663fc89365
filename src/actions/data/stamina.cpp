/*
 * Drains or refills a meter held in a variable, frame by frame. start() fills the variable if it
 * has no value yet and finishes at once. After that keep_meter() reads the exact level, asks
 * level_after() for the next one, stores it and sends an event when it reaches an end. rate_now()
 * decides between spending, resting and recovering. Its rest timer is kept beside the machine, so
 * it carries over from one state's action to the next.
 */
#include "base/beside.hpp"
#include "base/name.hpp"
#include "kind/kind.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/variables/exact_number.hpp"

using namespace godot;

class TWStaminaAction : public TWMachineAction {
	TW_KIND(TWStaminaAction, TWMachineAction,
			"Keep a meter that empties while something is being done and fills up again while it is not. Think of stamina for running, breath underwater, a shield that holds only so long, a boost with a limited tank, or a torch that runs down. It keeps one variable between zero and the amount you give it, so the rest of the template reads that variable like any other. Show it on a bar with Set Value, ask about it with a Check, and leave the state when it runs out. It never holds a state up. Put it in whatever state is doing the spending - the sprint, the swim, the block - and it drains there. Put it in the states that are not, and it fills there.")

	StringName variable_name = "stamina";
	double most = 100;
	bool spends_here = true;
	StringName drains_while_held;
	double drain_rate = 25;
	double recover_rate = 15;
	double rests_first = 0.5;
	StringName empty_event;
	StringName full_event;

	// Says whether the variable holds whole numbers, as found on entering, so that keep_meter()
	// can go on writing it that way.
	struct Memory {
		bool is_whole = false;
	};
	// Beside the machine, as somebody rests from one state to the next. By the name of the variable: for how many
	// seconds, and how full it was at the last look.
	static inline Beside<NameMap<std::pair<double, double>>> rests;

	String summary_default() const override {
		if (!spends_here) {
			return vformat("Let %s come back at %s a second", variable_name, number(recover_rate));
		}
		return drains_while_held.is_empty() ? vformat("Spend %s at %s a second", variable_name, number(drain_rate))
											: vformat("Spend %s while %s is held", variable_name, drains_while_held);
	}
	bool finishes_as_it_starts_default() const override { return true; }
	PackedStringArray variables_read_default() const override { return PackedStringArray(); }
	PackedStringArray variables_written_default() const override { return those_set({ variable_name }); }

	Variant brought_starting_value(const StringName &) const { return most; }

	// With no control named, the state spends all the time. With Spends Here off, a held control
	// makes no difference.
	bool is_being_spent() const {
		return spends_here && (is_empty(drains_while_held) || input_held(drains_while_held));
	}

	TW_PLAIN_WARNING(_warn_stamina, "Stamina on {machine}: no variable is named, so there is no meter to keep.")
};

static void start(Work<TWStaminaAction> &work) {
	// Asked before the store below, which would put a float into an empty variable.
	work.own().is_whole = holds_whole(work.machine, work->variable_name);
	if (is_empty(work->variable_name)) {
		TW_WARN(work, _warn_stamina);
	} else if (work.type_of(work->variable_name) == Variant::NIL) {
		// Only a variable without a value is filled. One that has a level keeps it, so going from
		// state to state does not refill the meter.
		work.store(work->variable_name, work->most);
	}
	work.finish();
}

// What it gains each second. A drain rate that is read from a variable may fall below zero.
static double rate_now(const Work<TWStaminaAction> &work, double level, double delta) {
	// Bound by reference, so the changes below are kept for the next frame.
	auto &[rested, level_before] = TWStaminaAction::rests.of(work.machine)[work->variable_name];
	// Others may have spent it as well, such as a blow that costs some.
	const bool was_spent = std::exchange(level_before, level) > level;
	// A drop starts the rest again with this frame counted. In frames of 0.1 seconds, a blow sets
	// it to 0.1, and it reaches a rest of 0.5 in the fifth frame.
	rested = was_spent ? delta : rested + delta;
	if (work->is_being_spent()) {
		rested = 0;
		return -work->drain_rate;
	}
	// A recover rate below zero counts as zero, so resting cannot drain the meter.
	return is_time_over(rested, work->rests_first) ? MAX(work->recover_rate, 0.0) : 0;
}

static double level_after(const Work<TWStaminaAction> &work, double level, double delta) {
	const double rate = rate_now(work, level, delta);
	// The end is chosen by the sign of the rate, not by whether the meter is being spent, as a
	// negative drain rate fills it.
	const double end = rate > 0 ? work->most : 0;
	// The division gives the seconds left until the end: from 10 at -25 a second, 0.4. A longer
	// frame lands on the end exactly instead of going past it. A rate of 0 is sorted out first, as
	// it would divide by zero.
	return rate == 0 ? level : work.is_over(delta, (end - level) / rate) ? end : level + rate * delta;
}

static void keep_meter(Work<TWStaminaAction> &work, double delta) {
	if (is_empty(work->variable_name)) {
		return;
	}
	// The exact level, not the one shown, which may have been rounded to a whole number.
	const double was = exact_number_in(work.machine, work->variable_name);
	// Has to run even in frames where the level stays the same, as it also moves the rest timer
	// on.
	const double now = level_after(work, was, delta);
	// Exactly: a frame's change of a big meter may lie in its last digits.
	if (now == was) {
		return;
	}
	const Variant shown = work.own().is_whole ? Variant(to_whole(now)) : Variant(now);
	// At 25 a second and 60 frames a second, each frame takes about 0.42. Rounded to a whole
	// number every time, that would be lost or overdone, so the exact level is kept beside the
	// shown one.
	keep_exact_number(work.machine, work->variable_name, now, shown);
	work.machine->set_value(work->variable_name, shown);
	// Comparing with the level before sends the event once, on arriving at zero, and not in each
	// frame spent there. The variable is written already, so whoever hears the event reads the new
	// level.
	if (now <= 0 && was > 0) {
		work.send(work->empty_event);
	} else if (now >= work->most && was < work->most) {
		work.send(work->full_event);
	}
}

TW_DESCRIBE(TWStaminaAction) {
	kind.enter<start>();
	kind.update<keep_meter>();

	TW_SETTING(variable_name, "The variable the meter is kept in. It is made if the template has not got one.");
	TW_SETTING(most, "How full a full meter is. It never goes above this or below zero.")
			.range("0.01,1000,0.01,or_greater,hide_slider");
	TW_SETTING(spends_here,
			"Untick this for a state that only lets the meter come back, such as resting, walking or standing about. Ticked, the state spends, and most states that use it do.");
	TW_SETTING(drains_while_held,
			"Drain only while this control is held, so one state can both spend and recover. Empty drains for as long as the state runs, the common setup.")
			.shown_for<&self_type::spends_here, true>();
	TW_SETTING(drain_rate, "How much it empties by each second while it is being spent.")
			.amount()
			.shown_for<&self_type::spends_here, true>();
	TW_SETTING(recover_rate,
			"How much it fills by each second while it is not. Zero never recovers here, for a tank only a pickup refills.")
			.amount();
	TW_SETTING(rests_first,
			"Wait this long after the last of the spending before it starts filling again, in seconds. A moment here is what stops a player tapping the button to keep a full meter.")
			.seconds()
			.shown_when([](const self_type &stamina) { return stamina.recover_rate > 0; });
	TW_SETTING(empty_event,
			"Event sent the moment it reaches zero. Leave the state on this to stop the sprint, the swim or the block. Empty sends nothing.");
	TW_SETTING(full_event, "Event sent the moment it is full again. Empty sends nothing.");

	TW_METHOD(brought_starting_value, "_setting");
}
