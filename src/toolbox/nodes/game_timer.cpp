#include "game_timer.hpp"

#include "switched_off.hpp"

#include "base/name.hpp"
#include "base/nodes.hpp"
#include "machine/machine.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>
#include <godot_cpp/classes/tween.hpp>

#include <algorithm>

using namespace godot;

void godot::after_game_seconds(const Node *machine, double seconds, const Callable &then) {
	machine->get_tree()->create_timer(seconds, runs_through_pause(machine))->connect(TW_NAME("timeout"), then);
}

namespace {

// The time of something that was done to a node.
struct OwnTime {
	HeldNode node;
	uint64_t tween;
	// It began in a pause, and so is meant for it.
	bool is_for_pause;

	// As the tween was told, which is slow for a crowd.
	bool minds_no_pause = false;
	bool stands_still = false;

	// False once it is over. What was done may outlast the node.
	bool goes_on() {
		Tween *time = Object::cast_to<Tween>(ObjectDB::get_instance(tween));
		if (!time || !time->is_valid()) {
			return false;
		}
		const Node *own = node.get();
		const bool is_free = is_for_pause || runs_through_pause(own);
		if (std::exchange(minds_no_pause, is_free) != is_free) {
			time->set_pause_mode(is_free ? Tween::TWEEN_PAUSE_PROCESS : Tween::TWEEN_PAUSE_STOP);
		}
		const bool is_off = is_put_aside(own);
		if (std::exchange(stands_still, is_off) != is_off) {
			time->set_speed_scale(is_off ? 0 : 1);
		}
		return true;
	}
};

std::vector<OwnTime> times;

// Nobody tells that a node is switched off, or kept running in a pause.
const EachFrame follow_nodes([] {
	const auto is_over = [](OwnTime &one) { return !one.goes_on(); };
	times.erase(std::remove_if(times.begin(), times.end(), is_over), times.end());
});

} // namespace

uint64_t godot::after_seconds_of(Node *node, TWMachineBase *machine, double seconds, const Callable &then) {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	const Ref<Tween> time = tree->create_tween();
	if (machine) {
		machine->add_wait(time, seconds);
	} else {
		time->tween_interval(seconds);
	}
	time->connect(TW_NAME("finished"), then);
	const bool is_for_pause = machine && tree->is_paused() && runs_through_pause(machine);
	times.push_back({ HeldNode(node), time->get_instance_id(), is_for_pause });
	times.back().goes_on();
	return time->get_instance_id();
}
