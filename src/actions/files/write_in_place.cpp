#include "write_in_place.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>

using namespace godot;

// The file is only cut once the bytes are known to be in it. Until then it holds on to the room for its old ones.
static bool put(const String &path, uint64_t at, const PackedByteArray &bytes) {
	Ref<FileAccess> file = FileAccess::open(path, FileAccess::READ_WRITE);
	if (file.is_null()) {
		return false;
	}
	file->seek(at);
	file->store_buffer(bytes);
	file->close();

	// The engine reports success for a short text that found no room on the disk. Only reading it back tells.
	file = FileAccess::open(path, FileAccess::READ_WRITE);
	if (file.is_null()) {
		return false;
	}
	const uint64_t end = at + bytes.size();
	const uint64_t length = file->get_length();
	file->seek(at);
	return length >= end && file->get_buffer(bytes.size()) == bytes && (length == end || file->resize(end) == OK);
}

Error godot::write_in_place(const String &path, uint64_t bytes_kept, const String &text) {
	const bool is_new = !FileAccess::file_exists(path);
	const Ref<FileAccess> file = FileAccess::open(path, is_new ? FileAccess::WRITE : FileAccess::READ_WRITE);
	if (file.is_null()) {
		return FileAccess::get_open_error();
	}
	// A device opens as well, but can't be read back and isn't ours to remove.
	if (!FileAccess::file_exists(path)) {
		return ERR_FILE_CANT_OPEN;
	}
	const uint64_t length = file->get_length();
	const uint64_t at = MIN(bytes_kept, length);
	file->seek(at);
	const PackedByteArray old_bytes = file->get_buffer(length - at);
	file->close();

	if (put(path, at, text.to_utf8_buffer())) {
		return OK;
	}
	if (is_new) {
		DirAccess::remove_absolute(path);
	} else {
		put(path, at, old_bytes);
	}
	return ERR_FILE_CANT_WRITE;
}
