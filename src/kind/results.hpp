#pragma once

#include "machine/machine_base.hpp"

namespace godot {

// Actions put what they found into a variable, which keeps the kind of value it holds. When the result can't become
// that kind nothing is stored, and the answer is false: the action then says so in its own words.

bool store_result(TWMachineBase *machine, const StringName &variable, const Variant &result, bool is_sum);

// For a number about to be stored: whole if the variable holds an int, with a word about a fraction that is lost.
Variant keep_whole(TWMachineBase *machine, const StringName &variable, double answer);

// The design declares the variable as an int, whatever it holds now.
bool holds_whole(TWMachineBase *machine, const StringName &variable);
// Whether a variable that holds this can be given a text.
bool takes_text(const Variant &held);

} // namespace godot
