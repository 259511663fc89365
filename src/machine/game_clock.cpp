#include "game_clock.hpp"

#include "base/cache.hpp"
#include "base/name.hpp"
#include "debugger.hpp"
#include "machine_base.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;
using namespace godot::running;

Node *godot::decides_for(Node *node) {
	while (node && node->get_process_mode() == Node::PROCESS_MODE_INHERIT) {
		node = node->get_parent();
	}
	return node;
}

static Node::ProcessMode mode_in_force(const Node *node) {
	const Node *decides = decides_for(const_cast<Node *>(node));
	return decides ? decides->get_process_mode() : Node::PROCESS_MODE_PAUSABLE;
}

bool godot::runs_through_pause(const Node *node) {
	const Node::ProcessMode mode = mode_in_force(node);
	return mode == Node::PROCESS_MODE_ALWAYS || mode == Node::PROCESS_MODE_WHEN_PAUSED;
}

bool godot::goes_on(const TWMachineBase *machine) {
	return !machine->is_paused() && (!machine->is_inside_tree() || machine->can_process());
}

namespace {

struct Seconds {
	double always = 0.0;
	double while_not_paused = 0.0;
	double while_paused = 0.0;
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
	for (const bool physics : { false, true }) {
		p_tree->connect(physics ? TW_NAME("physics_frame") : TW_NAME("process_frame"),
				callable_mp_static(&GameClock::advance).bind(physics));
		// The frame in which the first machine comes has begun.
		read_delta(p_tree, physics);
	}
}

void GameClock::read_delta(const SceneTree *p_tree, bool p_physics) {
	const Window *root = p_tree->get_root();
	deltas[p_physics] = p_physics ? root->get_physics_process_delta_time() : root->get_process_delta_time();
}

void GameClock::advance(bool p_physics) {
	frames++;
	const SceneTree *tree = Object::cast_to<SceneTree>(ObjectDB::get_instance(tree_id));
	if (!tree) {
		return;
	}
	read_delta(tree, p_physics);
	Seconds &time = p_physics ? physics_time : process_time;
	time.always += delta(p_physics);
	(tree->is_paused() ? time.while_paused : time.while_not_paused) += delta(p_physics);
	if (!p_physics) {
		DebuggerLink::refresh();
	}
}

const double *GameClock::for_node(const Node *p_node, bool p_physics) {
	const Seconds &time = p_physics ? physics_time : process_time;
	switch (mode_in_force(p_node)) {
		case Node::PROCESS_MODE_DISABLED:
			return nullptr;
		case Node::PROCESS_MODE_ALWAYS:
			return &time.always;
		case Node::PROCESS_MODE_WHEN_PAUSED:
			return &time.while_paused;
		default:
			return &time.while_not_paused;
	}
}

static const AtTheEnd forget_tree([] { tree_id = 0; });
