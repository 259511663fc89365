#pragma once

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Whatever has health has one of the add-on's hurt boxes, which knows the machine and the variable that hold it. Null
// for a node without one, and for none.
inline Object *hurt_box_under(Node *node) {
	return node ? object_in(addon::bullets.call(TW_NAME("_hurt_box_of"), node)) : nullptr;
}

} // namespace godot
