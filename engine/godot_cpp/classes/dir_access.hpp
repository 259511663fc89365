#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

class DirAccess : public RefCounted {
	GDCLASS(DirAccess, RefCounted)

	String folder;
	bool include_hidden = false;

	PackedStringArray names(bool p_folders) const;

protected:
	static void _bind_methods();

public:
	static Ref<DirAccess> open(const String &p_path);

	void set_include_hidden(bool p_include_hidden) { include_hidden = p_include_hidden; }
	// Sorted by name, without "." and "..".
	PackedStringArray get_files() const { return names(false); }
	PackedStringArray get_directories() const { return names(true); }
	// Onto the same file by another name it answers OK, and the file is empty.
	Error copy(const String &p_from, const String &p_to, int32_t p_chmod_flags = -1);

	String get_current_dir(bool p_include_drive = true) const { return folder.simplify_path(); }
	bool dir_exists(const String &p_path);
	bool is_link(const String &p_path);
	String read_link(const String &p_path);
	// Links are followed. What isn't there goes by its spelling.
	bool is_equivalent(const String &p_path_a, const String &p_path_b) const;

	static PackedStringArray get_files_at(const String &p_path);
	static PackedStringArray get_directories_at(const String &p_path);
	static bool dir_exists_absolute(const String &p_path);
	static Error make_dir_recursive_absolute(const String &p_path);
	static Error rename_absolute(const String &p_from, const String &p_to);
	static Error remove_absolute(const String &p_path);
};

} // namespace godot
