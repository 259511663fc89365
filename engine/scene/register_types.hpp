#pragma once

namespace godot {

// Nodes, the tree and tweens.
void register_scene_types();

// The frame loop, after ProjectSettings.
void start_scene();
void end_scene();
// The main loop, once the extensions have registered their classes.
void start_main_loop();
void end_main_loop();

} // namespace godot
