#include <godot_cpp/classes/file_access.hpp>

#include <godot_cpp/classes/project_settings.hpp>

#include <cerrno>
#include <filesystem>
#include <string>

namespace fs = std::filesystem;

namespace godot {

static thread_local Error last_open_error = OK;

void FileAccess::_bind_methods() {
	ClassDB::bind_static_method("FileAccess", D_METHOD("open", "path", "flags"), &FileAccess::open);
	ClassDB::bind_static_method("FileAccess", D_METHOD("get_open_error"), &FileAccess::get_open_error);
	ClassDB::bind_static_method("FileAccess", D_METHOD("file_exists", "path"), &FileAccess::file_exists);
	ClassDB::bind_static_method("FileAccess", D_METHOD("get_file_as_string", "path"), &FileAccess::get_file_as_string);
	ClassDB::bind_static_method("FileAccess", D_METHOD("get_file_as_bytes", "path"), &FileAccess::get_file_as_bytes);
	ClassDB::bind_method(D_METHOD("seek_end", "position"), &FileAccess::seek_end, DEFVAL(0));
	ClassDB::bind_method(D_METHOD("get_as_text"), &FileAccess::get_as_text);
	ClassDB::bind_method(D_METHOD("store_string", "string"), &FileAccess::store_string);
	ClassDB::bind_method(D_METHOD("close"), &FileAccess::close);

	BIND_ENUM_CONSTANT(READ);
	BIND_ENUM_CONSTANT(WRITE);
	BIND_ENUM_CONSTANT(READ_WRITE);
}

Ref<FileAccess> FileAccess::open(const String &p_path, ModeFlags p_flags) {
	const char *mode = nullptr;
	switch (p_flags) {
		case READ:
			mode = "rb";
			break;
		case WRITE:
			mode = "wb";
			break;
		case READ_WRITE:
			mode = "rb+";
			break;
		default:
			last_open_error = ERR_INVALID_PARAMETER;
			return Ref<FileAccess>();
	}
	const CharString name = ProjectSettings::globalize(p_path).utf8();
	std::error_code ignored;
	// A folder can be opened for reading, and then gives nothing but errors.
	if (fs::is_directory(name.get_data(), ignored)) {
		last_open_error = ERR_FILE_CANT_OPEN;
		return Ref<FileAccess>();
	}
	std::FILE *opened = std::fopen(name.get_data(), mode);
	if (!opened) {
		last_open_error = errno == ENOENT ? ERR_FILE_NOT_FOUND : ERR_FILE_CANT_OPEN;
		return Ref<FileAccess>();
	}
	last_open_error = OK;
	Ref<FileAccess> access;
	access.instantiate();
	access->file = opened;
	return access;
}

Error FileAccess::get_open_error() {
	return last_open_error;
}

bool FileAccess::file_exists(const String &p_path) {
	std::error_code ignored;
	return fs::is_regular_file(ProjectSettings::globalize(p_path).utf8().get_data(), ignored);
}

PackedByteArray FileAccess::get_file_as_bytes(const String &p_path) {
	PackedByteArray bytes;
	if (const Ref<FileAccess> access = open(p_path, READ); access.is_valid()) {
		for (int byte = std::fgetc(access->file); byte != EOF; byte = std::fgetc(access->file)) {
			bytes.push_back(uint8_t(byte));
		}
	}
	return bytes;
}

String FileAccess::get_file_as_string(const String &p_path) {
	const Ref<FileAccess> access = open(p_path, READ);
	return access.is_valid() ? access->get_as_text() : String();
}

void FileAccess::seek_end(int64_t p_position) {
	ERR_FAIL_NULL_MSG(file, "File must be opened before use.");
	std::fseek(file, long(p_position), SEEK_END);
}

String FileAccess::get_as_text() const {
	ERR_FAIL_NULL_V_MSG(file, String(), "File must be opened before use.");
	const long here = std::ftell(file);
	std::fseek(file, 0, SEEK_SET);
	std::string text;
	char chunk[4096];
	while (const size_t length = std::fread(chunk, 1, sizeof(chunk), file)) {
		text.append(chunk, length);
	}
	std::fseek(file, here, SEEK_SET);
	return String::utf8(text.data(), int64_t(text.size()));
}

bool FileAccess::store_string(const String &p_string) {
	ERR_FAIL_NULL_V_MSG(file, false, "File must be opened before use.");
	const CharString text = p_string.utf8();
	const size_t length = size_t(text.length());
	return std::fwrite(text.get_data(), 1, length, file) == length;
}

void FileAccess::close() {
	if (file) {
		std::fclose(file);
		file = nullptr;
	}
}

FileAccess::~FileAccess() {
	close();
}

} // namespace godot
