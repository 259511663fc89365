#include "game_timer.hpp"

#include "base/name.hpp"
#include "machine/machine.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/tween.hpp>

using namespace godot;

void godot::after_game_seconds(const Node *machine, double seconds, const Callable &then) {
	machine->get_tree()->create_timer(seconds, runs_through_pause(machine))->connect(TW_NAME("timeout"), then);
}

void godot::after_seconds_of(Node *node, TWMachineBase *machine, double seconds, const Callable &then) {
	SceneTree *tree = machine->get_tree();
	const Ref<Tween> time = tree->create_tween();
	time->bind_node(node);
	time->tween_interval(machine->time_left_of(seconds));
	time->connect(TW_NAME("finished"), then);
	const TWMachine *own = machine->as_machine_node();
	if (own && own->get_physics_tick()) {
		time->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
	}
	if (tree->is_paused() && runs_through_pause(machine)) {
		// It was meant for the pause.
		time->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	}
}
