#pragma once

#include "base/values.hpp"
#include "kind/work.hpp"

namespace godot {

// The number behind a variable that can't hold it: an int has lost the fraction, and a limit may have kept it away.
// Whoever changes a variable by a little in each frame goes on from here. It belongs to the variable, as several may
// change it, at once or one after another, and it counts until somebody else writes the variable.

double exact_number_in(TWMachineBase *machine, const StringName &variable);
// Before `written` is stored in its place.
void keep_exact_number(TWMachineBase *machine, const StringName &variable, double exact, const Variant &written);
// Both, for a variable that shows whole numbers or any.
template <typename T>
bool store_exact_number(const Work<T> &work, const StringName &variable, double exact, bool as_whole) {
	const Variant shown = as_whole ? Variant(to_whole(exact)) : Variant(exact);
	keep_exact_number(work.machine, variable, exact, shown);
	return work.store(variable, shown);
}

} // namespace godot
