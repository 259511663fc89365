#pragma once

#include <godot_cpp/variant/string.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

// About what the engine's own font needs. There is no font here, so every letter is taken to be as wide as the next.
Vector2 text_size(const String &p_text, int32_t p_font_size);

} // namespace godot
