/*
 * Answers whether code runs inside a physics frame, and puts calls off until one. The answers come
 * from the engine's counters and the scene tree; only that of physics_runs_apart is kept.
 * in_physics_frame uses them to choose between calling now and waiting for the tree's signal, and
 * after_physics_frame goes through it with a call that defers once more.
 */
#include "physics_frame.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/project_settings.hpp>

using namespace godot;

bool godot::is_physics_frame() {
	return Engine::get_singleton()->is_in_physics_frame();
}

int64_t godot::physics_frame() {
	return int64_t(Engine::get_singleton()->get_physics_frames());
}

// The engine reads these once, as it starts.
bool godot::physics_runs_apart() {
	const auto is_set = [](const char *name) {
		return ProjectSettings::get_singleton()->get_setting(name, false).booleanize();
	};
	static const bool apart =
			is_set("physics/2d/run_on_separate_thread") || is_set("physics/3d/run_on_separate_thread");
	return apart;
}

bool godot::can_ask_physics() {
	return !physics_runs_apart() || is_physics_frame();
}

// That comes first in a physics frame, before the tree has counted it.
bool godot::is_physics_telling() {
	const Engine *engine = Engine::get_singleton();
	const SceneTree *tree = Object::cast_to<SceneTree>(engine->get_main_loop());
	return engine->is_in_physics_frame() && tree && uint64_t(tree->get_frame()) != engine->get_physics_frames();
}

void godot::in_physics_frame(const Node *node, const Callable &then) {
	// While the physics is telling, the tree's signal for this same frame is still to come, so
	// waiting for it loses no frame.
	if (!node->is_inside_tree() || (is_physics_frame() && !is_physics_telling())) {
		then.call();
	} else {
		node->get_tree()->connect(TW_NAME("physics_frame"), then, Object::CONNECT_ONE_SHOT);
	}
}

void godot::after_physics_frame(const Node *node, const Callable &then) {
	in_physics_frame(node, late_call(node, "After a physics frame", [then](const Node *, const LateArguments &) {
		then.call_deferred();
	}));
}
