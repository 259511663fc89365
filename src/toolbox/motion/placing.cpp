#include "placing.hpp"

#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/marks.hpp"

#include "base/beside.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/physics_frame.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/animatable_body2d.hpp>
#include <godot_cpp/classes/animatable_body3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/core/math.hpp>

#include <vector>

using namespace godot;

namespace {

// What the physics has been told of a platform, and hasn't done yet.
template <typename Transform>
struct Journey {
	Transform goal;
	// The physics frame in which the node reads it. What is told between two of them is done in the next.
	uint64_t ends_in = 0;
	// Whoever places it again, meanwhile, leaves the rest to the first.
	bool is_being_placed = false;
};

Journey<Transform2D> &journey_of(const Node2D &platform) {
	static Beside<Journey<Transform2D>> journeys;
	return journeys.of(&platform);
}

Journey<Transform3D> &journey_of(const Node3D &platform) {
	static Beside<Journey<Transform3D>> journeys;
	return journeys.of(&platform);
}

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
		if (!body.is_sync_to_physics_enabled() || !body.is_inside_tree()) {
			return;
		}
		auto &journey = journey_of(body);
		if (!std::exchange(journey.is_being_placed, true)) {
			platform = body.get_instance_id();
			TWMachineBase::core_smooth_moved_in_physics(&body);
			body.set_notify_local_transform(false);
			if (Engine::get_singleton()->get_physics_frames() < journey.ends_in) {
				body.set_transform(journey.goal);
			}
		}
	});
}

Placing::~Placing() {
	if (platform == 0) {
		return;
	}
	with_platform(ObjectDB::get_instance(platform), [](auto &body) {
		auto &journey = journey_of(body);
		journey.is_being_placed = false;
		if (!body.is_sync_to_physics_enabled()) {
			return;
		}
		const auto goal = body.get_transform();
		body.set_notify_local_transform(true);
		// This tells the physics, and takes the node back to where it is seen.
		body.set_transform(goal);
		journey.goal = goal;
		journey.ends_in = Engine::get_singleton()->get_physics_frames() + (is_physics_frame() ? 1 : 2);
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

void godot::put_on(Object *object, const StringName &property, const Variant &value) {
	const Placing placing(object);
	const NudgesOff bare(object);
	change_for_good(object, property, value);
}

void godot::put_on(Object *object, const NodePath &property, const Variant &value) {
	const Placing placing(object);
	const NudgesOff bare(object);
	change_for_good(object, property, value);
}

Variant godot::lasting_value(Object *object, const NodePath &property) {
	const NudgesOff bare(object);
	return value_underneath(object, property);
}

void godot::add_on(Node *node, const StringName &property, const Variant &change) {
	const Placing placing(node);
	node->set(property, worked_out(node->get(property), Variant::OP_ADD, change));
}

Variant godot::without_nudges(Node *node, const StringName &property) {
	const NudgesOff bare(node);
	return node->get(property);
}

// Nudges.

namespace {

struct Added {
	int64_t serial;
	StringName property;
	// Nil until there is any.
	Variant amount;
};

struct NudgesOfNode {
	std::vector<Added> added;
	// Whoever takes them off while they are off leaves the rest to the first.
	int32_t taken_off = 0;
};

Beside<NudgesOfNode> nudges;
int64_t last_serial = 0;

// Outside the tree a node has no place in the world.
const StringName &where_it_goes(const Node *node, const StringName &property) {
	return !is_same(property, TW_NAME("global_position")) || node->is_inside_tree() ? property : TW_NAME("position");
}

void add_times(Node *node, const StringName &property, const Variant &amount, double times) {
	if (amount.get_type() != Variant::NIL) {
		add_on(node, where_it_goes(node, property), worked_out(amount, Variant::OP_MULTIPLY, times));
	}
}

// Copies and saved scenes come with the metadata that tells what to take off them. Each has a Dictionary of its own, as
// a packed scene would go on sharing that of the node.
const StringName &note_for_copies() {
	return TW_NAME("tarnwick_nudged");
}

void tell_copies(Node *node) {
	Dictionary note;
	if (const NudgesOfNode *own = nudges.find(node)) {
		for (const Added &one : own->added) {
			const Variant before = note.get(one.property, Variant());
			note[one.property] =
					before.get_type() == Variant::NIL ? one.amount : worked_out(before, Variant::OP_ADD, one.amount);
		}
	}
	node->set_meta(note_for_copies(), note.is_empty() ? Variant() : Variant(note));
}

template <typename F>
void with_added(uint64_t id, int64_t serial, F then) {
	NudgesOfNode *own = serial ? nudges.find(id) : nullptr;
	Node *node = own ? node_by_id(id) : nullptr;
	if (!node) {
		return;
	}
	for (Added &one : own->added) {
		if (one.serial == serial) {
			return then(node, *own, one);
		}
	}
}

} // namespace

Nudge::Nudge(Node *p_node, const StringName &p_property) : id(p_node->get_instance_id()), serial(++last_serial) {
	nudges.of(p_node).added.push_back({ serial, p_property, Variant() });
}

void Nudge::set(const Variant &p_amount) const {
	with_added(id, serial, [&](Node *node, NudgesOfNode &own, Added &one) {
		const Variant before = std::exchange(one.amount, p_amount);
		tell_copies(node);
		if (own.taken_off == 0) {
			const StringName property = where_it_goes(node, one.property);
			add_on(node, property,
					before.get_type() == Variant::NIL ? p_amount : worked_out(p_amount, Variant::OP_SUBTRACT, before));
		}
	});
}

void Nudge::end() {
	with_added(id, std::exchange(serial, 0), [](Node *node, NudgesOfNode &own, Added &one) {
		const Added last = one;
		const bool is_on = own.taken_off == 0;
		own.added.erase(own.added.begin() + (&one - own.added.data()));
		if (own.added.empty() && is_on) {
			nudges.forget(node);
		}
		tell_copies(node);
		if (is_on) {
			add_times(node, last.property, last.amount, -1);
		}
	});
}

static void add_all_times(Node *node, double times) {
	const std::vector<Added> added = nudges.of(node).added;
	for (const Added &one : added) {
		add_times(node, one.property, one.amount, times);
	}
}

NudgesOff::NudgesOff(Object *p_object) {
	Node *node = nudges.is_empty() ? nullptr : Object::cast_to<Node>(p_object);
	if (NudgesOfNode *own = node ? nudges.find(node) : nullptr) {
		id = node->get_instance_id();
		if (own->taken_off == 0) {
			add_all_times(node, -1);
		}
		nudges.of(node).taken_off++;
	}
}

NudgesOff::~NudgesOff() {
	NudgesOfNode *own = id ? nudges.find(id) : nullptr;
	Node *node = own ? node_by_id(id) : nullptr;
	if (node && --own->taken_off == 0) {
		add_all_times(node, 1);
		if (nudges.of(node).added.empty()) {
			nudges.forget(node);
		}
	}
}

static void take_off_copied(Node *joined) {
	const Dictionary note = joined->get_meta(note_for_copies());
	if (!nudges.find(joined)) {
		joined->remove_meta(note_for_copies());
		for (const Variant &property : note.keys()) {
			add_times(joined, property, note[property], -1);
		}
	}
}

static const LookAtCopies with_nudges("tarnwick_nudged", &take_off_copied);
