#pragma once

#include "base/nodes.hpp"
#include "base/places.hpp"

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

// Calls `then` with an object as what it is, one of two classes that answer to the same names in 2D and in 3D, so that
// what is done with them is written once. False for any other object, and for none.
//     with_2d_or_3d<Area2D, Area3D>(node, [&](auto &area) { area.set_monitoring(true); });
template <typename In2D, typename In3D, typename F>
bool with_2d_or_3d(Object *object, F then) {
	if (In2D *flat = as_class<In2D>(object)) {
		then(*flat);
		return true;
	}
	if (In3D *solid = as_class<In3D>(object)) {
		then(*solid);
		return true;
	}
	return false;
}

// What a node of the class is placed and moved with.
template <typename N>
constexpr bool is_flat = std::is_base_of_v<Node2D, N>;
template <typename N>
using VectorOf = std::conditional_t<is_flat<N>, Vector2, Vector3>;

// What is no distance to speak of: a pixel, or 5 cm.
template <typename N>
constexpr real_t a_little = is_flat<N> ? 1 : 0.05;

// A place or a direction that may have been given for the other world.
template <typename N>
VectorOf<N> as_vector_of(const N &, const Variant &value) {
	if constexpr (is_flat<N>) {
		return as_vector2(value);
	} else {
		return as_vector3(value);
	}
}

} // namespace godot
