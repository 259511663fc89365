#pragma once

#include "arrival.hpp"

#include "base/name.hpp"
#include "base/places.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <variant>

namespace godot {

// The jobs that a lane can do. Whoever hands one over is called when there is something to tell.
namespace fast_lane {

struct DistanceCheck {
	// Who counts: whoever stands at the path from the machine just then, or else the node, or else the group.
	NodePath to_path;
	uint64_t to_node = 0;
	StringName group;
	real_t distance = 0;
	bool ignores_height = false;
	// With whether somebody is near.
	Callable told;
	int32_t last = -1;
};
struct Chase {
	StringName target_variable;
	double speed = 0;
	double stop_within = 0;
	// With who was reached.
	Callable told;
	Arrival arrival;
};
struct Wander {
	Vector3 home;
	double radius = 0;
	double speed = 0;
	double arrive_within = 0;
	double pause_for = 0;
	double extra_pause = 0;
	double waited = 0;
	double pause = 0;
	Vector3 place;
	bool has_place = false;
	// Seen from the side, it goes left and right.
	bool keeps_level = false;
	// In how many more passes it looks for navigation ground: what came in the frame in which it began isn't listed at
	// once. Where there is any, the action goes on by itself.
	int looks_for_ground = 0;
};
using Task = std::variant<DistanceCheck, Chase, Wander>;

struct Job {
	enum State : uint8_t {
		FREE,
		AT_WORK,
		// Its body is gone. Until the machine removes it the number is kept, lest it removes another's job.
		OVER,
	};

	State state = FREE;
	bool in_physics = false;
	// A job begins with the pass after the one it was added in.
	uint64_t added_in = 0;
	// Scripts may give any object for the machine.
	uint64_t owner = 0;
	MachineHandle machine;
	// 0 for the node that the machine works on, which may become another.
	uint64_t body = 0;
	Task task;
	// Of the action that handed it over, if it is to finish when there is no body.
	int32_t slot = -1;
	int64_t serial = 0;
};

} // namespace fast_lane

// Does simple, steady work for many bodies in one loop a frame, so that their machines needn't be updated for it. A
// machine hands a job over, rests the action's slot in the lane, and removes the job when the state is left. A job
// waits while its machine does.
//
// Every add_...() answers with the job's number, which is -1 when there is no machine or no body.
class TWFastLane : public Node {
	GDCLASS(TWFastLane, Node)

public:
	// Sends an event when the body has come within the distance of a node, and another when it no longer is. Without a
	// node, whoever else is in the group counts. `last` is the answer that was sent before: 1, 0, or -1 for none.
	int32_t add_distance_check(bool p_physics, Object *p_machine, Node *p_body, const StringName &p_group,
			Node *p_to_node, double p_distance, bool p_ignore_height, const StringName &p_true_event,
			const StringName &p_false_event, int32_t p_last);
	// Moves the body straight towards the node that the machine's variable holds. The event goes out at each arrival.
	int32_t add_chase(bool p_physics, Object *p_machine, Node *p_body, const StringName &p_target_variable,
			double p_speed, double p_stop_within, const StringName &p_reached_event, bool p_there);
	// Walks the body from one place around its home to another, with pauses.
	int32_t add_wander(bool p_physics, Object *p_machine, Node *p_body, const Variant &p_home, double p_radius,
			double p_speed, double p_arrive_within, double p_pause_for, double p_extra_pause, double p_waited,
			double p_pause, const Variant &p_place);
	// For actions, which can say more than scripts do. A slot that is named finishes when the body is gone.
	int32_t add(bool p_physics, Object *p_machine, Node *p_body, fast_lane::Task p_task, int32_t p_slot = -1);
	void remove(int32_t p_job);
	// The one that serves the machine, and null without the add-on.
	static TWFastLane *of(TWMachineBase *p_machine);
	int32_t job_count() const { return int32_t(frames[false].jobs + frames[true].jobs); }

	void _process(double p_delta) override;
	void _physics_process(double p_delta) override;

protected:
	static void _bind_methods();

private:
	using DistanceCheck = fast_lane::DistanceCheck;
	using Chase = fast_lane::Chase;
	using Wander = fast_lane::Wander;
	using Job = fast_lane::Job;

	// What a job has to do with in one frame.
	struct Turn {
		// Null where something else has that place.
		TWMachineBase *machine;
		Node *body;
		Place here;
		double delta;
		const Job &job;
	};

	struct Member {
		uint64_t node;
		Place place;
	};
	// Gathered once a pass for all who ask.
	struct Group {
		uint64_t gathered_in = 0;
		LocalVector<Member> members;
	};

	struct Frames {
		uint64_t passes = 0;
		uint32_t jobs = 0;
	};

	LocalVector<Job> jobs;
	LocalVector<int32_t> free_numbers;
	// Those of the game, and of physics.
	Frames frames[2];
	NameMap<Group> groups;

	void end(Job &p_job, Job::State p_state);
	void pass(bool p_physics, double p_delta);
	void work(Job &p_job, double p_delta);

	// An event comes last in each of these: afterwards the job may be gone.
	void go_on(DistanceCheck &p_check, const Turn &p_turn);
	void go_on(Chase &p_chase, const Turn &p_turn);
	void go_on(Wander &p_wander, const Turn &p_turn);

	bool is_near(const DistanceCheck &p_check, const Turn &p_turn);
	const LocalVector<Member> &members_of(const StringName &p_group);
};

} // namespace godot
