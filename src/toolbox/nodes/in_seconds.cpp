/*
 * Counts down seconds for a node with timers of the scene tree, and then either calls a function
 * or lets go of a value that was claimed meanwhile. begin() starts the timer and files a Countdown
 * under its id; the timeout takes that out again. The timers of waits without a function run on in
 * a pause, and hold_back gives them back the time in which their node stands still. Saving writes
 * down what is left, and loading begins anew with that.
 */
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
#include <map>
#include <vector>

using namespace godot;

namespace {

// `what` is handed to the function, or names the property that `claim` holds when the kind has
// none.
struct Countdown {
	const InSeconds *kind = nullptr;
	HeldNode node;
	Ref<SceneTreeTimer> timer;
	bool in_physics = false;
	bool through_pause = false;
	Variant what;
	Claim claim;
};

// By their timers' ids, so in the order in which they began.
Lasting<std::map<uint64_t, Countdown>> countdowns;

// Nobody's, if it has been taken out before.
Countdown take_out(uint64_t p_timer) {
	std::map<uint64_t, Countdown> &all = countdowns.get();
	const auto found = all.find(p_timer);
	if (found == all.end()) {
		return Countdown();
	}
	Countdown over = std::move(found->second);
	all.erase(found);
	over.claim.end();
	return over;
}

// What lasts for a while does so in its node's own time.
const EachFrame hold_back(
		[] {
			const SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
			const bool is_paused = tree && tree->is_paused();
			for (const auto &[timer, one] : countdowns.get()) {
				// A timer is held only in the sort of frame that it counts in, else it would gain
				// time.
				if (one.kind->happen || one.in_physics != is_physics_frame()) {
					continue;
				}
				const Node *own = one.node.get();
				if (is_put_aside(own) || (is_paused && !one.through_pause && !runs_through_pause(own))) {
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
					for (const auto &[timer, one] : countdowns.get()) {
						if (one.kind == this && one.node.get() == node) {
							all.push_back(Array::make(one.what, one.claim.value(), one.timer->get_time_left()));
						}
					}
					return all.is_empty() ? Variant() : Variant(all);
				},
				[this](Node *node, const Variant &saved) {
					// take_out() erases from the map, so the ids are gathered first. The timers
					// replaced here still run out, but then find no entry and do nothing.
					std::vector<uint64_t> its_own;
					for (const auto &[timer, one] : countdowns.get()) {
						if (one.kind == this && one.node.get() == node) {
							its_own.push_back(timer);
						}
					}
					std::for_each(its_own.begin(), its_own.end(), take_out);
					for (const Variant &entry : Array(saved)) {
						const Array one = entry;
						if (one.size() == 3) {
							// Whether it runs through a pause isn't among the three, so it comes
							// back without that.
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
		const Countdown over = take_out(id);
		if (happen && over.node.get()) {
			happen(over.node.get(), over.what);
		}
	}));
	countdowns.get()[id] = { this, HeldNode(p_node), timer, in_physics, p_through_pause, p_what,
		happen ? Claim() : Claim(p_node, p_what, p_value) };
}

void godot::change_for(double p_seconds, TWMachineBase *p_machine, Node *p_node, const StringName &p_property,
		const Variant &p_value) {
	// Also true for a negative number, and for one that is no number.
	if (!(p_seconds > 0) || !p_machine->is_inside_tree()) {
		return change_for_good(p_node, p_property, p_value);
	}
	const bool is_for_pause = p_machine->get_tree()->is_paused() && runs_through_pause(p_machine);
	// A machine that is 0.01 seconds late gets a wait 0.01 seconds shorter, so the change ends on
	// time.
	const double told = running::GameClock::told_at_once(is_physics_frame());
	for_a_while.begin(
			p_node, p_seconds + told - p_machine->late_by() - rounding_of_time, is_for_pause, p_property, p_value);
}
