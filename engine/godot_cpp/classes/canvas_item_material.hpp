/*
 * A material type for canvas items, with no settings of its own.
 */
#pragma once

#include <godot_cpp/classes/material.hpp>

namespace godot {

class CanvasItemMaterial : public Material {
	GDCLASS(CanvasItemMaterial, Material)

protected:
	static void _bind_methods() {}
};

} // namespace godot
