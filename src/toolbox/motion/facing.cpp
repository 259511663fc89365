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
