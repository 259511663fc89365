#pragma once

namespace godot {

// Engine, Time, OS and EngineDebugger. `Engine` comes before any other room's singleton.
void start_engine();
void end_engine();
// After ProjectSettings, which knows the size of the window.
void start_display();
void end_display();

} // namespace godot
