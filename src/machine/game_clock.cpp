#include "game_clock.hpp"

#include "base/name.hpp"
#include "debugger.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;
using namespace godot::running;

namespace {

struct Seconds {
	double always = 0.0;
	double while_not_paused = 0.0;
};

Seconds process_time;
Seconds physics_time;
uint64_t tree_id = 0;

} // namespace

void GameClock::follow(SceneTree *p_tree) {
	if (!p_tree || p_tree->get_instance_id() == tree_id || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	tree_id = p_tree->get_instance_id();
	p_tree->connect(TW_NAME("process_frame"), callable_mp_static(&GameClock::advance).bind(false));
	p_tree->connect(TW_NAME("physics_frame"), callable_mp_static(&GameClock::advance).bind(true));
}

void GameClock::advance(bool p_physics) {
	frames++;
	const SceneTree *tree = Object::cast_to<SceneTree>(ObjectDB::get_instance(tree_id));
	if (!tree) {
		return;
	}
	const Window *root = tree->get_root();
	const double delta = p_physics ? root->get_physics_process_delta_time() : root->get_process_delta_time();
	Seconds &time = p_physics ? physics_time : process_time;
	time.always += delta;
	if (!tree->is_paused()) {
		time.while_not_paused += delta;
	}
	if (!p_physics) {
		DebuggerLink::refresh();
	}
}

const double *GameClock::for_node(const Node *p_node, bool p_physics) {
	const Node *decides = p_node;
	while (decides && decides->get_process_mode() == Node::PROCESS_MODE_INHERIT) {
		decides = decides->get_parent();
	}
	const Node::ProcessMode mode = decides ? decides->get_process_mode() : Node::PROCESS_MODE_PAUSABLE;
	if (mode == Node::PROCESS_MODE_DISABLED) {
		return nullptr;
	}
	const Seconds &time = p_physics ? physics_time : process_time;
	return mode == Node::PROCESS_MODE_PAUSABLE ? &time.while_not_paused : &time.always;
}

void GameClock::release() {
	tree_id = 0;
}
