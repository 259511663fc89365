#include "placing.hpp"

#include "base/name.hpp"

#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>
#include <map>

using namespace godot;

Variant godot::worked_out(const Variant &left, Variant::Operator how, const Variant &right) {
	Variant result;
	bool could = false;
	Variant::evaluate(how, left, right, result, could);
	return could ? result : left;
}

void godot::put_on(Node *node, const StringName &property, const Variant &value) {
	// One that moves takes no notice of a write unless its place was read since the last physics step.
	if (const RigidBody2D *body = Object::cast_to<RigidBody2D>(node)) {
		body->get_global_position();
	}
	node->set(property, value);
}

void godot::add_on(Node *node, const StringName &property, const Variant &change) {
	put_on(node, property, worked_out(node->get(property), Variant::OP_ADD, change));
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
