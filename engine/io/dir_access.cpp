/*
 * Lists, tests, creates, renames and removes files and folders through std::filesystem, and copies
 * files through FileAccess. Paths given by callers pass through system_path before they reach the
 * filesystem. An object made by open remembers one folder for listing and for relative paths,
 * while the static methods take a full path each time. The filesystem calls use the overloads that
 * fill an error code, and failures come back as an Error, a null reference, false or something
 * empty.
 */
#include <godot_cpp/classes/dir_access.hpp>

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/project_settings.hpp>

#include <filesystem>
#include <string>

namespace fs = std::filesystem;

namespace godot {

static fs::path system_path(const String &p_path) {
	return fs::path(ProjectSettings::globalize(p_path).replace("\\", "/").utf8().get_data());
}

void DirAccess::_bind_methods() {
	ClassDB::bind_static_method("DirAccess", D_METHOD("open", "path"), &DirAccess::open);
	ClassDB::bind_static_method("DirAccess", D_METHOD("get_files_at", "path"), &DirAccess::get_files_at);
	ClassDB::bind_static_method("DirAccess", D_METHOD("get_directories_at", "path"), &DirAccess::get_directories_at);
	ClassDB::bind_static_method("DirAccess", D_METHOD("dir_exists_absolute", "path"), &DirAccess::dir_exists_absolute);
	ClassDB::bind_static_method(
			"DirAccess", D_METHOD("make_dir_recursive_absolute", "path"), &DirAccess::make_dir_recursive_absolute);
	ClassDB::bind_static_method("DirAccess", D_METHOD("rename_absolute", "from", "to"), &DirAccess::rename_absolute);
	ClassDB::bind_static_method("DirAccess", D_METHOD("remove_absolute", "path"), &DirAccess::remove_absolute);
	ClassDB::bind_method(D_METHOD("dir_exists", "path"), &DirAccess::dir_exists);
	ClassDB::bind_method(D_METHOD("get_files"), &DirAccess::get_files);
	ClassDB::bind_method(D_METHOD("get_directories"), &DirAccess::get_directories);
	ClassDB::bind_method(D_METHOD("copy", "from", "to", "chmod_flags"), &DirAccess::copy, DEFVAL(-1));
	ClassDB::bind_method(D_METHOD("set_include_hidden", "include_hidden"), &DirAccess::set_include_hidden);
}

Ref<DirAccess> DirAccess::open(const String &p_path) {
	std::error_code wrong;
	const fs::path path = system_path(p_path);
	// Made only to see whether the folder can be listed. It fails for a missing path, for a file
	// and for a folder without read permission.
	const fs::directory_iterator readable(path, wrong);
	if (wrong) {
		return Ref<DirAccess>();
	}
	Ref<DirAccess> access;
	access.instantiate();
	// Kept as an absolute path, so that a later change of the working directory doesn't move the
	// object to another folder.
	access->folder = String::utf8(fs::absolute(path, wrong).c_str());
	return access;
}

PackedStringArray DirAccess::names(bool p_folders) const {
	PackedStringArray found;
	std::error_code wrong;
	// An error part of the way through ends the loop, and the names found until then are still
	// returned. The iterator itself leaves out "." and "..".
	for (fs::directory_iterator entry(folder.utf8().get_data(), wrong), end; !wrong && entry != end;
			entry.increment(wrong)) {
		const std::string name = entry->path().filename().string();
		std::error_code ignored;
		// is_directory follows links, so a link to a folder is listed with the folders. Whatever
		// is not a folder counts as a file, a broken link too.
		if (entry->is_directory(ignored) == p_folders && (include_hidden || name[0] != '.')) {
			found.push_back(String::utf8(name.c_str()));
		}
	}
	// The filesystem gives entries in no set order.
	found.sort();
	return found;
}

Error DirAccess::copy(const String &p_from, const String &p_to, int32_t p_chmod_flags) {
	// Opening the target empties it, so copying a file onto itself would lose its contents before
	// they were read.
	ERR_FAIL_COND_V_MSG(p_from == p_to, ERR_INVALID_PARAMETER, "Source and destination path are equal.");
	const Ref<FileAccess> source = FileAccess::open(p_from, FileAccess::READ);
	ERR_FAIL_COND_V_MSG(source.is_null(), FileAccess::get_open_error(), "Failed to open " + p_from);
	const Ref<FileAccess> target = FileAccess::open(p_to, FileAccess::WRITE);
	ERR_FAIL_COND_V_MSG(target.is_null(), FileAccess::get_open_error(), "Failed to open " + p_to);
	constexpr int64_t at_once = 64 * 1024;
	// Only one piece is in memory at a time. A file of 150 KiB comes as 64, 64 and 22 KiB, and the
	// empty read after that ends the loop.
	for (PackedByteArray part = source->get_buffer(at_once); !part.is_empty(); part = source->get_buffer(at_once)) {
		if (!target->store_buffer(part)) {
			return ERR_FILE_CANT_WRITE;
		}
	}
	std::error_code wrong;
	if (p_chmod_flags != -1) {
		// The mask keeps only permission bits. This comes last, so flags without write permission
		// can't get in the way of the copying.
		fs::permissions(system_path(p_to), fs::perms(p_chmod_flags) & fs::perms::mask, wrong);
	}
	// Only the permissions call can set this, so with flags of -1 the result here is OK.
	return wrong ? ERR_FILE_CANT_WRITE : OK;
}

bool DirAccess::is_link(const String &p_path) {
	std::error_code ignored;
	// When the right side is an absolute path, the / operator drops the folder and uses that path
	// alone.
	return fs::is_symlink(system_path(folder) / system_path(p_path), ignored);
}

String DirAccess::read_link(const String &p_path) {
	std::error_code ignored;
	// What isn't a link gives an empty string.
	return String::utf8(fs::read_symlink(system_path(folder) / system_path(p_path), ignored).c_str());
}

bool DirAccess::is_equivalent(const String &p_path_a, const String &p_path_b) const {
	std::error_code ignored;
	// Equal text is enough, even if nothing exists there. Otherwise the filesystem decides, so a
	// link and its target count as the same.
	return p_path_a == p_path_b || fs::equivalent(system_path(p_path_a), system_path(p_path_b), ignored);
}

PackedStringArray DirAccess::get_files_at(const String &p_path) {
	const Ref<DirAccess> access = open(p_path);
	ERR_FAIL_COND_V_MSG(
			access.is_null(), PackedStringArray(), vformat("Couldn't open directory at path \"%s\".", p_path));
	return access->get_files();
}

PackedStringArray DirAccess::get_directories_at(const String &p_path) {
	const Ref<DirAccess> access = open(p_path);
	ERR_FAIL_COND_V_MSG(
			access.is_null(), PackedStringArray(), vformat("Couldn't open directory at path \"%s\".", p_path));
	return access->get_directories();
}

bool DirAccess::dir_exists(const String &p_path) {
	// Relative paths start from the opened folder, not from the working directory.
	return dir_exists_absolute(p_path.is_relative_path() ? folder.path_join(p_path) : p_path);
}

bool DirAccess::dir_exists_absolute(const String &p_path) {
	std::error_code ignored;
	return fs::is_directory(system_path(p_path), ignored);
}

Error DirAccess::make_dir_recursive_absolute(const String &p_path) {
	std::error_code wrong;
	const fs::path path = system_path(p_path);
	// Its own result isn't looked at, since the check below decides.
	fs::create_directories(path, wrong);
	// Whatever has the name already counts, a file too.
	return fs::exists(path, wrong) ? OK : ERR_CANT_CREATE;
}

Error DirAccess::rename_absolute(const String &p_from, const String &p_to) {
	std::error_code wrong;
	// On POSIX systems an existing file at the new name is replaced. A move to another filesystem
	// fails.
	fs::rename(system_path(p_from), system_path(p_to), wrong);
	return wrong ? FAILED : OK;
}

Error DirAccess::remove_absolute(const String &p_path) {
	std::error_code wrong;
	// remove gives false when nothing was there, so a missing path is FAILED as well. A folder
	// goes only if it is empty.
	return fs::remove(system_path(p_path), wrong) ? OK : FAILED;
}

} // namespace godot
