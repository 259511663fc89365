/*
 * Gives scripts and the engine one place to ask about the system, the program's arguments and
 * folders, and to start other programs. What the build and platform can do is kept as a set of
 * feature names, which the queries look up and tests may change.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

#include <set>
#include <vector>

namespace godot {

class OS : public Object {
	GDCLASS(OS, Object)

	static OS *singleton;

	// Set once, while the object is constructed, so the thread that creates it counts as the main
	// thread from then on. This runs before `features` and `started` exist, and
	// get_thread_caller_id must not rely on them.
	const uint64_t main_thread_id = get_thread_caller_id();
	std::set<StringName> features;
	// Programs that were started and not waited for.
	std::vector<int32_t> started;

	void collect_ended();

protected:
	static void _bind_methods();

public:
	enum SystemDir : int {
		SYSTEM_DIR_DESKTOP = 0,
		SYSTEM_DIR_DCIM = 1,
		SYSTEM_DIR_DOCUMENTS = 2,
		SYSTEM_DIR_DOWNLOADS = 3,
		SYSTEM_DIR_MOVIES = 4,
		SYSTEM_DIR_MUSIC = 5,
		SYSTEM_DIR_PICTURES = 6,
		SYSTEM_DIR_RINGTONES = 7,
	};

	static OS *get_singleton() { return singleton; }

	String get_name() const;
	bool has_feature(const String &p_tag_name) const { return features.count(p_tag_name) != 0; }
	// Just another feature name, so set_feature("debug", false) changes the answer here too.
	bool is_debug_build() const { return has_feature("debug"); }
	String get_executable_path() const;
	PackedStringArray get_cmdline_args() const;
	bool has_environment(const String &p_variable) const;
	String get_environment(const String &p_variable) const;

	uint64_t get_thread_caller_id() const;
	uint64_t get_main_thread_id() const { return main_thread_id; }

	String get_user_data_dir() const;
	String get_system_dir(SystemDir p_dir, bool p_shared_storage = true) const;
	Error move_to_trash(const String &p_path) const;
	Error shell_open(const String &p_uri);
	int32_t execute(const String &p_path, const PackedStringArray &p_arguments, const Array &p_output = Array(),
			bool p_read_stderr = false, bool p_open_console = false);
	int32_t create_process(const String &p_path, const PackedStringArray &p_arguments, bool p_open_console = false);

	// For tests: to be a phone, a release build, an editor.
	void set_feature(const StringName &p_tag_name, bool p_has);

	OS();
	~OS() override;
};

} // namespace godot

VARIANT_ENUM_CAST(OS::SystemDir);
