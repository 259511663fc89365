#pragma once

namespace godot {

// Tile sets and the layers laid of them.
void register_tiles_types();

} // namespace godot
