#pragma once

namespace godot {

// Curves, and the nodes that lay them into a world.
void register_paths_types();

} // namespace godot
