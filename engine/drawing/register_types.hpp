#pragma once

namespace godot {

// What is seen: meshes, materials, sprites and lines.
void register_drawing_types();

} // namespace godot
