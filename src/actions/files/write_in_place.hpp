#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

inline constexpr uint64_t all_bytes = UINT64_MAX;

// Keeps so many bytes of a file and puts a text in the place of the rest. After an error the file is as it was. Unlike
// with write_whole_file() it stays the same file, with its permissions and the links that lead to it.
Error write_in_place(const String &path, uint64_t bytes_kept, const String &text);

} // namespace godot
