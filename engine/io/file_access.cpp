/*
 * Reads and writes files through C stdio, with one object owning one open stream. open is where
 * objects get their stream, and it leaves its outcome in last_open_error, because a null reference
 * can't say what went wrong. The static helpers that read a whole file go through open too, so
 * get_open_error also answers for them. After close, the methods that need the stream report an
 * error instead of using it.
 */
#include <godot_cpp/classes/file_access.hpp>

#include <godot_cpp/classes/project_settings.hpp>

#include <cerrno>
#include <filesystem>
#include <string>

#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace godot {

// Each thread has its own, so an open on one thread can't change the error another is about to
// read.
static thread_local Error last_open_error = OK;

static CharString system_name(const String &p_path) {
	return ProjectSettings::globalize(p_path).replace("\\", "/").utf8();
}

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
	// "wb" creates the file or empties an existing one. "rb+" keeps the contents and fails if the
	// file doesn't exist.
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
	const CharString name = system_name(p_path);
	std::error_code ignored;
	// A folder can be opened for reading, and then gives nothing but errors.
	if (fs::is_directory(name.get_data(), ignored)) {
		last_open_error = ERR_FILE_CANT_OPEN;
		return Ref<FileAccess>();
	}
	std::FILE *opened = std::fopen(name.get_data(), mode);
	if (!opened) {
		// errno has to be read straight after fopen, before another call can change it. ENOENT
		// also comes up in writing, when the folder that should hold the file is missing.
		last_open_error = errno == ENOENT ? ERR_FILE_NOT_FOUND : ERR_FILE_CANT_OPEN;
		return Ref<FileAccess>();
	}
	last_open_error = OK;
	Ref<FileAccess> access;
	access.instantiate();
	// From here the object owns the stream and closes it in close or in its destructor.
	access->file = opened;
	return access;
}

Error FileAccess::get_open_error() {
	return last_open_error;
}

bool FileAccess::file_exists(const String &p_path) {
	std::error_code ignored;
	// False for a folder. A link counts if it leads to a regular file.
	return fs::is_regular_file(system_name(p_path).get_data(), ignored);
}

PackedByteArray FileAccess::get_file_as_bytes(const String &p_path) {
	const Ref<FileAccess> access = open(p_path, READ);
	return access.is_valid() ? access->get_buffer(int64_t(access->get_length())) : PackedByteArray();
}

String FileAccess::get_file_as_string(const String &p_path) {
	const Ref<FileAccess> access = open(p_path, READ);
	return access.is_valid() ? access->get_as_text() : String();
}

int64_t FileAccess::get_size(const String &p_file) {
	struct stat facts;
	// Asks the system by name, so the file needn't be opened and last_open_error stays as it was.
	ERR_FAIL_COND_V_MSG(stat(system_name(p_file).get_data(), &facts) != 0, -1, "Failed to get size for: " + p_file);
	return facts.st_size;
}

uint64_t FileAccess::get_length() const {
	ERR_FAIL_NULL_V_MSG(file, 0, "File must be opened before use.");
	// The length is found by going to the end, so the position is saved first and put back
	// afterwards. Callers can ask in the middle of reading.
	const long here = std::ftell(file);
	std::fseek(file, 0, SEEK_END);
	const long length = std::ftell(file);
	std::fseek(file, here, SEEK_SET);
	// ftell gives -1 on failure, which would become a huge number once unsigned.
	return uint64_t(MAX(length, 0L));
}

Error FileAccess::resize(int64_t p_length) {
	ERR_FAIL_NULL_V_MSG(file, FAILED, "File must be opened before use.");
	// The position stays where it was. Growing the file fills the new part with zeros.
	return ftruncate(fileno(file), p_length) == 0 ? OK : FAILED;
}

void FileAccess::seek(uint64_t p_position) {
	ERR_FAIL_NULL_MSG(file, "File must be opened before use.");
	std::fseek(file, long(p_position), SEEK_SET);
}

void FileAccess::seek_end(int64_t p_position) {
	ERR_FAIL_NULL_MSG(file, "File must be opened before use.");
	// Negative positions count back from the end: -4 leaves the last four bytes to read.
	std::fseek(file, long(p_position), SEEK_END);
}

PackedByteArray FileAccess::get_buffer(int64_t p_length) const {
	PackedByteArray bytes;
	ERR_FAIL_NULL_V_MSG(file, bytes, "File must be opened before use.");
	ERR_FAIL_COND_V_MSG(p_length < 0, bytes, "Length of buffer cannot be smaller than 0.");
	if (p_length > 0) {
		bytes.resize(p_length);
		// Cut down to what was really read: asking for 100 bytes with 30 left gives 30, and none
		// at the end of the file.
		bytes.resize(int64_t(std::fread(bytes.ptrw(), 1, size_t(p_length), file)));
	}
	return bytes;
}

String FileAccess::get_as_text() const {
	ERR_FAIL_NULL_V_MSG(file, String(), "File must be opened before use.");
	const long here = std::ftell(file);
	// The whole file is read, wherever the position was, and the position is put back afterwards.
	std::fseek(file, 0, SEEK_SET);
	std::string text;
	char chunk[4096];
	while (const size_t length = std::fread(chunk, 1, sizeof(chunk), file)) {
		text.append(chunk, length);
	}
	std::fseek(file, here, SEEK_SET);
	// Decoded only once complete, as a character of several bytes may lie across the edge of two
	// chunks.
	return String::utf8(text.data(), int64_t(text.size()));
}

bool FileAccess::store_buffer(const PackedByteArray &p_buffer) {
	ERR_FAIL_NULL_V_MSG(file, false, "File must be opened before use.");
	const size_t length = size_t(p_buffer.size());
	// Writing nothing succeeds, and a write that falls short gives false.
	return length == 0 || std::fwrite(p_buffer.ptr(), 1, length, file) == length;
}

bool FileAccess::store_string(const String &p_string) {
	return store_buffer(p_string.to_utf8_buffer());
}

void FileAccess::close() {
	if (file) {
		std::fclose(file);
		// Makes a second close, or the destructor after a close, do nothing.
		file = nullptr;
	}
}

FileAccess::~FileAccess() {
	close();
}

} // namespace godot
