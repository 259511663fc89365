/*
 * Reads a flat piece of ground out of a 2D or 3D collision shape, so that points and grid cells
 * can be laid on it by the same code. The size and the frame are copied once, and the other
 * methods work from that copy, so a shape that moves later needs a new one.
 */
#include "marked_ground.hpp"

#include "base/name.hpp"
#include "base/values.hpp"
#include "toolbox/nodes/class_search.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <cmath>

using namespace godot;

Node *godot::shape_of(Node *node) {
	return self_or_first_below(node, { "CollisionShape3D", "CollisionShape2D" });
}

static bool is_round(const Object *shape) {
	for (const char *kind :
			{ "CircleShape2D", "CapsuleShape2D", "SphereShape3D", "CylinderShape3D", "CapsuleShape3D" }) {
		if (shape->is_class(kind)) {
			return true;
		}
	}
	return false;
}

std::optional<MarkedGround> MarkedGround::of(Node *p_node) {
	MarkedGround area;
	area.shape_node = p_node && p_node->is_inside_tree() ? shape_of(p_node) : nullptr;
	const Object *shape = area.shape_node ? object_in(area.shape_node->get(TW_NAME("shape"))) : nullptr;
	if (!shape) {
		return std::nullopt;
	}
	if (shape->is_class("RectangleShape2D")) {
		area.half = Vector2(shape->get(TW_NAME("size"))) / 2;
	} else if (shape->is_class("BoxShape3D")) {
		const Vector3 size = shape->get(TW_NAME("size"));
		area.half = Vector2(size.x, size.z) / 2;
	} else if (is_round(shape)) {
		// Only the radius is read, so a capsule's height plays no part.
		area.half = Vector2(1, 1) * real_t(shape->get(TW_NAME("radius")));
		area.is_disc = true;
	} else {
		return std::nullopt;
	}

	if (const Node2D *flat = Object::cast_to<Node2D>(area.shape_node)) {
		area.is_2d = true;
		area.flat_frame = flat->get_global_transform();
		area.scale = area.flat_frame.get_scale();
	} else {
		area.frame = Object::cast_to<Node3D>(area.shape_node)->get_global_transform();
		const Vector3 scale = area.frame.basis.get_scale();
		area.scale = Vector2(scale.x, scale.z);
	}
	return area;
}

Variant MarkedGround::in_the_world(const Vector2 &p_point) const {
	// In 3D the point's y runs along the shape's z.
	return is_2d ? Variant(flat_frame.xform(p_point)) : Variant(frame.xform(Vector3(p_point.x, 0, p_point.y)));
}

// The cells of a grid never leave a rectangle, so only a disc is asked.
bool MarkedGround::has(const Vector2 &p_point) const {
	// For a radius of 0 the middle gives 0 / 0, which is not above 1, so it still counts as
	// inside.
	return !is_disc || !((p_point / half).length_squared() > 1);
}

MarkedGround::Cells MarkedGround::cells_along(Vector2::Axis p_axis, double p_size) const {
	// Cells of 16 in a shape scaled by 2 are 8 of its own units. The lower bound avoids dividing
	// by a scale of 0.
	const double size = p_size / MAX(std::abs(double(scale[p_axis])), 0.0001);
	// 14 cells of 16 px are 223.99998 px, once the shape was scaled.
	constexpr double rounding = 0.0001;
	const double count = std::floor(2.0 * half[p_axis] / size + rounding);
	// Not a number fails this comparison too, and gives one cell.
	return { count >= 1 ? count : 1, size };
}
