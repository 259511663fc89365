#pragma once

#include "base/name.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/light2d.hpp>
#include <godot_cpp/classes/light3d.hpp>

namespace godot {

// The light that a setting names. When it names none, a 2D light on or under the target comes before a 3D one.
template <typename Asker>
Node *find_light(const Asker &asker, const NodePath &path) {
	Node *flat = find_picked<Light2D>(asker, path);
	return flat ? flat : find_picked<Light3D>(asker, path);
}

inline const StringName &light_energy_name(const Node *light) {
	return Object::cast_to<Light2D>(light) ? TW_NAME("energy") : TW_NAME("light_energy");
}

} // namespace godot
