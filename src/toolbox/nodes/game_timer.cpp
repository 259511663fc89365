#include "game_timer.hpp"

#include "base/name.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

using namespace godot;

bool godot::runs_through_pause(const Node *node) {
	for (; node; node = node->get_parent()) {
		const Node::ProcessMode mode = node->get_process_mode();
		if (mode != Node::PROCESS_MODE_INHERIT) {
			return mode == Node::PROCESS_MODE_ALWAYS || mode == Node::PROCESS_MODE_WHEN_PAUSED;
		}
	}
	return false;
}

void godot::after_game_seconds(const Node *machine, double seconds, const Callable &then) {
	machine->get_tree()->create_timer(seconds, runs_through_pause(machine))->connect(TW_NAME("timeout"), then);
}
