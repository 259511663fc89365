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

// Under res://. Once the game is exported, nobody can write there.
bool is_the_games_own(const String &place);
// What the system knows a place by. Empty for the game's own once it is exported, as they lie in no folder then: the
// engine would take the rest of the path as relative to wherever the game was started.
String place_on_disk(const String &place);
// Never a file of the player's that happens to be called as one the game lacks.
bool has_file(const String &place);
bool has_folder(const String &place);

} // namespace godot
