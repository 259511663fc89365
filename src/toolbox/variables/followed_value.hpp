#pragma once

#include "machine/machine_base.hpp"

namespace godot {

// The value of a variable, for a question that is only asked again when one of its variables is written. A node that
// is freed leaves its variable without a word: whoever follows a variable of the machine is told of that too. It is to
// be looked at before anything is written or called.
const Variant &followed_value(TWMachineBase *machine, const StringName &variable);

} // namespace godot
