#pragma once

namespace godot {

// Clips, sprites with several pictures, videos, and those who play them.
void register_animation_types();

} // namespace godot
