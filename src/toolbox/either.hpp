#pragma once

#include <godot_cpp/core/object.hpp>

namespace godot {

// Calls `then` with an object as what it is, one of two classes that answer to the same names in 2D and in 3D, so that
// what is done with them is written once. False for any other object, and for none.
//     with_either<Area2D, Area3D>(node, [&](auto &area) { area.set_monitoring(true); });
template <typename In2D, typename In3D, typename F>
bool with_either(Object *object, F then) {
	if (In2D *flat = Object::cast_to<In2D>(object)) {
		then(*flat);
		return true;
	}
	if (In3D *solid = Object::cast_to<In3D>(object)) {
		then(*solid);
		return true;
	}
	return false;
}

} // namespace godot
