#pragma once

#include <cstdint>

namespace godot {

class TWMachineBase;

// For an action at work: its updates come in physics frames from now on, whatever its kind wants.
void update_in_physics(const TWMachineBase &machine, int32_t slot);

} // namespace godot
