#pragma once

namespace godot {

// Sounds and those who play them.
void register_sound_types();

// Needs the frame loop.
void start_sound();
void end_sound();

} // namespace godot
