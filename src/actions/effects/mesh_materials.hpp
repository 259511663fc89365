#pragma once

#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>

#include <vector>

namespace godot {

// What is drawn with a material for its surfaces. Sprites, labels and particles count only once they were given an
// override. Nothing for no node.
TypedArray<GeometryInstance3D> meshes_in(Node *node, bool with_children);

struct PaintedSurface {
	// Where a material for this node alone goes.
	StringName property;
	// What it is painted with now. Null for the engine's own white.
	Ref<Material> material;
};

std::vector<PaintedSurface> surfaces_of(GeometryInstance3D *geometry);

// Where the one material goes that paints all of a 2D or 3D node.
const StringName &material_property(const Object *part);

// The standard materials that draw the meshes, which from now on are theirs alone. A surface without any gets a new
// one, one with a shader is left out.
std::vector<Ref<BaseMaterial3D>> own_materials_of(const TypedArray<GeometryInstance3D> &meshes);
// Whether that would give any.
bool has_standard_material(GeometryInstance3D *mesh);

} // namespace godot
