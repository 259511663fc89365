/*
 * Reads and writes a file through a C stream that the object holds. open gives the object, its
 * methods share the stream's one position, and close ends it. The static helpers work from a path
 * alone.
 */
#pragma once

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>
#include <godot_cpp/variant/string.hpp>

#include <cstdio>

namespace godot {

class FileAccess : public RefCounted {
	GDCLASS(FileAccess, RefCounted)

	std::FILE *file = nullptr;

protected:
	static void _bind_methods();

public:
	enum ModeFlags : int {
		READ = 1,
		WRITE = 2,
		// Both bits together: 1 | 2 = 3.
		READ_WRITE = 3,
	};

	// Gives null on failure; get_open_error has the reason, until the next open.
	static Ref<FileAccess> open(const String &p_path, ModeFlags p_flags);
	static Error get_open_error();
	static bool file_exists(const String &p_path);
	static PackedByteArray get_file_as_bytes(const String &p_path);
	static String get_file_as_string(const String &p_path);
	static int64_t get_size(const String &p_file);

	uint64_t get_length() const;
	Error resize(int64_t p_length);
	void seek(uint64_t p_position);
	// Counts from the end, so -4 stands before the last four bytes.
	void seek_end(int64_t p_position = 0);
	PackedByteArray get_buffer(int64_t p_length) const;
	String get_as_text() const;
	// What is short only reaches the disk on closing, and nobody is told when it finds no room there.
	bool store_buffer(const PackedByteArray &p_buffer);
	bool store_string(const String &p_string);
	void close();

	~FileAccess() override;
};

} // namespace godot

VARIANT_ENUM_CAST(FileAccess::ModeFlags);
