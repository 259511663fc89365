#include "game_timer.hpp"

#include "base/name.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

using namespace godot;

void godot::after_game_seconds(const Node *machine, double seconds, const Callable &then) {
	machine->get_tree()->create_timer(seconds, runs_through_pause(machine))->connect(TW_NAME("timeout"), then);
}
