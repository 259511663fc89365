#include "placing.hpp"

#include "toolbox/nodes/dimensions.hpp"

#include "base/name.hpp"
#include "base/physics_frame.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <map>
#include <set>

using namespace godot;

namespace {

// What the physics has been told of a platform, and hasn't done yet.
template <typename Transform>
class Journeys {
public:
	void note(uint64_t p_platform, const Transform &p_goal) {
		const uint64_t frame = Engine::get_singleton()->get_physics_frames();
		if (frame != swept_in) {
			swept_in = frame;
			for (auto at = journeys.begin(); at != journeys.end();) {
				at = at->second.ends_in <= frame ? journeys.erase(at) : std::next(at);
			}
		}
		journeys[p_platform] = { p_goal, frame + (is_physics_frame() ? 1 : 2) };
	}

	// Where a platform is bound, or where it reads to be.
	Transform goal_of(uint64_t p_platform, const Transform &p_now) const {
		const auto found = journeys.find(p_platform);
		const bool is_under_way =
				found != journeys.end() && Engine::get_singleton()->get_physics_frames() < found->second.ends_in;
		return is_under_way ? found->second.goal : p_now;
	}

private:
	struct Journey {
		Transform goal;
		// The physics frame in which the node reads it. What is told between two of them is done in the next.
		uint64_t ends_in;
	};

	std::map<uint64_t, Journey> journeys;
	uint64_t swept_in = 0;
};

Journeys<Transform2D> journeys_in_2d;
Journeys<Transform3D> journeys_in_3d;

Journeys<Transform2D> &journeys_of(const Node2D &) {
	return journeys_in_2d;
}

Journeys<Transform3D> &journeys_of(const Node3D &) {
	return journeys_in_3d;
}

// Whoever places one of these again, meanwhile, leaves the rest to the first.
std::set<uint64_t> being_placed;

template <typename F>
bool with_platform(Object *node, F then) {
	return with_2d_or_3d<AnimatableBody2D, AnimatableBody3D>(node, then);
}

} // namespace

Placing::Placing(Object *p_node) {
	if (const RigidBody2D *body = Object::cast_to<RigidBody2D>(p_node)) {
		body->get_global_position();
		return;
	}
	with_platform(p_node, [this](auto &body) {
		const uint64_t id = body.get_instance_id();
		if (body.is_sync_to_physics_enabled() && body.is_inside_tree() && being_placed.insert(id).second) {
			platform = id;
			TWMachineBase::core_smooth_moved_in_physics(&body);
			body.set_notify_local_transform(false);
			body.set_transform(journeys_of(body).goal_of(platform, body.get_transform()));
		}
	});
}

Placing::~Placing() {
	if (platform == 0) {
		return;
	}
	being_placed.erase(platform);
	with_platform(ObjectDB::get_instance(platform), [this](auto &body) {
		if (!body.is_sync_to_physics_enabled()) {
			return;
		}
		const auto goal = body.get_transform();
		body.set_notify_local_transform(true);
		// This tells the physics, and takes the node back to where it is seen.
		body.set_transform(goal);
		journeys_of(body).note(platform, goal);
	});
}

bool Placing::is_needed_for(const Object *node) {
	return Object::cast_to<RigidBody2D>(node) || Object::cast_to<AnimatableBody2D>(node) ||
			Object::cast_to<AnimatableBody3D>(node);
}

Variant godot::worked_out(const Variant &left, Variant::Operator how, const Variant &right) {
	Variant result;
	bool could = false;
	Variant::evaluate(how, left, right, result, could);
	return could ? result : left;
}

void godot::put_on(Object *node, const StringName &property, const Variant &value) {
	const Placing placing(node);
	node->set(property, value);
}

void godot::put_on(Object *node, const NodePath &property, const Variant &value) {
	const Placing placing(node);
	node->set_indexed(property, value);
}

void godot::add_on(Node *node, const StringName &property, const Variant &change) {
	const Placing placing(node);
	node->set(property, worked_out(node->get(property), Variant::OP_ADD, change));
}

// By their node. As its metadata they would be copied and saved with it.
static std::multimap<uint64_t, const PunchKick *> kicks;

PunchKick::PunchKick(const Node *p_node, const StringName &p_property, const Array &p_left) :
		node(p_node->get_instance_id()), property(p_property), left(p_left) {
	kicks.emplace(node, this);
}

PunchKick::~PunchKick() {
	const auto [first, last] = kicks.equal_range(node);
	kicks.erase(std::find_if(first, last, [this](const auto &entry) { return entry.second == this; }));
}

static Variant counting_kicks(const Node *node, const StringName &property, Variant value, double sign) {
	if (kicks.empty()) {
		return value;
	}
	const bool in_degrees =
			is_same(property, TW_NAME("rotation_degrees")) || is_same(property, TW_NAME("global_rotation_degrees"));
	const double times = in_degrees ? Math::rad_to_deg(sign) : sign;
	for (auto [at, last] = kicks.equal_range(node->get_instance_id()); at != last; ++at) {
		const PunchKick &kick = *at->second;
		if (is_same(kick.property, in_degrees ? TW_NAME("rotation") : property)) {
			value = worked_out(value, Variant::OP_ADD, worked_out(kick.left[0], Variant::OP_MULTIPLY, times));
		}
	}
	return value;
}

Variant godot::with_kicks(const Node *node, const StringName &property, const Variant &value) {
	return counting_kicks(node, property, value, 1);
}

Variant godot::without_kicks(const Node *node, const StringName &property, const Variant &value) {
	return counting_kicks(node, property, value, -1);
}
