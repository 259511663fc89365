#pragma once

#include "base/values.hpp"
#include "kind/work.hpp"

namespace godot {

// The number behind a variable that can't hold it: an int has lost the fraction, and a limit may have kept it away.
// Whoever changes a variable by a little in each frame goes on from here. It belongs to the variable, as several may
// change it, at once or one after another, and it counts until somebody else writes the variable.

double exact_number_in(TWMachineBase *machine, const StringName &variable);
// Before `written` is stored in its place. An income goes on when somebody adds to it; a timer or a meter goes on from
// what it shows then.
void keep_exact_number(TWMachineBase *machine, const StringName &variable, double exact, const Variant &written,
		bool is_income = false);
// Both, for what comes in by the second into a variable that holds whole numbers.
template <typename T>
void store_income(const Work<T> &work, const StringName &variable, double exact) {
	const int64_t shown = to_whole(exact);
	keep_exact_number(work.machine, variable, exact, shown, true);
	work.machine->set_value(variable, shown);
}
// Stores what somebody has added up: what has come in of the next whole number isn't lost.
void store_sum(TWMachineBase *machine, const StringName &variable, const Variant &sum);

} // namespace godot
