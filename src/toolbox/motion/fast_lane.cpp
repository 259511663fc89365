/*
 * Runs distance checks, chases and wanders for many bodies from one node, in a loop for game
 * frames and another for physics frames. add() puts a job into a numbered place, pass() visits
 * those of its own kind of frame, work() finds the machine and body again, and go_on() does the
 * task's share. Jobs hold nodes by id and look them up each time, since either may be freed in
 * between. Whatever calls out can add or remove jobs, so no reference into the list may be used
 * after it.
 */
#include "fast_lane.hpp"

#include "navigation_map.hpp"
#include "placing.hpp"
#include "steering.hpp"
#include "walking.hpp"

#include "base/addon_scripts.hpp"
#include "base/dice.hpp"
#include "base/node_paths.hpp"
#include "base/values.hpp"
#include "machine/game_clock.hpp"
#include "machine/machine.hpp"
#include "machine/prefetch.hpp"
#include "toolbox/nodes/groups.hpp"

#include <godot_cpp/core/math.hpp>

#include <utility>

using namespace godot;

// The machine, the body, and what the machine's own frames read, as they count it.
static running::Prefetch<1, 1, 5, 2> upcoming;

TWFastLane *TWFastLane::of(TWMachineBase *p_machine) {
	return Object::cast_to<TWFastLane>(object_in(addon::fast.call(TW_NAME("lane_for"), p_machine)));
}

// Jobs and their numbers.

// Scripts name events in place of something to call. Who was reached goes with it.
static Callable told_by_event(
		Object *p_machine, const StringName &p_event, const StringName &p_otherwise = StringName()) {
	// A distance check sends true or false here, which picks one of the two events. A chase sends
	// the node it reached, which counts as true and goes along as the event's argument. An empty
	// event name sends nothing.
	const auto send = [=](Object *machine, const LateArguments &news) {
		const Variant what = news[0];
		const StringName &event = what.booleanize() ? p_event : p_otherwise;
		if (!is_empty(event)) {
			what.get_type() == Variant::BOOL ? machine->call(TW_NAME("send_event"), event)
											 : machine->call(TW_NAME("send_event"), event, what);
		}
	};
	return p_machine ? late_call(p_machine, "Fast lane: event", send) : Callable();
}

int32_t TWFastLane::add_distance_check(bool p_physics, Object *p_machine, Node *p_body, const StringName &p_group,
		Node *p_to_node, double p_distance, bool p_ignore_height, const StringName &p_true_event,
		const StringName &p_false_event, int32_t p_last) {
	const uint64_t to_node = p_to_node ? uint64_t(p_to_node->get_instance_id()) : 0;
	return add(p_physics, p_machine, p_body,
			DistanceCheck{ NodePath(), to_node, p_group, real_t(p_distance), p_ignore_height,
					told_by_event(p_machine, p_true_event, p_false_event), p_last });
}

int32_t TWFastLane::add_chase(bool p_physics, Object *p_machine, Node *p_body, const StringName &p_target_variable,
		double p_speed, double p_stop_within, const StringName &p_reached_event, bool p_there) {
	return add(p_physics, p_machine, p_body,
			Chase{ p_target_variable, p_speed, p_stop_within, told_by_event(p_machine, p_reached_event),
					Arrival(p_there) });
}

int32_t TWFastLane::add_wander(bool p_physics, Object *p_machine, Node *p_body, const Variant &p_home, double p_radius,
		double p_speed, double p_arrive_within, double p_pause_for, double p_extra_pause, double p_waited,
		double p_pause, const Variant &p_place) {
	// Jobs from scripts never look for navigation ground and don't keep level: that is what the
	// last two values say. A nil place means that the walker is still pausing.
	return add(p_physics, p_machine, p_body,
			Wander{ as_vector3(p_home), p_radius, p_speed, p_arrive_within, p_pause_for, p_extra_pause, p_waited,
					p_pause, as_vector3(p_place), p_place.get_type() != Variant::NIL, false, 0 });
}

static Node *target_of(TWMachineBase *p_machine) {
	const TWMachine *machine = p_machine ? p_machine->as_machine_node() : nullptr;
	return machine ? machine->get_target() : nullptr;
}

int32_t TWFastLane::add(bool p_physics, Object *p_machine, Node *p_body, fast_lane::Task p_task, int32_t p_slot) {
	ERR_FAIL_NULL_V(p_machine, -1);
	ERR_FAIL_NULL_V(p_body, -1);
	int32_t number = int32_t(jobs.size());
	// A job's number is its index, so places are reused and never taken out. With jobs 0, 1 and 2,
	// removing 1 makes the next job number 1 again, not 3.
	if (free_numbers.is_empty()) {
		jobs.push_back(Job());
	} else {
		number = free_numbers[free_numbers.size() - 1];
		free_numbers.resize(free_numbers.size() - 1);
	}
	TWMachineBase *machine = Object::cast_to<TWMachineBase>(p_machine);
	// A body that is the machine's target is stored as 0, so the job follows when the target
	// changes. Taking the present pass count holds the job back: added at 7, it is skipped by the
	// pass that finds 7 and first worked on at 8.
	jobs[number] = { Job::AT_WORK, p_physics, frames[p_physics].passes, p_machine->get_instance_id(),
		MachineHandle(machine), p_body == target_of(machine) ? 0 : uint64_t(p_body->get_instance_id()),
		std::move(p_task), p_slot, machine ? machine->_core_serial() : 0 };
	frames[p_physics].jobs++;
	// A distance check leaves its body where it is. Only the jobs that walk need this.
	if (p_physics && !std::holds_alternative<DistanceCheck>(jobs[number].task)) {
		TWMachineBase::core_smooth_moved_in_physics(p_body);
	}
	// pass() switches processing off when no job is left, so each new one has to switch it on
	// again.
	p_physics ? set_physics_process(true) : set_process(true);
	return number;
}

void TWFastLane::remove(int32_t p_job) {
	// -1, a number out of range and one already free are all ignored. A job that is over is still
	// accepted, as this is what gives its number back.
	if (p_job >= 0 && p_job < int32_t(jobs.size()) && jobs[p_job].state != Job::FREE) {
		end(jobs[p_job], Job::FREE);
	}
}

// The job has to be an element of `jobs`, because its number is worked out from its address. Only
// a job at work lowers the count, so one that first goes over and is removed later isn't
// subtracted twice. Everything else in it is wiped: read what you need beforehand.
void TWFastLane::end(Job &p_job, Job::State p_state) {
	if (p_job.state == Job::AT_WORK) {
		frames[p_job.in_physics].jobs--;
	}
	if (p_state == Job::FREE) {
		free_numbers.push_back(int32_t(&p_job - jobs.ptr()));
	}
	p_job = Job();
	p_job.state = p_state;
}

// A pass.

void TWFastLane::_process(double p_delta) {
	pass(false, p_delta);
}

void TWFastLane::_physics_process(double p_delta) {
	pass(true, p_delta);
}

void TWFastLane::pass(bool p_physics, double p_delta) {
	Frames &own = frames[p_physics];
	if (own.jobs == 0) {
		p_physics ? set_physics_process(false) : set_process(false);
		return;
	}
	// An event may add jobs, and move all of them to another place in memory.
	const uint32_t count = jobs.size();
	// Jobs appended during the loop lie beyond `count`. One that takes a freed place further on is
	// held back by `added_in`. The reference is fetched anew each round, as the list may have
	// moved.
	for (uint32_t i = 0; i < count; i++) {
		Job &job = jobs[i];
		if (job.state == Job::AT_WORK && job.in_physics == p_physics && job.added_in != own.passes) {
			work(job, p_delta);
		}
	}
	own.passes++;
}

// What is outside the tree has none.
static Place place_of(const Object *p_node) {
	const Node *node = as_class<Node>(p_node);
	return node && node->is_inside_tree() ? Place::of(node) : Place();
}

void TWFastLane::work(Job &p_job, double p_delta) {
	TWMachineBase *machine = p_job.machine.get();
	Object *owner = machine ? machine : ObjectDB::get_instance(p_job.owner);
	Node *body = p_job.body ? node_by_id(p_job.body) : target_of(machine);
	if (!owner || !body) {
		// Without an owner the job is freed at once, as nobody is left to remove it. With a fixed
		// body gone it is over. If it is the machine's target that is missing, the job stays and
		// waits for another. Taking the slot out means that the action is finished only once, and
		// both values are copied before end() wipes them.
		const int32_t slot = std::exchange(p_job.slot, -1);
		const int64_t serial = p_job.serial;
		if (!owner || p_job.body) {
			end(p_job, owner ? Job::OVER : Job::FREE);
		}
		if (machine && slot >= 0) {
			machine->_core_finish_serial(serial, slot);
		}
		return;
	}
	if (machine) {
		const auto [own, variables] = machine->read_each_frame();
		upcoming.come_to({ machine, body, own, variables });
	}
	const Turn turn = { machine, body, place_of(body), p_delta, p_job };
	// No time is handed on while the machine doesn't go on, so a wanderer's pause stands still as
	// well.
	if ((!machine || goes_on(machine)) && turn.here.kind != Place::NOWHERE) {
		std::visit([&](auto &own) { go_on(own, turn); }, p_job.task);
	}
}

// Distances.

void TWFastLane::go_on(DistanceCheck &p_check, const Turn &p_turn) {
	const bool near = is_near(p_check, p_turn);
	// The answer is stored before the call, which may move or remove the job. The callable is
	// copied for the same reason. As -1 equals neither answer, a check that starts with it reports
	// in its first pass.
	if (std::exchange(p_check.last, int32_t(near)) != int32_t(near)) {
		Callable(p_check.told).call(near);
	}
}

bool TWFastLane::is_near(const DistanceCheck &p_check, const Turn &p_turn) {
	const Place &here = p_turn.here;
	const auto reaches = [&](const Place &there) {
		// Flat and solid places are never near each other. Somebody at exactly the distance counts
		// as near.
		return there.is_flat() == here.is_flat() && measured(here, there, p_check.ignores_height) <= p_check.distance;
	};
	const bool has_path = !p_check.to_path.is_empty();
	if (!has_path && p_check.to_node == 0) {
		for (const Member &member : members_of(p_check.group)) {
			if (reaches(member.place) && member.node != uint64_t(p_turn.body->get_instance_id())) {
				return true;
			}
		}
		return false;
	}
	return reaches(
			place_of(has_path ? node_at(p_turn.machine, p_check.to_path) : ObjectDB::get_instance(p_check.to_node)));
}

const LocalVector<TWFastLane::Member> &TWFastLane::members_of(const StringName &p_group) {
	Group &group = groups[p_group];
	// The sum grows at the end of either kind of pass, so no pass uses what another gathered. The
	// 1 keeps the very first from matching a new group's 0. Within a pass places stay as first
	// gathered, even if a job moves a member afterwards.
	const uint64_t this_pass = frames[false].passes + frames[true].passes + 1;
	if (group.gathered_in != this_pass) {
		group.gathered_in = this_pass;
		group.members.clear();
		each_in_play(get_tree(), p_group, [&](Node *node) {
			group.members.push_back({ node->get_instance_id(), place_of(node) });
		});
	}
	return group.members;
}

// Walks. In 3D they are level.

void TWFastLane::go_on(Chase &p_chase, const Turn &p_turn) {
	const Variant *held = p_turn.machine ? p_turn.machine->find_value(p_chase.target_variable) : nullptr;
	Object *target = held ? object_in(*held) : nullptr;
	const Place there = place_of(target);
	const Vector3 way = way_to_walk(p_turn.here, there.at);
	// A target that is missing or outside the tree is infinitely far away. The arrival is told
	// even so, and can take it for a leaving.
	const double out_of_reach_by = there.kind == Place::NOWHERE
			? Math::INF
			: p_chase.arrival.out_of_reach_by(p_turn.body, as_class<Node>(target), way.length(), p_chase.stop_within);
	if (p_chase.arrival.is_news(out_of_reach_by, p_chase.speed, p_turn.delta)) {
		Callable(p_chase.told).call(target);
	} else if (out_of_reach_by > 0 && there.kind != Place::NOWHERE) {
		// The step is cut to what is left: at 120 a second and a sixtieth of a second it is 2 at
		// most, and 1.5 if only 1.5 remain.
		step_by(p_turn.body, way.limit_length(real_t(p_chase.speed * p_turn.delta)));
	}
}

void TWFastLane::go_on(Wander &p_wander, const Turn &p_turn) {
	const Place &here = p_turn.here;
	const auto is_at = [&](const Vector3 &place) {
		return Arrival().out_of_reach_by(
					   p_turn.body, nullptr, way_to_walk(here, place).length(), p_wander.arrive_within) <= 0;
	};
	if (p_wander.looks_for_ground > 0) {
		// With 2 to go, the first pass looks and holds back the choice of a place. The second
		// looks a last time, and if there is still no ground a place may be chosen without it. The
		// pause runs meanwhile.
		p_wander.looks_for_ground--;
		if (!lists_no_ground(map_under(p_turn.body), here.is_flat())) {
			p_turn.machine->_core_wake_resting(p_turn.job.serial, p_turn.job.slot);
			return;
		}
	}
	if (!p_wander.has_place) {
		p_wander.waited += p_turn.delta;
		if (p_wander.waited < p_wander.pause || p_wander.looks_for_ground > 0) {
			return;
		}
		// There may be no place that isn't here.
		constexpr int most_tries = 9;
		// The first draw is always made, and up to eight more while the place drawn is already
		// within reach. If the ninth is too, it is kept: the next pass counts it as an arrival and
		// a new pause begins.
		for (int i = 0; i < most_tries && (i == 0 || is_at(p_wander.place)); i++) {
			p_wander.place = place_to_stroll_to(p_wander.home, p_wander.radius, here.is_flat(), p_wander.keeps_level);
		}
		p_wander.has_place = true;
	} else if (is_at(p_wander.place)) {
		p_wander.has_place = false;
		p_wander.waited = 0;
		// With 1 second and an extra of 2, the pause lies between 1 and 3.
		p_wander.pause = p_wander.pause_for + roll_up_to(p_wander.extra_pause);
	} else {
		const Vector3 way = way_to_walk(here, p_wander.place);
		step_by(p_turn.body, way.limit_length(real_t(p_wander.speed * p_turn.delta)));
	}
}

void TWFastLane::_bind_methods() {
	// The names have to stand in the order of the method's parameters. add() isn't bound, since
	// scripts have no value to pass for a Task.
	TW_BIND(add_distance_check, "physics", "machine", "body", "group", "to_node", "distance", "ignore_height",
			"true_event", "false_event", "last");
	TW_BIND(add_chase, "physics", "machine", "body", "target_variable", "speed", "stop_within", "reached_event",
			"there");
	TW_BIND(add_wander, "physics", "machine", "body", "home", "radius", "speed", "arrive_within", "pause_for",
			"extra_pause", "waited", "pause", "place");
	TW_BIND(remove, "job");
	TW_BIND(job_count);
}
