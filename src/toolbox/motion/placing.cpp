#include "placing.hpp"

#include "walking.hpp"

#include "toolbox/nodes/claims.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

#include "base/beside.hpp"
#include "base/carried.hpp"
#include "base/physics_frame.hpp"
#include "kind/helper_of.hpp"
#include "machine/game_clock.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>

using namespace godot;

namespace {

// What the physics has been told of a platform, and hasn't done yet.
template <typename Transform>
struct Journey {
	Transform goal;
	// The physics frame that does it. The node reads it in the one after.
	int64_t done_in = -1;
	// Where the node is seen while somebody places it.
	Transform seen;
	// Whoever places it again, meanwhile, leaves the rest to the first.
	bool is_being_placed = false;
	// One that is switched off goes there once it is back, and is seen where it was until then.
	bool waits = false;

	bool is_under_way() const { return frames_lived_since(done_in - 1) <= 1; }
};

template <typename Body>
auto &journey_of(const Body &platform) {
	static Beside<Journey<decltype(platform.get_transform())>> journeys;
	return journeys.of(&platform);
}

template <typename Body>
void catch_up_with_physics(Body &body) {
	if (!body.is_inside_tree()) {
		return;
	}
	// What others have just written comes first.
	body.force_update_transform();
	// In 2D the physics hears of the next write only if this one has been read.
	const auto seen = body.get_global_transform();
	if (body.is_freeze_enabled()) {
		return;
	}
	const auto *state = direct_state_of(body);
	// Or one that comes to rest would be woken again and again.
	if (state && !state->get_transform().is_equal_approx(seen)) {
		body.set_global_transform(state->get_transform());
	}
}

} // namespace

Placing::Placing(Object *p_node) {
	if (with_rigid_body(p_node, [](auto &body) { catch_up_with_physics(body); })) {
		return;
	}
	with_2d_or_3d<AnimatableBody2D, AnimatableBody3D>(p_node, [this](auto &body) {
		if (!body.is_sync_to_physics_enabled() || !body.is_inside_tree()) {
			return;
		}
		auto &journey = journey_of(body);
		if (!std::exchange(journey.is_being_placed, true)) {
			platform = body.get_instance_id();
			TWMachineBase::core_smooth_moved_in_physics(&body);
			body.set_notify_local_transform(false);
			const auto last_seen = std::exchange(journey.seen, body.get_transform());
			const bool waited = std::exchange(journey.waits, !body.can_process());
			if (journey.is_under_way() || ((waited || journey.waits) && journey.seen == last_seen)) {
				body.set_transform(journey.goal);
			} else {
				journey.goal = journey.seen;
			}
		}
	});
}

Placing::~Placing() {
	if (platform == 0) {
		return;
	}
	with_2d_or_3d<AnimatableBody2D, AnimatableBody3D>(ObjectDB::get_instance(platform), [](auto &body) {
		auto &journey = journey_of(body);
		journey.is_being_placed = false;
		if (!body.is_sync_to_physics_enabled()) {
			return;
		}
		const auto goal = body.get_transform();
		if (goal == journey.goal) {
			// It was only looked at, or changed in some other way. A script or an animation may have moved it
			// meanwhile, which it doesn't read yet.
			body.set_transform(journey.seen);
			body.set_notify_local_transform(true);
			return;
		}
		body.set_notify_local_transform(true);
		// This tells the physics, and takes the node back to where it is seen.
		body.set_transform(goal);
		journey.goal = goal;
		journey.done_in = physics_frame() + !is_physics_frame();
	});
}

bool godot::step_by(Node *node, const Vector3 &way) {
	if (way == Vector3() || !way.is_finite() || is_carried(node)) {
		return false;
	}
	const Placing placing(node);
	const NudgesOff bare(node);
	if (is_physics_frame()) {
		TWMachineBase::core_smooth_moved_in_physics(node);
	}
	return with_2d_or_3d<Node2D, Node3D>(node, [&](auto &own) { own.global_translate(in_world_of(own, way)); });
}

bool godot::moves_in_physics(const Object *node) {
	return as_class<AnimatableBody2D>(node) || as_class<AnimatableBody3D>(node) ||
			(physics_runs_apart() && is_rigid_body(node));
}

Variant godot::worked_out(const Variant &left, Variant::Operator how, const Variant &right) {
	Variant result;
	bool could = false;
	Variant::evaluate(how, left, right, result, could);
	return could ? result : left;
}

void godot::change_or_move_for_good(Object *object, const StringName &property, const Variant &value) {
	const Placing placing(object);
	const NudgesOff bare(object);
	change_for_good(object, property, value);
}

Variant godot::lasting_value(Object *object, const StringName &property) {
	const Placing placing(object);
	const NudgesOff bare(object);
	return value_underneath(object, property);
}

void godot::move_or_turn_by(Node *node, const StringName &property, const Variant &change) {
	const Placing placing(node);
	const NudgesOff bare(node);
	node->set(property, worked_out(node->get(property), Variant::OP_ADD, change));
}

static const NativeHelperEntry move_entry("move_or_turn_by", helper_of<&move_or_turn_by>);
