// Plays a game without a window:
//   player [--path FOLDER] [res://scene.tscn] [--fixed-fps N] [--quit-after N] [--extension LIBRARY]
//          [--press ACTION:FRAME-FRAME]... [-- ...]

#include <main/session.hpp>

#include <godot_cpp/classes/dir_access.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/file_access.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_action.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/script.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>
#include <thread>
#include <vector>

using namespace godot;

namespace {

// There is no window to press anything in, so an action of the input map is held down from one frame up to another.
struct Press {
	// With ui_accept:20-30 the action goes down in frame 20 and up in frame 30, so it is held for
	// the ten frames 20 to 29.
	std::string action;
	long from = 0;
	long to = 0;
};

// What the command line asks for. An empty scene means the project's main scene, an empty
// extension means the project's own extensions.
struct Arguments {
	Session::Options options;
	std::string scene;
	std::string extension;
	// Frames; 0 for none given.
	int64_t fixed_fps = 0;
	int64_t quit_after = 0;
	std::vector<Press> presses;
};

// Returns false in any case, so that a reader can report and fail in one expression.
bool refuse(const std::string &p_why) {
	fprintf(stderr, "ERROR: %s\n", p_why.c_str());
	return false;
}

// strtoll leaves end at the first character that it could not read. So 60 passes, while 60fps, an
// empty text, 0 and -5 are refused. r_number is written even then and counts only if true comes
// back.
bool read_number(const std::string &p_option, const std::string &p_text, int64_t &r_number) {
	char *end = nullptr;
	r_number = std::strtoll(p_text.c_str(), &end, 10);
	return (!p_text.empty() && *end == 0 && r_number > 0) ||
			refuse("Option " + p_option + " wants a whole number above 0, not '" + p_text + "'.");
}

bool read_press(const std::string &p_text, std::vector<Press> &r_presses) {
	// The last colon divides the two parts, so the name of the action may hold colons itself.
	const size_t colon = p_text.rfind(':');
	Press press;
	press.action = p_text.substr(0, colon);
	// The missing colon is tested first, since without one there is no place in the text for
	// sscanf to start from.
	if (colon == std::string::npos || sscanf(p_text.c_str() + colon, ":%ld-%ld", &press.from, &press.to) != 2) {
		return refuse("Option --press wants an action and two frames, as in ui_accept:20-30, not '" + p_text + "'.");
	}
	r_presses.push_back(press);
	return true;
}

// Takes one option together with its value. A false has already been reported, so the caller only
// needs to stop.
bool read_option(const std::string &p_option, const std::string &p_value, Arguments &r_arguments) {
	if (p_option == "--path") {
		r_arguments.options.project = p_value;
	} else if (p_option == "--extension") {
		r_arguments.extension = p_value;
	} else if (p_option == "--press") {
		return read_press(p_value, r_arguments.presses);
	} else if (p_option == "--fixed-fps") {
		return read_number(p_option, p_value, r_arguments.fixed_fps);
	} else if (p_option == "--quit-after") {
		return read_number(p_option, p_value, r_arguments.quit_after);
	} else {
		return refuse("Option " + p_option +
				" is unknown. There are --path, --extension, --press, --fixed-fps and --quit-after.");
	}
	return true;
}

bool read_arguments(const std::vector<std::string> &p_given, Arguments &r_arguments) {
	r_arguments.options.project = ".";
	// The game gets the whole list, the player's own options included.
	r_arguments.options.arguments = p_given;
	for (size_t i = 0; i < p_given.size(); i++) {
		if (p_given[i] == "--" || p_given[i] == "++") {
			// The rest is the game's own affair.
			return true;
		}
		// What does not start with two dashes is the scene; if there are several, the last one
		// counts.
		if (p_given[i].compare(0, 2, "--") != 0) {
			// An option at the very end gets an empty value, which the readers of numbers and
			// presses refuse.
			r_arguments.scene = p_given[i];
		} else if (!read_option(p_given[i], i + 1 < p_given.size() ? p_given[i + 1] : "", r_arguments)) {
			return false;
		} else {
			// The value has been used up with its option and must not be taken for a scene.
			i++;
		}
	}
	return true;
}

// Goes down the folders depth first: the files of a folder are added before those of the folders
// in it.
void find_extensions(const String &p_folder, std::vector<String> &r_found) {
	for (const String &name : DirAccess::get_files_at(p_folder)) {
		if (name.get_extension() == "gdextension") {
			r_found.push_back(p_folder.path_join(name));
		}
	}
	for (const String &name : DirAccess::get_directories_at(p_folder)) {
		find_extensions(p_folder.path_join(name), r_found);
	}
}

// The editor leaves a list. A project that it has never opened has none yet.
std::vector<String> find_extensions() {
	std::vector<String> found;
	const String list = "res://.godot/extension_list.cfg";
	if (!FileAccess::file_exists(list)) {
		find_extensions("res://", found);
		return found;
	}
	// Empty lines are dropped by the split, and the strip takes off what may surround a path, such
	// as a carriage return.
	for (const String &line : FileAccess::get_file_as_string(list).split("\n", false)) {
		found.push_back(line.strip_edges());
	}
	return found;
}

bool load_extensions(Session &r_session, const std::string &p_instead) {
	// A library from the command line takes the place of the project's extensions and is not added
	// to them.
	if (!p_instead.empty()) {
		return r_session.load_extension(p_instead);
	}
	for (const String &file : find_extensions()) {
		// The first extension that fails ends the loading, and with it the start of the game.
		if (!r_session.load_extension(file.utf8().get_data())) {
			return false;
		}
	}
	return true;
}

// Makes the node for one autoload from a scene or a script. On failure it reports an error and
// returns null, which make_autoloads passes over.
Node *make_autoload(const String &p_path) {
	const Ref<Resource> resource = ResourceLoader::get_singleton()->load(p_path);
	ERR_FAIL_COND_V_MSG(resource.is_null(), nullptr,
			vformat("Failed to instantiate an autoload, can't load from path: %s.", p_path));
	if (const PackedScene *scene = Object::cast_to<PackedScene>(resource.ptr())) {
		return scene->instantiate();
	}
	const Script *script = Object::cast_to<Script>(resource.ptr());
	ERR_FAIL_NULL_V_MSG(script, nullptr,
			vformat("Failed to instantiate an autoload, path is not pointing to a scene or a script: %s.", p_path));
	// A script is no node by itself. One of the built-in class that it extends is created and the
	// script is attached to it.
	const StringName base = script->get_instance_base_type();
	ERR_FAIL_COND_V_MSG(!ClassDB::is_parent_class(base, "Node"), nullptr,
			vformat("Failed to instantiate an autoload, script '%s' does not inherit from 'Node'.", p_path));
	Node *node = Object::cast_to<Node>(ClassDB::instantiate(base));
	if (node) {
		node->set_script(resource);
	}
	return node;
}

std::vector<Node *> make_autoloads() {
	List<PropertyInfo> settings;
	ProjectSettings::get_singleton()->get_property_list(&settings);
	std::vector<Node *> autoloads;
	for (const PropertyInfo &setting : settings) {
		const String name = setting.name;
		if (!name.begins_with("autoload/")) {
			continue;
		}
		// A star says that scripts may call it by its name.
		const String path = ProjectSettings::get_singleton()->get_setting(name);
		if (Node *node = make_autoload(path.trim_prefix("*"))) {
			node->set_name(name.get_slice("/", 1));
			autoloads.push_back(node);
		}
	}
	return autoloads;
}

bool start_game(SceneTree *p_tree, const std::string &p_scene) {
	String path = String::utf8(p_scene.c_str());
	// A scene from the command line goes before the main scene of the project.
	if (path.is_empty()) {
		path = ProjectSettings::get_singleton()->get_setting("application/run/main_scene");
	}
	if (path.is_empty()) {
		return refuse("Can't run project: no main scene defined in the project.");
	}
	const Ref<PackedScene> scene = ResourceLoader::get_singleton()->load(path, "PackedScene");
	Node *root = scene.is_valid() ? scene->instantiate() : nullptr;
	if (!root) {
		return refuse(std::string("Failed loading scene: ") + path.utf8().get_data() + ".");
	}
	// The autoloads are made only once the scene has been instantiated, so a scene that fails to
	// load leaves none of them behind.
	p_tree->start_game(make_autoloads(), root);
	return true;
}

void press_and_let_go(const std::vector<Press> &p_presses, int64_t p_frame) {
	for (const Press &press : p_presses) {
		// Only the two ends send an event. In the frames between, the action stays down because
		// nothing has released it.
		if (p_frame == press.from || p_frame == press.to) {
			Ref<InputEventAction> event;
			event.instantiate();
			event->set_action(String::utf8(press.action.c_str()));
			event->set_pressed(p_frame == press.from);
			Input::get_singleton()->parse_input_event(event);
		}
	}
}

void run_game(Session &r_session, const Arguments &p_arguments) {
	using Clock = std::chrono::steady_clock;
	using Seconds = std::chrono::duration<double>;
	// A frame without a limit: the engine rests this long when there is nothing to draw.
	const Seconds unlimited(0.0069);

	Clock::time_point last = Clock::now();
	// Without quit_after the loop runs until the session's step returns false.
	for (int64_t frame = 0; p_arguments.quit_after == 0 || frame < p_arguments.quit_after; frame++) {
		double delta = 0.0;
		if (p_arguments.fixed_fps > 0) {
			// Fixed frames do not sleep and do not look at the clock: 60 gives a delta of 1/60
			// second however long the frame really took.
			delta = 1.0 / double(p_arguments.fixed_fps);
		} else {
			const int max_fps = Engine::get_singleton()->get_max_fps();
			const Seconds length = max_fps > 0 ? Seconds(1.0 / max_fps) : unlimited;
			// The time is counted from the last waking, so the work of a frame is part of its
			// length. With a limit of 50 and 5 ms of work it sleeps about 15 ms; a frame that took
			// over 20 ms does not sleep, and its delta is as long as it was.
			std::this_thread::sleep_until(last + std::chrono::duration_cast<Clock::duration>(length));
			const Clock::time_point now = Clock::now();
			delta = Seconds(now - last).count();
			last = now;
		}
		// The presses come before the step, so that the frame they are meant for sees them.
		press_and_let_go(p_arguments.presses, frame);
		if (!r_session.step(delta)) {
			return;
		}
	}
}

} // namespace

int main(int p_count, char **p_values) {
	Arguments arguments;
	if (!read_arguments({ p_values + 1, p_values + p_count }, arguments)) {
		return EXIT_FAILURE;
	}
	std::error_code ignored;
	// On Linux this link leads to the running program. With an error code given, a failure yields
	// an empty path instead of an exception.
	arguments.options.executable = std::filesystem::canonical("/proc/self/exe", ignored).string();
	if (!std::filesystem::exists(arguments.options.project + "/project.godot", ignored)) {
		refuse("Couldn't load project data at path \"" + arguments.options.project + "\": there is no project.godot.");
		return EXIT_FAILURE;
	}
	Session session;
	if (!session.start(arguments.options)) {
		return EXIT_FAILURE;
	}
	if (arguments.fixed_fps == 0) {
		// With fixed frames the same game plays the same each time.
		UtilityFunctions::randomize();
	}
	// Stays a failure unless extensions and scene were loaded and the game has run.
	int status = EXIT_FAILURE;
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	if (load_extensions(session, arguments.extension) && start_game(tree, arguments.scene)) {
		run_game(session, arguments);
		status = tree->get_exit_code();
	}
	// Reached after a failed load as well, since the session has been started by then. The exit
	// code is read before this.
	session.end();
	return status;
}
