/*
 * Adds to, multiplies or takes back a change on one stat of a machine, and can put a time limit on
 * that change. modify_stat checks the settings, then sets or clears the timer, and calls the stats
 * add-on last. Timer and change are both addressed by machine, stat and source, so these three
 * must be the same in both calls. The description at the end also makes the timer functions
 * callable by name.
 */
#include "kind/kind.hpp"
#include "machine/timed_stats.hpp"

using namespace godot;

// Passed as `which` to choose a line of the warnings array in _warn, so the two must stay in the
// same order.
enum { NO_STAT, NO_SOURCE };

class TWModifyStatAction : public TWMachineAction {
	TW_KIND(TWModifyStatAction, TWMachineAction,
			"Change a stat of this machine in a way that can be taken away again: boots that add to speed, a potion that doubles damage for ten seconds. Each change is kept under the name of what makes it.")

	TW_ENUM(Change, ADD, MULTIPLY, REMOVE)

	StringName variable_name;
	Change change = ADD;
	double amount = 1;
	String source;
	bool stack = false;
	double for_seconds = 0;

	String summary_default() const override {
		const String stat = name_or(variable_name);
		if (change == REMOVE) {
			return vformat("Take away %s from %s", name_or(source, "the unnamed change"), stat);
		}
		const String by = source.is_empty() ? String() : vformat(" (%s)", source);
		const String time = for_seconds > 0 ? vformat(" for %s s", number(for_seconds)) : String();
		// The sign comes from the format and the number from the absolute value, so an amount of
		// -2 reads "speed - 2" and not "speed + -2".
		return change == MULTIPLY
				? vformat(U"%s × %s%s%s", stat, number(amount), by, time)
				: vformat("%s %s %s%s%s", stat, amount < 0 ? "-" : "+", number(Math::abs(amount)), by, time);
	}

	TW_WARNING(_warn, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Modify Stat on {machine} has no stat picked, so nothing was changed. Pick the number variable to change beside Variable Name.",
			"Modify Stat on {machine} has no Source, and changes made without one share a single slot, so another change with no Source replaces this one. Name it after the item or the boost making it.",
		};
		report_warning(warnings, which, m, index);
	}
};

static void modify_stat(Work<TWModifyStatAction> &work) {
	using Action = TWModifyStatAction;
	const StringName stat = work->variable_name;
	const String source = work->source;
	const Action::Change change = work->change;
	// An empty stat stops adding and multiplying only. A removal with an empty stat still reaches
	// the add-on.
	if (change != Action::REMOVE && is_empty(stat)) {
		return TW_WARN(work, _warn, NO_STAT);
	}
	// This warns but does not return: the change is still made, with the source passed on as it
	// was typed.
	if (change != Action::REMOVE && source.strip_edges().is_empty()) {
		TW_WARN(work, _warn, NO_SOURCE);
	}
	if (!work.machine_exists()) {
		return;
	}
	// The time first: whoever watches the stat may change it again, and then has the last word on both.
	if (work->for_seconds > 0 && change != Action::REMOVE) {
		run_out_later(work.machine, stat, source, work->for_seconds);
	} else {
		// Reached by a removal and by a change with for_seconds at 0. A time set earlier for the
		// same stat and source has to go, or it could end a change that is meant to last until it
		// is removed.
		forget_time(work.machine, stat, source);
	}
	if (change == Action::REMOVE) {
		addon::stats.call(TW_NAME("take_away"), work.machine, stat, source);
	} else if (change == Action::ADD || change == Action::MULTIPLY) {
		addon::stats.call(change == Action::ADD ? TW_NAME("add") : TW_NAME("multiply"), work.machine, stat, source,
				work->amount, work->stack);
	}
}

TW_DESCRIBE(TWModifyStatAction) {
	kind.does_once<modify_stat>();

	TW_SETTING(variable_name, "The stat: the number variable to change.");
	TW_SETTING(change, "Add to the stat, multiply it, or remove what the source did to it.");
	TW_SETTING(amount, "How much to add, or what to multiply by.").hidden_for<&self_type::change, REMOVE>();
	TW_SETTING(
			source, "The name of what makes the change, such as the item or the boost. Remove finds the change by it.");
	TW_SETTING(stack, "Come on top of an earlier change by the same source, instead of replacing it.")
			.hidden_for<&self_type::change, REMOVE>();
	TW_SETTING(for_seconds,
			"How long the change lasts. The same change made again starts the time anew. 0 lasts until it is removed.")
			.seconds()
			.hidden_for<&self_type::change, REMOVE>();

	kind.method<&forget_time>("forget_time", "m", "stat", "named");
	kind.method<&run_out_later>("run_out_later", "m", "stat", "named", "seconds");
	kind.method<&running_out>("running_out", "m");
	// The name to call it by is forget_timers, which differs from that of the function.
	kind.method<&forget_times>("forget_timers", "m");
}
