/*
 * Answers questions about the machine and the session, finds the desktop's folders, moves files to
 * the trash and runs other programs. Its answers come from the session's options, from environment
 * variables and from the desktop's own list of folders. Programs are started by start_program:
 * execute waits for the end and gathers the output, while create_process leaves the child running
 * and keeps its id in started. Those ids are cleared by collect_ended, at the next create_process
 * and at destruction.
 */
#include <godot_cpp/classes/os.hpp>

#include <main/session.hpp>

#include <godot_cpp/classes/project_settings.hpp>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

// The C library holds this list of variables; start_program hands it on, so a child gets the same
// environment as this process.
extern char **environ;

namespace fs = std::filesystem;

namespace godot {

OS *OS::singleton = nullptr;

uint64_t OS::get_thread_caller_id() const {
	return std::hash<std::thread::id>()(std::this_thread::get_id());
}

OS::OS() {
	singleton = this;
	// In lower case, so that "macOS" becomes the tag "macos", the one that get_name itself asks
	// for.
	features = { get_name().to_lower(), "pc", "debug", "template", "template_debug" };
	features.insert(sizeof(void *) == 8 ? "64" : "32");
#if defined(__x86_64__)
	features.insert("x86_64");
#elif defined(__aarch64__)
	features.insert("arm64");
#endif
	if (Session::get_options().editor_hint) {
		features.insert("editor");
	}
}

OS::~OS() {
	// A last round without waiting: children that still run are left to run on.
	collect_ended();
	singleton = nullptr;
}

String OS::get_name() const {
#ifdef __APPLE__
	return "macOS";
#else
	// The name follows the "macos" feature here, so a build for another system can pass for macOS.
	return has_feature("macos") ? "macOS" : "Linux";
#endif
}

void OS::set_feature(const StringName &p_tag_name, bool p_has) {
	if (p_has) {
		features.insert(p_tag_name);
	} else {
		features.erase(p_tag_name);
	}
}

String OS::get_executable_path() const {
	return String::utf8(Session::get_options().executable.c_str());
}

PackedStringArray OS::get_cmdline_args() const {
	PackedStringArray args;
	for (const std::string &argument : Session::get_options().arguments) {
		args.push_back(String::utf8(argument.c_str()));
	}
	return args;
}

bool OS::has_environment(const String &p_variable) const {
	return getenv(p_variable.utf8().get_data()) != nullptr;
}

String OS::get_environment(const String &p_variable) const {
	const char *value = getenv(p_variable.utf8().get_data());
	// An unset variable and an empty one give the same answer; has_environment tells them apart.
	return value ? String::utf8(value) : String();
}

// Folders.

static fs::path home_folder() {
	const char *home = getenv("HOME");
	// An unset HOME and an empty one are treated alike, with the root in their place.
	return home && *home ? home : "/";
}

// The variable counts only when it holds an absolute path. With XDG_DATA_HOME set to "share" and a
// home of /home/me, the trash is looked for below /home/me/.local/share.
static fs::path folder_of(const char *p_variable, const char *p_below_home) {
	const char *named = getenv(p_variable);
	return named && *named == '/' ? fs::path(named) : home_folder() / p_below_home;
}

String OS::get_user_data_dir() const {
	return ProjectSettings::globalize("user://").rstrip("/");
}

// As the desktop has written them down; without its list only the desktop has a folder of its own.
String OS::get_system_dir(SystemDir p_dir, bool p_shared_storage) const {
	// Indexed by SystemDir, so the order must follow the enum. The list has no entry for camera
	// pictures or ringtones, so these share PICTURES and MUSIC.
	static const char *const names[] = { "DESKTOP", "PICTURES", "DOCUMENTS", "DOWNLOAD", "VIDEOS", "MUSIC", "PICTURES",
		"MUSIC" };
	ERR_FAIL_INDEX_V(p_dir, 8, String());
	// The opening quote is part of the start, so what follows it is the folder itself, as in
	// XDG_MUSIC_DIR="$HOME/Music".
	const std::string start = "XDG_" + std::string(names[p_dir]) + "_DIR=\"";
	std::ifstream list(folder_of("XDG_CONFIG_HOME", ".config") / "user-dirs.dirs");
	for (std::string line; std::getline(list, line);) {
		const size_t end = line.rfind('"');
		// The last quote must lie behind the opening one. A line that is cut off after its opening
		// quote has end at start.size() - 1 and is passed over.
		if (line.compare(0, start.size(), start) != 0 || end < start.size()) {
			continue;
		}
		const std::string folder = line.substr(start.size(), end - start.size());
		const std::string home = "$HOME";
		// The list is read as plain text with no shell to expand it, so a leading $HOME is
		// replaced by hand: "$HOME/Music" becomes /home/me/Music.
		return String::utf8(folder.compare(0, home.size(), home) == 0
						? (home_folder().string() + folder.substr(home.size())).c_str()
						: folder.c_str());
	}
	return String::utf8((p_dir == SYSTEM_DIR_DESKTOP ? home_folder() / "Desktop" : home_folder()).c_str());
}

// As in a web address, slashes kept.
static std::string escaped(const std::string &p_path) {
	std::string text;
	// Goes byte by byte, unsigned so that bytes above 127 stay positive for isalnum and print as
	// two digits. A space becomes %20, and a UTF-8 "é" becomes %C3%A9.
	for (const unsigned char c : p_path) {
		if (isalnum(c) || strchr("/-._~", c)) {
			text += char(c);
		} else {
			char code[4];
			snprintf(code, sizeof(code), "%%%02X", c);
			text += code;
		}
	}
	return text;
}

// The desktop's bin: the file itself, and beside it a note that says where it came from.
Error OS::move_to_trash(const String &p_path) const {
	const fs::path path = fs::absolute(p_path.rstrip("/").utf8().get_data()).lexically_normal();
	std::error_code error;
	// Looks at the link and not at its target, so a link that points nowhere can be thrown away
	// too.
	if (!fs::exists(fs::symlink_status(path, error))) {
		return ERR_FILE_NOT_FOUND;
	}
	const fs::path bin = folder_of("XDG_DATA_HOME", ".local/share") / "Trash";
	// A failure here is not looked at, because opening the note below then fails and reports it.
	fs::create_directories(bin / "files", error);
	fs::create_directories(bin / "info", error);

	fs::path name = path.filename();
	int note = -1;
	for (int number = 2;; number++) {
		// O_EXCL makes the note claim its name in one step: if another program has just taken it,
		// this fails with EEXIST and the next name is tried. That is why the note comes before the
		// file is moved.
		note = open((bin / "info" / (name.string() + ".trashinfo")).c_str(), O_WRONLY | O_CREAT | O_EXCL, 0600);
		if (note >= 0 || errno != EEXIST) {
			break;
		}
		// Built from the original name each time, so numbers don't pile up: a.txt, then a.2.txt,
		// then a.3.txt.
		name = path.stem().string() + "." + std::to_string(number) + path.extension().string();
	}
	ERR_FAIL_COND_V_MSG(note < 0, FAILED, vformat("Can't write to the trash bin: %s.", bin.c_str()));

	char date[32];
	const time_t now = time(nullptr);
	tm parts;
	strftime(date, sizeof(date), "%Y-%m-%dT%H:%M:%S", localtime_r(&now, &parts));
	const std::string text = "[Trash Info]\nPath=" + escaped(path.string()) + "\nDeletionDate=" + date + "\n";
	const bool written = write(note, text.data(), text.size()) == ssize_t(text.size());
	close(note);
	if (written) {
		fs::rename(path, bin / "files" / name, error);
		// A rename can't leave its file system. From another disk the file is copied, links as
		// links, and the original is removed only after the whole copy has succeeded.
		if (error == std::errc::cross_device_link) {
			error.clear();
			fs::copy(path, bin / "files" / name, fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
			if (!error) {
				fs::remove_all(path, error);
			}
		}
	}
	if (!written || error) {
		// Takes back the claimed name, so that no note stays behind for a file that was not moved.
		fs::remove(bin / "info" / (name.string() + ".trashinfo"), error);
		return FAILED;
	}
	return OK;
}

// Programs.

static int start_program(const String &p_path, const PackedStringArray &p_arguments, int p_out, int p_err) {
	// The words own the text that argv points into, so nothing may be added to them once argv is
	// being filled.
	std::vector<std::string> words = { p_path.utf8().get_data() };
	for (int64_t i = 0; i < p_arguments.size(); i++) {
		words.push_back(p_arguments[i].utf8().get_data());
	}
	std::vector<char *> argv;
	for (std::string &word : words) {
		argv.push_back(word.data());
	}
	// The child finds the end of its arguments by this null.
	argv.push_back(nullptr);

	posix_spawn_file_actions_t actions;
	posix_spawn_file_actions_init(&actions);
	// A negative descriptor means that the child keeps this process's own stream.
	if (p_out >= 0) {
		posix_spawn_file_actions_adddup2(&actions, p_out, STDOUT_FILENO);
	}
	if (p_err >= 0) {
		posix_spawn_file_actions_adddup2(&actions, p_err, STDERR_FILENO);
	}
	pid_t pid = -1;
	// Looks through PATH when the name has no slash. The error is the returned value and not
	// errno.
	const int error = posix_spawnp(&pid, argv[0], &actions, nullptr, argv.data(), environ);
	posix_spawn_file_actions_destroy(&actions);
	return error == 0 ? pid : -1;
}

int32_t OS::execute(const String &p_path, const PackedStringArray &p_arguments, const Array &p_output,
		bool p_read_stderr, bool p_open_console) {
	int ends[2];
	// With O_CLOEXEC the child doesn't inherit the pipe's own ends; the copies made by dup2 lose
	// that flag and stay open in it.
	ERR_FAIL_COND_V(pipe2(ends, O_CLOEXEC) != 0, -1);
	// As in the engine, a shell is given the words in double quotes, whatever they hold.
	String line = vformat("\"%s\"", p_path);
	for (const String &argument : p_arguments) {
		line += vformat(" \"%s\"", argument);
	}
	const int pid = start_program("/bin/sh", PackedStringArray({ "-c", line }), ends[1], p_read_stderr ? ends[1] : -1);
	// Must be closed before reading. While this process holds a writing end, read never sees the
	// end of the output and would wait forever.
	close(ends[1]);
	std::string text;
	char part[4096];
	// Emptied before waitpid, since a child that fills the pipe stops until somebody reads, and
	// waiting for it first would hang both.
	for (ssize_t length; pid > 0 && (length = read(ends[0], part, sizeof(part))) > 0;) {
		text.append(part, size_t(length));
	}
	close(ends[0]);
	if (pid < 0) {
		return -1;
	}
	int status = 0;
	waitpid(pid, &status, 0);
	// An Array copy shares its elements, so the text pushed here shows up in the caller's array.
	Array output = p_output;
	output.push_back(String::utf8(text.data(), int64_t(text.size())));
	// A program ended by a signal has no exit code and gives -1, as does one that could not be
	// started.
	return WIFEXITED(status) ? WEXITSTATUS(status) : -1;
}

int32_t OS::create_process(const String &p_path, const PackedStringArray &p_arguments, bool p_open_console) {
	// Clears children that have ended since the last call, so they don't gather as zombies.
	collect_ended();
	int pid = start_program(p_path, p_arguments, -1, -1);
	if (pid < 0) {
		// The engine answers with the id of its new process before that finds out that it can't become the program.
		pid = start_program("/bin/sh", PackedStringArray({ "-c", "exit 1" }), -1, -1);
	}
	if (pid > 0) {
		started.push_back(pid);
	}
	return pid;
}

void OS::collect_ended() {
	// waitpid answers 0 only for a child that still runs. An ended child gives its id and an
	// unknown one gives -1, and both leave the list.
	started.erase(std::remove_if(started.begin(), started.end(),
						  [](int32_t pid) { return waitpid(pid, nullptr, WNOHANG) != 0; }),
			started.end());
}

// Doesn't wait for the opener, so OK says that a process was started and not that the address was
// opened.
Error OS::shell_open(const String &p_uri) {
#ifdef __APPLE__
	const char *opener = "open";
#else
	const char *opener = "xdg-open";
#endif
	PackedStringArray arguments;
	arguments.push_back(p_uri);
	return create_process(opener, arguments) > 0 ? OK : ERR_FILE_CANT_OPEN;
}

void OS::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_name"), &OS::get_name);
	ClassDB::bind_method(D_METHOD("has_feature", "tag_name"), &OS::has_feature);
	ClassDB::bind_method(D_METHOD("is_debug_build"), &OS::is_debug_build);
	ClassDB::bind_method(D_METHOD("get_executable_path"), &OS::get_executable_path);
	ClassDB::bind_method(D_METHOD("get_cmdline_args"), &OS::get_cmdline_args);
	ClassDB::bind_method(D_METHOD("has_environment", "variable"), &OS::has_environment);
	ClassDB::bind_method(D_METHOD("get_environment", "variable"), &OS::get_environment);
	ClassDB::bind_method(D_METHOD("get_user_data_dir"), &OS::get_user_data_dir);
	ClassDB::bind_method(D_METHOD("get_system_dir", "dir", "shared_storage"), &OS::get_system_dir, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("move_to_trash", "path"), &OS::move_to_trash);
	ClassDB::bind_method(D_METHOD("shell_open", "uri"), &OS::shell_open);
	ClassDB::bind_method(D_METHOD("execute", "path", "arguments", "output", "read_stderr", "open_console"),
			&OS::execute, DEFVAL(Array()), DEFVAL(false), DEFVAL(false));
	ClassDB::bind_method(
			D_METHOD("create_process", "path", "arguments", "open_console"), &OS::create_process, DEFVAL(false));

	BIND_ENUM_CONSTANT(SYSTEM_DIR_DESKTOP);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_DCIM);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_DOCUMENTS);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_DOWNLOADS);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_MOVIES);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_MUSIC);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_PICTURES);
	BIND_ENUM_CONSTANT(SYSTEM_DIR_RINGTONES);
}

} // namespace godot
