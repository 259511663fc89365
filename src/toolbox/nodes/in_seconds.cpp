#include "in_seconds.hpp"

#include "claims.hpp"
#include "switched_off.hpp"

#include "base/lasting.hpp"
#include "base/late_call.hpp"
#include "base/nodes.hpp"
#include "base/physics_frame.hpp"
#include "machine/game_clock.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

#include <algorithm>

using namespace godot;

namespace {

struct Countdown {
	const InSeconds *kind;
	HeldNode node;
	Ref<SceneTreeTimer> timer;
	bool in_physics;
	bool through_pause;
	Variant what;
	Claim claim;
};

Lasting<std::vector<Countdown>> countdowns;

template <typename F>
std::vector<Countdown> take_out(F is_over) {
	std::vector<Countdown> &all = countdowns.get();
	const auto first = std::stable_partition(all.begin(), all.end(), [&](Countdown &one) { return !is_over(one); });
	std::vector<Countdown> over(first, all.end());
	all.erase(first, all.end());
	for (Countdown &one : over) {
		one.claim.end();
	}
	return over;
}

// What lasts for a while does so in its node's own time.
const EachFrame hold_back(
		[] {
			const SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
			const bool is_paused = tree && tree->is_paused();
			for (const Countdown &one : countdowns.get()) {
				const Node *own = one.node.get();
				const bool stands_still = !one.kind->happen &&
						(is_put_aside(own) || (is_paused && !one.through_pause && !runs_through_pause(own)));
				if (stands_still && one.in_physics == is_physics_frame()) {
					one.timer->set_time_left(one.timer->get_time_left() + frame_seconds());
				}
			}
		},
		true);

const InSeconds for_a_while("for a while", nullptr);

} // namespace

InSeconds::InSeconds(const char *p_name, Happen p_happen) :
		SavedNote(
				p_name,
				[this](Node *node) {
					Array all;
					for (const Countdown &one : countdowns.get()) {
						if (one.kind == this && one.node.get() == node) {
							all.push_back(Array::make(one.what, one.claim.value(), one.timer->get_time_left()));
						}
					}
					return all.is_empty() ? Variant() : Variant(all);
				},
				[this](Node *node, const Variant &saved) {
					take_out([&](const Countdown &one) { return one.kind == this && one.node.get() == node; });
					for (const Variant &entry : Array(saved)) {
						const Array one = entry;
						if (one.size() == 3) {
							begin(node, one[2], false, one[0], one[1]);
						}
					}
				}),
		happen(p_happen) {}

void InSeconds::begin(
		Node *p_node, double p_seconds, bool p_through_pause, const Variant &p_what, const Variant &p_value) const {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	const bool in_physics = !happen && is_physics_frame();
	const Ref<SceneTreeTimer> timer = tree->create_timer(p_seconds, p_through_pause || !happen, in_physics);
	const uint64_t id = timer->get_instance_id();
	timer->connect(TW_NAME("timeout"), late_call(tree, "In some seconds", [=](SceneTree *, const LateArguments &) {
		for (const Countdown &one :
				take_out([=](const Countdown &one) { return one.timer->get_instance_id() == id; })) {
			if (happen && one.node.get()) {
				happen(one.node.get(), one.what);
			}
		}
	}));
	countdowns.get().push_back({ this, HeldNode(p_node), timer, in_physics, p_through_pause, p_what,
			happen ? Claim() : Claim(p_node, p_what, p_value) });
}

void godot::change_for(double p_seconds, TWMachineBase *p_machine, Node *p_node, const StringName &p_property,
		const Variant &p_value) {
	if (!(p_seconds > 0) || !p_machine->is_inside_tree()) {
		return change_for_good(p_node, p_property, p_value);
	}
	const bool is_for_pause = p_machine->get_tree()->is_paused() && runs_through_pause(p_machine);
	const double told = running::GameClock::told_at_once(is_physics_frame());
	for_a_while.begin(
			p_node, p_seconds + told - p_machine->late_by() - rounding_of_time, is_for_pause, p_property, p_value);
}
