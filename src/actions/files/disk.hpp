#pragma once

#include <godot_cpp/classes/dir_access.hpp>

namespace godot {

// Tells what paths lead to, however they are spelt: user:// or in full, with "..", backslashes, links, or other
// capitals where the system doesn't mind them. Each thread needs its own.
class Disk {
public:
	// In full, and without links, "." and "..". The end of it need not exist.
	String real_path(const String &p_path) const;
	// The same, but a link at the end is itself what is meant.
	String entry_at(const String &p_path) const;

	bool is_same(const String &p_one, const String &p_other) const;
	// The folder itself counts.
	bool lies_in(const String &p_path, const String &p_folder) const;
	bool is_root(const String &p_path) const { return steps_to(p_path).size() == 1; }

private:
	// Any folder can answer for paths that are given in full.
	const Ref<DirAccess> access = DirAccess::open("user://");

	// The root or the drive comes first.
	PackedStringArray steps_to(const String &p_path) const;
	bool is_equivalent(const String &p_one, const String &p_other) const;
};

} // namespace godot
