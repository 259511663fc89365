/*
 * Joins the boxes of a collision object's enabled shapes into one in the world, with one template
 * for 2D and 3D that picks find_box() by the kind of shape. Where no shape yields a box, the
 * caller's is left as it was.
 */
#include "bounds.hpp"

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/shape3d.hpp>

using namespace godot;

static bool find_box(const Ref<Shape2D> &shape, Rect2 &r_box) {
	r_box = shape->get_rect();
	return true;
}

// Of a shape in 3D only its outline tells how big it is.
static bool find_box(const Ref<Shape3D> &shape, AABB &r_box) {
	const Ref<ArrayMesh> outline = shape->get_debug_mesh();
	r_box = outline.is_valid() ? outline->get_aabb() : AABB();
	return outline.is_valid();
}

template <typename CollisionObject, typename Box>
static bool join_boxes(CollisionObject &object, Box &r_bounds) {
	bool found = false;
	for (const int32_t owner : object.get_shape_owners()) {
		if (object.is_shape_owner_disabled(owner)) {
			continue;
		}
		const auto placed = object.get_global_transform() * object.shape_owner_get_transform(owner);
		for (int32_t i = 0; i < object.shape_owner_get_shape_count(owner); i++) {
			const auto shape = object.shape_owner_get_shape(owner, i);
			Box box;
			if (shape.is_valid() && find_box(shape, box)) {
				// A turned box comes out as the upright one around it.
				box = placed.xform(box);
				// The first box replaces whatever the caller passed: merged with an empty one at
				// 0, a box from 2 to 3 would reach from 0 to 3.
				r_bounds = found ? r_bounds.merge(box) : box;
				found = true;
			}
		}
	}
	return found;
}

bool godot::find_bounds(CollisionObject2D &object, Rect2 &r_bounds) {
	return join_boxes(object, r_bounds);
}

bool godot::find_bounds(CollisionObject3D &object, AABB &r_bounds) {
	return join_boxes(object, r_bounds);
}
