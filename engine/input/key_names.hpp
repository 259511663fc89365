#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

// "A", "Space", "Page Up"; a modifier's name where the key is one.
String key_name(Key p_key);

} // namespace godot
