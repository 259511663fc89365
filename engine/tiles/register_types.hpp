#pragma once

namespace godot {

// Tile sets and the layers laid of them, and their kin in 3D.
void register_tiles_types();

} // namespace godot
