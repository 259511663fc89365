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

// A direction of the world as the node's parent has it.
Variant turned_for_parent(const Node *node, const Variant &way) {
	const CanvasItem *flat = Object::cast_to<CanvasItem>(node);
	const CanvasItem *under = Object::cast_to<CanvasItem>(node->get_parent());
	if (flat && under && !flat->is_set_as_top_level() && under->get_global_transform().determinant() != 0) {
		return under->get_global_transform().affine_inverse().basis_xform(way);
	}
	const Node3D *solid = Object::cast_to<Node3D>(node);
	const Node3D *above = Object::cast_to<Node3D>(node->get_parent());
	if (solid && above && !solid->is_set_as_top_level() && node->is_inside_tree() &&
			above->get_global_basis().determinant() != 0) {
		return above->get_global_basis().inverse().xform(way);
	}
	return way;
}

struct Added {
	int64_t serial;
	StringName property;
	// Told in the world's directions.
	bool is_worldly;
	// Nil until there is any.
	Variant amount;
};

// A property with nudges on it.
struct Nudged {
	StringName property;
	Variant total;
	// What it is without them, and what it reads with them. Worked out anew in each step, from what it reads, it would
	// never be quite what it was.
	Variant rest;
	Variant shown;
};

struct NudgesOfNode {
	std::vector<Added> added;
	std::vector<Nudged> nudged;
	// Whoever takes them off while they are off leaves the rest to the first.
	int32_t taken_off = 0;

	Nudged *find(const StringName &p_property) {
		for (Nudged &one : nudged) {
			if (is_same(one.property, p_property)) {
				return &one;
			}
		}
		return nullptr;
	}
	// Nil for none.
	Variant total_of(const Node *p_node, const StringName &p_property) const {
		Variant total;
		for (const Added &one : added) {
			if (taken_off > 0 || !is_same(one.property, p_property) || one.amount.get_type() == Variant::NIL) {
				continue;
			}
			const Variant amount = one.is_worldly ? turned_for_parent(p_node, one.amount) : one.amount;
			total = total.get_type() == Variant::NIL ? amount : worked_out(total, Variant::OP_ADD, amount);
		}
		return total;
	}
};

Beside<NudgesOfNode> nudges;
int64_t last_serial = 0;

Variant rest_of(const Node *node, const Nudged &one) {
	const Variant now = node->get(one.property);
	return now == one.shown ? one.rest : worked_out(now, Variant::OP_SUBTRACT, one.total);
}

// Copies and saved scenes come with the metadata that tells what to take off them. Each has a Dictionary of its own, as
// a packed scene would go on sharing that of the node.
const StringName &note_for_copies() {
	return TW_NAME("tarnwick_nudged");
}

void tell_copies(Node *node, const NudgesOfNode &own) {
	Dictionary note;
	for (const Nudged &one : own.nudged) {
		note[one.property] = Array::make(one.total, one.rest, one.shown);
	}
	node->set_meta(note_for_copies(), note.is_empty() ? Variant() : Variant(note));
}

// Whoever hears of the change may free the node, or change its nudges.
void write(uint64_t id, const StringName &property) {
	Node *node = node_by_id(id);
	NudgesOfNode *own = node ? nudges.find(id) : nullptr;
	if (!own) {
		return;
	}
	const Placing placing(node);
	Nudged *one = own->find(property);
	const Variant rest = one ? rest_of(node, *one) : node->get(property);
	const Variant total = own->total_of(node, property);
	if (total.get_type() == Variant::NIL) {
		if (one) {
			own->nudged.erase(own->nudged.begin() + (one - own->nudged.data()));
			tell_copies(node, *own);
			node->set(property, rest);
		}
		return;
	}
	const Variant shown = worked_out(rest, Variant::OP_ADD, total);
	(one ? *one : own->nudged.emplace_back()) = { property, total, rest, shown };
	node->set(property, shown);
	own = node_by_id(id) ? nudges.find(id) : nullptr;
	one = own ? own->find(property) : nullptr;
	if (one) {
		one->shown = node->get(property);
		tell_copies(node, *own);
	}
}

void write_all(uint64_t id) {
	std::vector<StringName> properties;
	for (const Added &one : nudges.find(id)->added) {
		properties.push_back(one.property);
	}
	for (const StringName &property : properties) {
		write(id, property);
	}
}

void forget_if_over(uint64_t id) {
	const NudgesOfNode *own = nudges.find(id);
	if (own && own->added.empty() && own->taken_off == 0) {
		nudges.forget(id);
	}
}

Added *find_added(uint64_t id, int64_t serial) {
	NudgesOfNode *own = serial ? nudges.find(id) : nullptr;
	for (size_t i = 0; own && i < own->added.size(); i++) {
		if (own->added[i].serial == serial) {
			return &own->added[i];
		}
	}
	return nullptr;
}

} // namespace

Nudge::Nudge(Node *p_node, const StringName &p_property) : id(p_node->get_instance_id()), serial(++last_serial) {
	const bool is_worldly = is_same(p_property, TW_NAME("global_position"));
	nudges.of(p_node).added.push_back({ serial, is_worldly ? TW_NAME("position") : p_property, is_worldly, Variant() });
}

void Nudge::set(const Variant &p_amount) const {
	if (Added *own = find_added(id, serial)) {
		own->amount = p_amount;
		write(id, StringName(own->property));
	}
}

void Nudge::end() {
	if (const Added *own = find_added(id, std::exchange(serial, 0))) {
		const StringName property = own->property;
		std::vector<Added> &added = nudges.find(id)->added;
		added.erase(added.begin() + (own - added.data()));
		write(id, property);
		forget_if_over(id);
	}
}

NudgesOff::NudgesOff(Object *p_object) {
	const Node *node = nudges.is_empty() ? nullptr : Object::cast_to<Node>(p_object);
	if (NudgesOfNode *own = node ? nudges.find(node) : nullptr) {
		id = node->get_instance_id();
		if (own->taken_off++ == 0) {
			write_all(id);
		}
	}
}

NudgesOff::~NudgesOff() {
	NudgesOfNode *own = id ? nudges.find(id) : nullptr;
	if (own && --own->taken_off == 0) {
		write_all(id);
		forget_if_over(id);
	}
}

static void take_off_copied(Node *joined) {
	const Dictionary note = joined->get_meta(note_for_copies());
	if (nudges.find(joined)) {
		return;
	}
	joined->remove_meta(note_for_copies());
	for (const Variant &property : note.keys()) {
		const Array one = note[property];
		if (one.size() == 3) {
			const Placing placing(joined);
			joined->set(property, rest_of(joined, { property, one[0], one[1], one[2] }));
		}
	}
}

static const LookAtCopies with_nudges("tarnwick_nudged", &take_off_copied);
