#include <godot_cpp/classes/project_settings.hpp>

#include <core/variant_text.hpp>
#include <script/cpp_script.hpp>

#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>
#include <godot_cpp/variant/packed_string_array.hpp>

#include <cstdlib>
#include <filesystem>
#include <mutex>
#include <string>

namespace fs = std::filesystem;

namespace godot {

ProjectSettings *ProjectSettings::singleton = nullptr;

namespace {

const int newest_config_version = 5;

// Never freed, since a thread may still copy files while the process ends.
struct Folders {
	// Guards both paths, since globalize may read them on one thread while setup writes them on
	// another.
	std::mutex mutex;
	std::string project;
	std::string user;
};

Folders &folders() {
	static Folders *made = new Folders;
	return *made;
}

std::string account_data_folder() {
	const char *data = std::getenv("XDG_DATA_HOME");
	// The XDG rules call for an absolute path, so a relative one is passed over and HOME is tried
	// instead.
	if (data && fs::path(data).is_absolute()) {
		return data;
	}
	const char *home = std::getenv("HOME");
	return home ? std::string(home) + "/.local/share" : std::string(".");
}

// A game's name as the name of its folder; never one that leads elsewhere.
fs::path folder_name(const String &p_name, bool p_may_be_path) {
	String name = p_name.replace("\\", "/").strip_edges();
	// With p_may_be_path the last entry merely repeats ":" and slashes survive; without it "A/B:
	// C" becomes "A-B- C". Replacing ".." keeps the name from climbing out of the data folder.
	for (const char *wrong : { ":", "*", "?", "\"", "<", ">", "|", "..", p_may_be_path ? ":" : "/" }) {
		name = name.replace(wrong, "-");
	}
	// relative_path drops a leading slash. Appending an absolute path with /= would throw away the
	// folder in front of it.
	return fs::path(name.utf8().get_data()).relative_path();
}

} // namespace

void ProjectSettings::_bind_methods() {
	ClassDB::bind_method(D_METHOD("has_setting", "name"), &ProjectSettings::has_setting);
	ClassDB::bind_method(D_METHOD("set_setting", "name", "value"), &ProjectSettings::set_setting);
	ClassDB::bind_method(
			D_METHOD("get_setting", "name", "default_value"), &ProjectSettings::get_setting, DEFVAL(Variant()));
	ClassDB::bind_method(D_METHOD("get_global_class_list"), &ProjectSettings::get_global_class_list);
	ClassDB::bind_method(D_METHOD("localize_path", "path"), &ProjectSettings::localize_path);
	ClassDB::bind_method(D_METHOD("globalize_path", "path"), &ProjectSettings::globalize_path);

	ADD_SIGNAL(MethodInfo("settings_changed"));
}

// Writes into settings directly, so no signal is queued. It has to run before load_project, or the
// defaults would overwrite the project's own values.
void ProjectSettings::define_defaults() {
	const std::pair<const char *, Variant> defaults[] = {
		{ "application/config/name", "" },
		{ "application/config/use_custom_user_dir", false },
		{ "application/config/custom_user_dir_name", "" },
		{ "application/run/main_scene", "" },
		{ "application/run/max_fps", 0 },
		{ "audio/buses/default_bus_layout", "res://default_bus_layout.tres" },
		{ "display/window/size/viewport_width", 1152 },
		{ "display/window/size/viewport_height", 648 },
		{ "display/window/size/mode", 0 },
		{ "display/window/size/resizable", true },
		{ "display/window/size/borderless", false },
		{ "display/window/size/always_on_top", false },
		{ "display/window/size/window_width_override", 0 },
		{ "display/window/size/window_height_override", 0 },
		{ "display/window/handheld/orientation", 0 },
		{ "display/window/vsync/vsync_mode", 1 },
		{ "display/window/stretch/mode", "disabled" },
		{ "display/window/stretch/aspect", "keep" },
		{ "display/window/stretch/scale", 1.0 },
		{ "input_devices/pointing/emulate_touch_from_mouse", false },
		{ "input_devices/pointing/emulate_mouse_from_touch", true },
		{ "input_devices/sensors/enable_accelerometer", false },
		{ "input_devices/sensors/enable_gravity", false },
		{ "input_devices/sensors/enable_gyroscope", false },
		{ "input_devices/sensors/enable_magnetometer", false },
		{ "internationalization/locale/translations", PackedStringArray() },
		{ "internationalization/locale/fallback", "en" },
		{ "internationalization/locale/test", "" },
		{ "navigation/2d/default_cell_size", 1.0 },
		{ "navigation/2d/default_edge_connection_margin", 1.0 },
		{ "navigation/2d/default_link_connection_radius", 4.0 },
		{ "navigation/3d/default_cell_size", 0.25 },
		{ "navigation/3d/default_cell_height", 0.25 },
		{ "navigation/3d/default_up", Vector3(0, 1, 0) },
		{ "navigation/3d/default_edge_connection_margin", 0.25 },
		{ "navigation/3d/default_link_connection_radius", 1.0 },
		{ "physics/common/physics_ticks_per_second", 60 },
		{ "physics/common/max_physics_steps_per_frame", 8 },
		{ "physics/common/physics_interpolation", false },
		{ "physics/2d/default_gravity", 980.0 },
		{ "physics/2d/default_gravity_vector", Vector2(0, 1) },
		{ "physics/2d/default_linear_damp", 0.1 },
		{ "physics/2d/default_angular_damp", 1.0 },
		{ "physics/2d/sleep_threshold_linear", 2.0 },
		{ "physics/2d/sleep_threshold_angular", Math::deg_to_rad(8.0) },
		{ "physics/2d/time_before_sleep", 0.5 },
		{ "physics/3d/default_gravity", 9.8 },
		{ "physics/3d/default_gravity_vector", Vector3(0, -1, 0) },
		{ "physics/3d/default_linear_damp", 0.1 },
		{ "physics/3d/default_angular_damp", 0.1 },
		{ "physics/3d/sleep_threshold_linear", 0.1 },
		{ "physics/3d/sleep_threshold_angular", Math::deg_to_rad(8.0) },
		{ "physics/3d/time_before_sleep", 0.5 },
		{ "rendering/environment/defaults/default_clear_color", Color(0.3f, 0.3f, 0.3f) },
	};
	for (const std::pair<const char *, Variant> &setting : defaults) {
		settings[setting.first] = setting.second;
	}
	const std::pair<const char *, int> layers[] = { { "2d_render", 20 }, { "3d_render", 20 }, { "2d_physics", 32 },
		{ "3d_physics", 32 }, { "2d_navigation", 32 }, { "3d_navigation", 32 }, { "avoidance", 32 } };
	for (const std::pair<const char *, int> &kind : layers) {
		// Layers count from 1: "2d_render" gives layer_names/2d_render/layer_1 up to layer_20.
		for (int i = 1; i <= kind.second; i++) {
			settings[vformat("layer_names/%s/layer_%d", kind.first, i)] = "";
		}
	}
}

// Null removes the entry, even one that came from the defaults, and has_setting is false from then
// on. Any name is accepted, so this returns true throughout.
bool ProjectSettings::_set(const StringName &p_name, const Variant &p_value) {
	if (p_value.get_type() == Variant::NIL) {
		settings.erase(p_name);
	} else {
		settings[p_name] = p_value;
	}
	// The first change queues one deferred tell_changed; further ones before it runs find the flag
	// set and queue nothing.
	if (!change_untold) {
		change_untold = true;
		callable_mp(this, &ProjectSettings::tell_changed).call_deferred();
	}
	return true;
}

bool ProjectSettings::_get(const StringName &p_name, Variant &r_value) const {
	const Variant *value = settings.getptr(p_name);
	if (value) {
		r_value = *value;
	}
	return value;
}

void ProjectSettings::_get_property_list(List<PropertyInfo> *p_list) const {
	for (const KeyValue<StringName, Variant> &setting : settings) {
		p_list->push_back(PropertyInfo(setting.value.get_type(), setting.key));
	}
}

// Once, however many settings have changed.
void ProjectSettings::tell_changed() {
	// Cleared before the signal goes out, so that a change made by a listener queues a new one.
	change_untold = false;
	emit_signal("settings_changed");
}

bool ProjectSettings::has_setting(const String &p_name) const {
	return settings.has(p_name);
}

// Goes through set, which reaches _set, so null erases here too and the signal is queued.
void ProjectSettings::set_setting(const String &p_name, const Variant &p_value) {
	set(p_name, p_value);
}

// The default stands in only for a missing name, not for a setting that is empty.
Variant ProjectSettings::get_setting(const String &p_name, const Variant &p_default_value) const {
	const Variant *value = settings.getptr(p_name);
	return value ? *value : p_default_value;
}

TypedArray<Dictionary> ProjectSettings::get_global_class_list() {
	return Scripts::get_global_class_list();
}

String ProjectSettings::localize_path(const String &p_path) const {
	if (p_path.contains("://")) {
		return p_path;
	}
	const String project = globalize("res://");
	const String path = p_path.simplify_path();
	if ((path + "/").begins_with(project)) {
		return "res://" + path.substr(project.length());
	}
	return path;
}

String ProjectSettings::globalize(const String &p_path) {
	const bool in_project = p_path.begins_with("res://");
	if (!in_project && !p_path.begins_with("user://")) {
		return p_path;
	}
	std::string folder;
	{
		Folders &known = folders();
		const std::lock_guard<std::mutex> guard(known.mutex);
		folder = in_project ? known.project : known.user;
	}
	return String::utf8(folder.c_str()) + "/" + p_path.substr(p_path.find("://") + 3);
}

// tag keeps the current section between calls, so window/size/mode under [display] is stored as
// display/window/size/mode. Values read before an error stay in settings.
Error ProjectSettings::load_project(const String &p_file) {
	VariantTextReader reader(FileAccess::get_file_as_string(p_file));
	VariantTextReader::Tag tag;
	while (true) {
		String key;
		Variant value;
		const Error wrong = reader.read_next(tag, key, value, true);
		if (wrong == ERR_FILE_EOF) {
			return OK;
		}
		if (wrong != OK) {
			ERR_PRINT(vformat("Error parsing '%s' at line %d: %s. File might be corrupted.", p_file, reader.get_line(),
					reader.get_error()));
			return wrong;
		}
		// config_version stands before the first section. A number above the newest known stops
		// the loading, a lower one is let through, and it isn't stored as a setting.
		if (tag.name.is_empty() && key == "config_version") {
			ERR_FAIL_COND_V_MSG(int64_t(value) > newest_config_version, ERR_FILE_CANT_OPEN,
					vformat("Can't open project at '%s', its `config_version` (%d) is from a more recent and "
							"incompatible version of the engine. Expected config version: %d.",
							p_file.get_base_dir(), value, newest_config_version));
		} else if (!key.is_empty()) {
			settings[tag.name.is_empty() ? key : tag.name + "/" + key] = value;
		}
	}
}

Error ProjectSettings::setup(const String &p_project_folder) {
	const fs::path folder = fs::absolute(p_project_folder.is_empty() ? "." : p_project_folder.utf8().get_data());
	Folders &known = folders();
	{
		const std::lock_guard<std::mutex> guard(known.mutex);
		known.project = folder.lexically_normal().string();
		// A folder given as "." normalises to a path with a trailing slash, which goes because
		// globalize adds its own. The size check keeps a bare "/" from becoming empty.
		if (known.project.size() > 1 && known.project.back() == '/') {
			known.project.pop_back();
		}
	}
	Error wrong = OK;
	if (FileAccess::file_exists("res://project.godot")) {
		wrong = load_project("res://project.godot");
	}

	// The account's folder for games, then this game's.
	const String name = get_setting("application/config/name");
	fs::path user(account_data_folder());
	if (get_setting("application/config/use_custom_user_dir")) {
		const String custom = get_setting("application/config/custom_user_dir_name");
		user /= folder_name(custom.is_empty() ? name : custom, true);
	} else {
		user /= "godot/app_userdata" / folder_name(name.is_empty() ? String("[unnamed project]") : name, false);
	}
	std::error_code ignored;
	// With an error_code a failure doesn't throw, so setup goes on and records the folder
	// regardless.
	fs::create_directories(user, ignored);
	const std::lock_guard<std::mutex> guard(known.mutex);
	known.user = user.string();
	return wrong;
}

ProjectSettings::ProjectSettings() {
	singleton = this;
	define_defaults();
}

ProjectSettings::~ProjectSettings() {
	singleton = nullptr;
}

} // namespace godot
