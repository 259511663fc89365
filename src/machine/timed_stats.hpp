#pragma once

#include "machine_base.hpp"

#include <functional>

namespace godot {

// What changes a stat for some seconds: a potion, a boost. The add-on's stats script makes the change for a machine,
// under the name of its source, and takes it away. Here lies when, and what it makes of the value: what lasts is the
// value less what was added, or divided by what it was multiplied by. Once the machine has gone, the change ends by
// that.

// Where there is no machine, a stat is a global value.

// Calls scripts that may add something to some of these for a while, or multiply them, and finds out what they do.
void change_stats(TWMachineBase *machine, const Array &stats, bool multiplies, const std::function<void()> &change);
// The script's change gets this time, in place of any earlier one.
void run_out_later(TWMachineBase *machine, const StringName &stat, const String &source, double seconds);
// It stays.
void forget_time(TWMachineBase *machine, const StringName &stat, const String &source);
void forget_times(TWMachineBase *machine);
// [stat, source, seconds left] for each.
TypedArray<Array> running_out(TWMachineBase *machine);

// False when the change has no time.
bool end_boost(TWMachineBase *machine, const StringName &stat, const String &source);
// Before another value takes the place of this one.
void end_boosts(TWMachineBase *machine, const StringName &stat);
// Those of the machine's own variables.
void end_boosts(const TWMachineBase *machine);
// The machine has the value now that another has changed.
void take_over_boosts(TWMachineBase *machine, const TWMachineBase *from, const StringName &stat);

Variant lasting_stat(TWMachineBase *machine, const StringName &stat);
// What the running changes make of it.
Variant boosted_stat(TWMachineBase *machine, const StringName &stat, const Variant &lasting);
Dictionary lasting_values(TWMachineBase *machine, const Array &stats);

} // namespace godot
