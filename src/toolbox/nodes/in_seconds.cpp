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
	uint64_t node;
	double left;
	bool through_pause;
	// It counts the frames in which it began, as a Wait does.
	bool in_physics;
	Variant what;
	Claim claim;
	// Of what happens: it does so when the engine's own timers end.
	Ref<SceneTreeTimer> timer;

	double rest() const { return timer.is_valid() ? timer->get_time_left() : left; }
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

const EachFrame count_down(
		[] {
			const SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
			const bool is_paused = tree && tree->is_paused();
			const auto count = [&](Countdown &one) {
				const Node *own = as_node(ObjectDB::get_instance(one.node));
				if (one.timer.is_valid()) {
					// A timer tells nobody whose node has gone.
					return !own;
				}
				const bool stands_still =
						is_put_aside(own) || (is_paused && !one.through_pause && !runs_through_pause(own));
				if (one.in_physics == is_physics_frame() && !stands_still) {
					one.left -= frame_seconds();
				}
				return is_time_over(0, one.left);
			};
			take_out(count);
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
						if (one.kind == this && one.node == node->get_instance_id()) {
							all.push_back(Array::make(one.what, one.claim.value(), one.rest()));
						}
					}
					return all.is_empty() ? Variant() : Variant(all);
				},
				[this](Node *node, const Variant &saved) {
					take_out([&](const Countdown &one) {
						return one.kind == this && one.node == node->get_instance_id();
					});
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
	const uint64_t id = p_node->get_instance_id();
	const Claim claim = happen ? Claim() : Claim(p_node, p_what, p_value);
	Ref<SceneTreeTimer> timer;
	if (happen) {
		timer = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())
						->create_timer(p_seconds, p_through_pause);
		timer->connect(TW_NAME("timeout"), late_call(p_node, "In some seconds", [=](Node *due, const LateArguments &) {
			const auto is_due = [=](const Countdown &one) {
				return one.kind == this && one.node == id && one.rest() <= 0;
			};
			for (const Countdown &one : take_out(is_due)) {
				happen(due, one.what);
			}
		}));
	}
	countdowns.get().push_back({ this, id, p_seconds, p_through_pause, is_physics_frame(), p_what, claim, timer });
}

void godot::change_for(double p_seconds, TWMachineBase *p_machine, Node *p_node, const StringName &p_property,
		const Variant &p_value) {
	if (!(p_seconds > 0) || !p_machine->is_inside_tree()) {
		return change_for_good(p_node, p_property, p_value);
	}
	const bool is_for_pause = p_machine->get_tree()->is_paused() && runs_through_pause(p_machine);
	for_a_while.begin(p_node, p_seconds - p_machine->late_by(), is_for_pause, p_property, p_value);
}
