#pragma once

#include <string>

namespace godot {

// A text's bytes, ended by a zero.
class CharString {
	std::string bytes;

public:
	CharString() = default;
	CharString(std::string p_bytes) : bytes(std::move(p_bytes)) {}

	const char *get_data() const { return bytes.c_str(); }
	const char *ptr() const { return bytes.c_str(); }
	int64_t length() const { return int64_t(bytes.size()); }
	// With the ending zero, as the engine counts it.
	int64_t size() const { return bytes.empty() ? 0 : length() + 1; }
	const char &operator[](int64_t p_index) const { return bytes.c_str()[p_index]; }
	bool operator==(const CharString &p_other) const { return bytes == p_other.bytes; }
};

} // namespace godot
