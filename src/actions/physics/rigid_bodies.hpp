#pragma once

#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

namespace godot {

// Calls `then` with a node as the rigid body that it is. False for any other node, and for none.
template <typename F>
bool with_rigid_body(Object *node, F then) {
	return with_2d_or_3d<RigidBody2D, RigidBody3D>(node, then);
}

inline bool is_rigid_body(Object *node) {
	return with_rigid_body(node, [](auto &) {});
}

} // namespace godot
