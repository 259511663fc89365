#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

// "A", "Space", "Page Up"; a modifier's name where the key is one.
String key_name(Key p_key);
// KEY_NONE when no key has the name.
Key key_named(const String &p_name);

} // namespace godot
