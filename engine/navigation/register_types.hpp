#pragma once

namespace godot {

// Ways over the ground.
void register_navigation_types();

// Needs the frame loop, and no world outlives the end.
void start_navigation();
void end_navigation();

} // namespace godot
