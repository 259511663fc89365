#pragma once

namespace godot {

class Object;
class TWMachineBase;

// Copies the machine's variables into the settings of any action or condition that are read from them. False when a
// script that has its say in this freed the machine.
bool read_settings_for(TWMachineBase *p_machine, Object *p_holder);

} // namespace godot
