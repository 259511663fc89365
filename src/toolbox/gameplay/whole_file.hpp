#pragma once

#include <godot_cpp/variant/string.hpp>

namespace godot {

// Puts a text in the place of a file's. Whenever the disk is full or the game ends, the file holds all of the old text
// or all of the new. False when it is the old one.
bool write_whole_file(const String &path, const String &text);

} // namespace godot
