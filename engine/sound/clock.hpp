#pragma once

namespace godot {

// In seconds since the engine's start. Sounds follow it: neither a pause of the game nor its speed changes theirs.
double get_sound_time();

} // namespace godot
