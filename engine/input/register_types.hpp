#pragma once

namespace godot {

void register_input_types();
// After ProjectSettings, which holds the input map.
void start_input();
void end_input();

} // namespace godot
