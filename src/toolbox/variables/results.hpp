#pragma once

#include "machine/machine_base.hpp"

namespace godot {

// Actions put what they found into a variable, which keeps the kind of value it holds. When the result can't become
// that kind nothing is stored, and the answer is false: the action then says so in its own words.

bool store_result(TWMachineBase *machine, const StringName &variable, const Variant &result);

// For names and the like, which only go where text is.
bool store_text(TWMachineBase *machine, const StringName &variable, const String &text);

} // namespace godot
