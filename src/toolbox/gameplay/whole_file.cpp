#include "whole_file.hpp"

#include "kind/helper_of.hpp"

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;

bool godot::write_whole_file(const String &path, const String &text) {
	const String place = ProjectSettings::get_singleton()->globalize_path(path);
	const String beside = vformat("%s.tmp", place);
	const Ref<FileAccess> file = FileAccess::open(beside, FileAccess::WRITE);
	if (file.is_null()) {
		return false;
	}
	file->store_string(text);
	file->close();
	// The engine reports success for a short text that found no room on the disk. Only reading it back tells.
	if (FileAccess::get_file_as_bytes(beside) == text.to_utf8_buffer() &&
			DirAccess::rename_absolute(beside, place) == OK) {
		return true;
	}
	DirAccess::remove_absolute(beside);
	return false;
}

static const NativeHelperEntry write_entry("write_whole_file", helper_of<&write_whole_file>);
