#include "heading.hpp"

#include "facing.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;

static double wrapped(double angle) {
	return Math::wrapf(angle, -Math::PI, Math::PI);
}

// A node that is mirrored by itself looks along the other end of its x axis.
static Vector2 way_ahead(const Transform2D &own, const Vector2 &x_axis) {
	return own.determinant() < 0 ? -x_axis : x_axis;
}

// The rotation that has a node look along a way of the world's, told how it lies under its parent and in the world.
static real_t rotation_to_look(
		const Node2D &node, const Transform2D &own, const Transform2D &in_world, const Vector2 &way) {
	const real_t rotation = node.get_rotation();
	if (in_world.determinant() == 0) {
		// Scaled to nothing, it has no heading to change.
		return rotation;
	}
	const Vector2 under_parent = own.basis_xform(in_world.affine_inverse().basis_xform(way));
	return rotation + real_t(wrapped(way_ahead(own, own[0]).angle_to(under_parent)));
}

double godot::heading_2d(const Node2D &node) {
	return wrapped(way_ahead(node.get_transform(), node.get_global_transform()[0]).angle());
}

double godot::rotation_for_heading_2d(const Node2D &node, double heading) {
	return rotation_to_look(
			node, node.get_transform(), node.get_global_transform(), Vector2::from_angle(real_t(heading)));
}

void godot::turn_toward(Node2D *node, const Vector2 &direction, double weight) {
	constexpr real_t sideways = 0.001;
	if (is_side_on(node)) {
		if (Math::abs(direction.x) > sideways) {
			set_faces_left(node, direction.x < 0);
		}
		return;
	}
	const Transform2D own = node->get_transform();
	const Transform2D in_world = node->get_global_transform();
	const Vector2 ahead = way_ahead(own, in_world[0]);
	const real_t turn = ahead.angle_to(direction) * real_t(weight);
	if (!Math::is_zero_approx(turn)) {
		node->set_rotation(rotation_to_look(*node, own, in_world, ahead.rotated(turn)));
	}
}
