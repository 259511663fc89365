#pragma once

#include "machine/machine_base.hpp"

namespace godot {

// What changes a stat for some seconds: a potion, a boost. The add-on keeps the change under the name of its source,
// and this how long it has left. It outlasts the state that made it.

// Takes away what the source did to the stat once the time is up, in place of any earlier time.
void run_out_later(TWMachineBase *machine, const StringName &stat, const String &source, double seconds);
// The change stays.
void forget_time(const TWMachineBase *machine, const StringName &stat, const String &source);
void forget_times(const TWMachineBase *machine);
// [stat, source, seconds left] for each.
TypedArray<Array> running_out(const TWMachineBase *machine);

// The value that a variable has but for those changes, which is what a saved game keeps. Without a machine the name is
// that of a global value.
Variant lasting_stat(TWMachineBase *machine, const StringName &stat);
// Ends them, before a saved value takes their place.
void end_timed_changes(TWMachineBase *machine, const StringName &stat);
// The same for every machine in the scene.
void end_timed_changes();

} // namespace godot
