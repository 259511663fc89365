/*
 * Reads a node's velocity, reduces it to a speed along the ground, and judges by the node's
 * dimension whether that counts as moving.
 */
#include "ground_speed.hpp"

#include "body.hpp"

using namespace godot;

Variant godot::velocity_of(Node *node) {
	Variant velocity;
	const bool is_character = with_character(node, [&](auto &body) { velocity = body.get_velocity(); });
	// A character at rest gives a zero vector, so the flag and not the value decides whether the
	// property is read.
	return node && !is_character ? node->get(TW_NAME("velocity")) : velocity;
}

std::optional<double> godot::ground_speed_of(Node *node) {
	const Variant velocity = velocity_of(node);
	if (velocity.get_type() == Variant::VECTOR2) {
		return Vector2(velocity).length();
	}
	if (velocity.get_type() == Variant::VECTOR3) {
		const Vector3 solid = velocity;
		// Falling at (3, -20, 4) gives 5.
		return Vector2(solid.x, solid.z).length();
	}
	return std::nullopt;
}

bool godot::counts_as_moving(const Node *node, double speed) {
	constexpr double pixels = 10;
	constexpr double metres = 0.2;
	return speed > (Object::cast_to<Node2D>(node) ? pixels : metres);
}
