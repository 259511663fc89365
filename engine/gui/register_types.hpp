#pragma once

namespace godot {

// Controls, containers and dialogs.
void register_gui_types();

} // namespace godot
