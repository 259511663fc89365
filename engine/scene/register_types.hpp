#pragma once

namespace godot {

// Nodes, the tree, tweens, input and the engine's own clocks and settings.
void register_scene_types();

// The singletons that everything else may ask for: Engine, Time, OS, EngineDebugger, DisplayServer, InputMap and
// Input, and the frame loop. `Engine` comes before any other room's singleton, the rest after ProjectSettings.
void start_engine();
void start_scene();
// The main loop, once the extensions have registered their classes.
void start_main_loop();
void end_main_loop();
void end_scene();
void end_engine();

} // namespace godot
