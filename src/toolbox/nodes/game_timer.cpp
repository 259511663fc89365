#include "game_timer.hpp"

#include "switched_off.hpp"

#include "base/beside.hpp"
#include "base/name.hpp"
#include "machine/machine.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <algorithm>

using namespace godot;

void godot::after_game_seconds(const Node *machine, double seconds, const Callable &then) {
	machine->get_tree()->create_timer(seconds, runs_through_pause(machine))->connect(TW_NAME("timeout"), then);
}

// By the node that they count for, the ids of tweens.
static Beside<std::vector<uint64_t>> times;

void godot::stop_time_of(const Node *node, bool stops) {
	if (const std::vector<uint64_t> *own = times.find(node)) {
		for (const uint64_t id : *own) {
			if (Tween *time = Object::cast_to<Tween>(ObjectDB::get_instance(id)); time && time->is_valid()) {
				stops ? time->pause() : time->play();
			}
		}
	}
}

void godot::after_seconds_of(Node *node, TWMachineBase *machine, double seconds, const Callable &then) {
	SceneTree *tree = machine->get_tree();
	const Ref<Tween> time = tree->create_tween();
	time->tween_interval(machine->time_left_of(seconds));
	time->connect(TW_NAME("finished"), then);
	const TWMachine *own = machine->as_machine_node();
	if (own && own->get_physics_tick()) {
		time->set_process_mode(Tween::TWEEN_PROCESS_PHYSICS);
	}
	// What begins in a pause is meant for it.
	if (runs_through_pause(node) || (tree->is_paused() && runs_through_pause(machine))) {
		time->set_pause_mode(Tween::TWEEN_PAUSE_PROCESS);
	}
	std::vector<uint64_t> &all = times.of(node);
	all.erase(
			std::remove_if(all.begin(), all.end(), [](uint64_t id) { return !ObjectDB::get_instance(id); }), all.end());
	all.push_back(time->get_instance_id());
	stop_time_of(node, is_put_aside(node));
}
