#pragma once

#include "machine_base.hpp"

namespace godot {

// What changes a stat for some seconds: a potion, a boost. The add-on's stats script makes the change for a machine,
// under the name of its source, and takes it away. Here lies when.

// The script's change gets this time, in place of any earlier one.
void run_out_later(TWMachineBase *machine, const StringName &stat, const String &source, double seconds);
// It stays.
void forget_time(TWMachineBase *machine, const StringName &stat, const String &source);
void forget_times(TWMachineBase *machine);
// [stat, source, seconds left] for each.
TypedArray<Array> running_out(TWMachineBase *machine);

// Before another value takes the place of this one. Without a machine, it is a global value.
void end_boosts(TWMachineBase *machine, const StringName &stat);
// Those of the machine's own variables.
void end_boosts(const TWMachineBase *machine);
// The machine has the value now that another has changed.
void take_over_boosts(TWMachineBase *machine, TWMachineBase *from, const StringName &stat);

// The variable beside a stat in which the script keeps what it is made of. Somebody else's script may have none.
StringName parts_of(const StringName &stat);
// Without a machine, of a global value.
Variant held_parts(TWMachineBase *machine, const StringName &stat);
// Whoever takes some variables takes these along.
Array with_their_parts(const Array &names);
// What those variables will hold, with their parts, that something changes for a time only: the machine's own, or
// without one the global values.
Dictionary lasting_stats(TWMachineBase *machine);

} // namespace godot
