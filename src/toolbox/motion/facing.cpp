#include "facing.hpp"

#include "base/name.hpp"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/polygon2d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/core/math.hpp>

#include <cmath>

using namespace godot;

bool godot::is_side_on(const Node *node) {
	return node->has_meta(TW_NAME("tarnwick_side_on"));
}

void godot::mark_side_on(Node *node) {
	if (!is_side_on(node)) {
		node->set_meta(TW_NAME("tarnwick_side_on"), true);
	}
}

bool godot::faces_left(const Node *node) {
	// A picture may lie a few levels below the body that turns.
	constexpr int most_levels = 4;
	for (int level = 0; level < most_levels && node && !Object::cast_to<Window>(node); level++) {
		if (node->has_meta(TW_NAME("tarnwick_faces_left"))) {
			return node->get_meta(TW_NAME("tarnwick_faces_left")).booleanize();
		}
		node = node->get_parent();
	}
	return false;
}

void godot::set_faces_left(Node *node, bool left) {
	node->set_meta(TW_NAME("tarnwick_faces_left"), left);
	for (int32_t i = 0; i < node->get_child_count(); i++) {
		Node *picture = node->get_child(i);
		if (Object::cast_to<Sprite2D>(picture) || Object::cast_to<AnimatedSprite2D>(picture)) {
			const bool drawn_left = picture->get_meta(TW_NAME("tarnwick_art_faces_left"), false).booleanize();
			picture->set(TW_NAME("flip_h"), drawn_left != left);
		} else if (Polygon2D *polygon = Object::cast_to<Polygon2D>(picture)) {
			const Vector2 scale = polygon->get_scale();
			polygon->set_scale(Vector2(left ? -std::abs(scale.x) : std::abs(scale.x), scale.y));
		}
	}
}

// A mirrored node hasn't turned round: its mark says which way it faces.
Vector2 godot::way_ahead_of(const Node2D &node) {
	return Vector2::from_angle(real_t(heading_2d(node))) * (faces_left(&node) ? -1 : 1);
}

Vector3 godot::way_ahead_of(const Node3D &node) {
	return -node.get_global_basis().get_column(2);
}

Vector2 godot::turned_with(const Node2D &node, const Vector2 &direction) {
	return node.get_global_transform().orthonormalized().basis_xform(direction);
}

Vector3 godot::turned_with(const Node3D &node, const Vector3 &direction) {
	return node.get_global_basis().orthonormalized().xform(direction);
}

void godot::turn_toward(Node3D *node, const Vector3 &direction, double weight) {
	if (direction.x == 0 && direction.z == 0) {
		return;
	}
	// It looks along its own -Z.
	const double wanted = std::atan2(-direction.x, -direction.z);
	const Vector3 now = node->get_global_rotation();
	const Vector3 turned(now.x, real_t(Math::lerp_angle(double(now.y), wanted, weight)), now.z);
	if (!turned.is_equal_approx(now)) {
		node->set_global_rotation(turned);
	}
}

static double wrapped(double angle) {
	return Math::wrapf(angle, -Math::PI, Math::PI);
}

// A node that is mirrored by itself looks along the other end of its x axis. One whose picture Set Gravity has turned
// upside down is mirrored as well, but from head to foot.
static Vector2 way_ahead(const Node2D &node, const Transform2D &own, const Vector2 &x_axis) {
	const bool is_mirrored = (own.determinant() < 0) != node.has_meta(TW_NAME("tarnwick_picture_turned"));
	return is_mirrored ? -x_axis : x_axis;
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
	return rotation + real_t(wrapped(way_ahead(node, own, own[0]).angle_to(under_parent)));
}

double godot::heading_2d(const Node2D &node) {
	return wrapped(way_ahead(node, node.get_transform(), node.get_global_transform()[0]).angle());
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
	const Vector2 ahead = way_ahead(*node, own, in_world[0]);
	const real_t turn = ahead.angle_to(direction) * real_t(weight);
	if (!Math::is_zero_approx(turn)) {
		node->set_rotation(rotation_to_look(*node, own, in_world, ahead.rotated(turn)));
	}
}
