#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot {

// Where a file is that a game maker names: "notes.txt" is in the game's save folder, user://. Other places are as they
// stand. Empty for a text without a name.
String file_place(const String &named);

} // namespace godot
