#pragma once

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/rect2.hpp>

namespace godot {

// The box in the world that holds all shapes of a body or an area, but for disabled ones. False when there are none.
bool find_bounds(CollisionObject2D &object, Rect2 &r_bounds);
bool find_bounds(CollisionObject3D &object, AABB &r_bounds);

} // namespace godot
