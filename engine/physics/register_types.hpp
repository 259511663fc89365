#pragma once

namespace godot {

// Bodies, areas, shapes, worlds and the questions put to them.
void register_physics_types();
// The physics servers, and their place in every frame. The frame loop has to be there.
void start_physics();
void end_physics();

} // namespace godot
