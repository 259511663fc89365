#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot {

// The editor stores a file that is picked in the inspector as "uid://...", so that it may be moved. This is its path;
// any other text is itself.
String path_of_picked(const String &picked);

// Where a file is that a game maker names: "notes.txt" is in the game's save folder, user://. Other places are as they
// stand. Empty for a text without a name.
String file_place(const String &named);
// In full, or under user:// and the like.
bool is_whole_place(const String &named);

} // namespace godot
