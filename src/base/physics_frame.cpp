#include "physics_frame.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

using namespace godot;

bool godot::is_physics_frame() {
	return Engine::get_singleton()->is_in_physics_frame();
}

// The engine reads these once, as it starts.
static bool runs_apart() {
	const ProjectSettings *settings = ProjectSettings::get_singleton();
	return settings->get_setting("physics/2d/run_on_separate_thread", false).booleanize() ||
			settings->get_setting("physics/3d/run_on_separate_thread", false).booleanize();
}

bool godot::can_ask_physics() {
	static const bool waits_for_frames = runs_apart();
	return !waits_for_frames || is_physics_frame();
}

// That comes first in a physics frame, before the tree has counted it.
bool godot::is_physics_telling() {
	const Engine *engine = Engine::get_singleton();
	const SceneTree *tree = Object::cast_to<SceneTree>(engine->get_main_loop());
	return engine->is_in_physics_frame() && tree && uint64_t(tree->get_frame()) != engine->get_physics_frames();
}
