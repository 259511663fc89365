/*
 * Keeps a numbered list of movement jobs and advances them from one connection to the physics
 * frame signal. Adding a job makes sure that the machine's scene tree is connected and returns the
 * number that later removes the job. Each frame walks the list, drops jobs whose machine or node
 * is gone, and moves the nodes whose machine may run now, in the way that suits the kind of node.
 * Stepping one machine by hand takes the same walk, limited to that machine's jobs.
 */
#include "forward.hpp"

#include <godot_cpp/classes/character_body2d.hpp>
#include <godot_cpp/classes/character_body3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <script/cpp_script.hpp>

#include <map>
#include <vector>

using namespace godot;

namespace {

// Ids stand in for pointers, so a freed machine or node shows up as a failed lookup in
// advance_jobs(). The direction stays a Variant because the node may be 2D or 3D; advance()
// converts it at each step.
struct Job {
	uint64_t machine_id;
	uint64_t node_id;
	double speed;
	bool forward;
	Variant direction;
};

// A 3D direction loses its depth: (3, 4, 5) becomes (3, 4).
Vector2 in_2d(const Variant &p_direction) {
	const Vector3 in_3d = p_direction.get_type() == Variant::VECTOR3 ? Vector3(p_direction) : Vector3();
	return p_direction.get_type() == Variant::VECTOR3 ? Vector2(in_3d.x, in_3d.y) : Vector2(p_direction);
}

Vector3 in_3d(const Variant &p_direction) {
	const Vector2 in_2d = p_direction.get_type() == Variant::VECTOR2 ? Vector2(p_direction) : Vector2();
	return p_direction.get_type() == Variant::VECTOR2 ? Vector3(in_2d.x, in_2d.y, 0) : Vector3(p_direction);
}

// Bodies are given a velocity, so that walls hold them; everything else is put where it belongs.
template <typename Body, typename Character, typename N, typename V>
void move(Object *p_machine, N *p_node, const V &p_velocity, double p_delta) {
	if (Body *body = Object::cast_to<Body>(p_node)) {
		body->set_linear_velocity(p_velocity);
	} else if (Character *character = Object::cast_to<Character>(p_node)) {
		character->set_velocity(p_velocity);
		// The velocity isn't among the arguments, so it has to be on the body before this call.
		p_machine->call("move_character", character, false, 0.0, p_delta, 0.0);
	} else {
		p_node->set_global_position(p_node->get_global_position() + p_velocity * p_delta);
	}
}

void advance(const Job &p_job, Object *p_machine, Node *p_node, double p_delta) {
	if (Control *control = Object::cast_to<Control>(p_node)) {
		// Only the way of the direction counts, not its length: (3, 4) at speed 100 over 0.02
		// seconds moves the control by (1.2, 1.6). A zero direction stays zero, so nothing moves.
		control->set_position(control->get_position() + in_2d(p_job.direction).normalized() * p_job.speed * p_delta);
	} else if (Node2D *node = Object::cast_to<Node2D>(p_node)) {
		const Vector2 direction = p_job.forward ? forward_of(node) : in_2d(p_job.direction);
		move<RigidBody2D, CharacterBody2D>(p_machine, node, direction.normalized() * p_job.speed, p_delta);
	} else if (Node3D *node = Object::cast_to<Node3D>(p_node)) {
		const Vector3 direction = p_job.forward ? forward_of(node) : in_3d(p_job.direction);
		move<RigidBody3D, CharacterBody3D>(p_machine, node, direction.normalized() * p_job.speed, p_delta);
	}
}

class Movers {
public:
	int64_t add(const Job &p_job) {
		jobs[++last_id] = p_job;
		return last_id;
	}
	void remove(int64_t p_id) { jobs.erase(p_id); }

	// Of all machines that have a frame now, or of a paused one that is stepped.
	void advance_jobs(const Node *p_stepped, double p_delta) {
		// Moving a body may end jobs: it meets things, and its machine hears of it.
		std::vector<int64_t> ids;
		for (const auto &entry : jobs) {
			ids.push_back(entry.first);
		}
		for (int64_t id : ids) {
			const auto found = jobs.find(id);
			if (found == jobs.end()) {
				continue;
			}
			// A copy, because advance() may lead to remove(), which would destroy the entry that
			// found points to.
			const Job job = found->second;
			Node *machine = Object::cast_to<Node>(ObjectDB::get_instance(job.machine_id));
			Node *node = Object::cast_to<Node>(ObjectDB::get_instance(job.node_id));
			// A node that is merely outside the tree keeps its job and moves again once it is
			// back. A stepped machine isn't asked has_frame(), since its being paused would rule
			// it out.
			if (!machine || !node) {
				jobs.erase(id);
			} else if (node->is_inside_tree() && (p_stepped ? machine == p_stepped : has_frame(machine))) {
				advance(job, machine, node, p_delta);
			}
		}
	}

	// Asking also records the tree, so a caller that hears false must connect it at once: the next
	// call answers true.
	bool is_connected_to(SceneTree *p_tree) {
		const bool was = tree_id == p_tree->get_instance_id();
		tree_id = p_tree->get_instance_id();
		return was;
	}

private:
	std::map<int64_t, Job> jobs;
	int64_t last_id = 0;
	uint64_t tree_id = 0;

	static bool has_frame(Node *p_machine) {
		return p_machine->can_process() && !p_machine->call("is_paused").booleanize();
	}
};

} // namespace

// Moves nodes on and on, frame by frame, so that the machines that want it needn't work in every frame.
static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_movers.gd", "", [](ScriptBuilder &script) {
	const auto movers = std::make_shared<Movers>();

	script.static_method(D_METHOD("add", "machine", "node", "speed", "forward", "direction"),
			[movers](Node *machine, Node *node, double speed, bool forward, const Variant &direction) -> int64_t {
				SceneTree *tree = machine->get_tree();
				if (tree && !movers->is_connected_to(tree)) {
					const Ref<Script> self = Scripts::load("res://addons/tarnwick/runtime/tarnwick_movers.gd");
					tree->connect("physics_frame", Callable(self.ptr(), "_advance").bind(tree));
				}
				return movers->add({ machine->get_instance_id(), node->get_instance_id(), speed, forward, direction });
			});
	script.static_method(D_METHOD("remove", "job"), [movers](int64_t job) { movers->remove(job); });
	script.static_method(D_METHOD("step_machine", "machine", "step"),
			[movers](Node *machine, double step) { movers->advance_jobs(machine, step); });
	script.static_method(D_METHOD("_advance", "tree"), [movers](SceneTree *tree) {
		movers->advance_jobs(nullptr, tree->get_root()->get_physics_process_delta_time());
	});
});
