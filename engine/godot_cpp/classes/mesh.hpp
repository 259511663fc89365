/*
 * Stores a mesh as a list of surfaces, each with its own primitive type, vertices, colours and
 * material. Callers name a surface by its index in that list, from 0 to get_surface_count() - 1.
 */
#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/packed_color_array.hpp>
#include <godot_cpp/variant/packed_vector3_array.hpp>

#include <vector>

namespace godot {

class Mesh : public Resource {
	GDCLASS(Mesh, Resource)

public:
	enum PrimitiveType : int {
		PRIMITIVE_POINTS = 0,
		PRIMITIVE_LINES = 1,
		PRIMITIVE_LINE_STRIP = 2,
		PRIMITIVE_TRIANGLES = 3,
		PRIMITIVE_TRIANGLE_STRIP = 4,
	};

	// Indexes into what surface_get_arrays returns: vertices at 0, colours at 3, in a list of 13.
	enum ArrayType : int {
		ARRAY_VERTEX = 0,
		ARRAY_COLOR = 3,
		ARRAY_MAX = 13,
	};

protected:
	struct Surface {
		PrimitiveType primitive;
		PackedVector3Array vertices;
		// Empty, or one for each vertex.
		PackedColorArray colors;
		Ref<Material> material;
	};

	std::vector<Surface> surfaces;

	static void _bind_methods();

public:
	// Virtual, so that a mesh with another source of geometry can give its own bounds.
	virtual AABB get_aabb() const;
	int32_t get_surface_count() const { return int32_t(surfaces.size()); }
	// One list for each of ArrayType; nil where the surface has none.
	Array surface_get_arrays(int32_t p_surf_idx) const;
	Ref<Material> surface_get_material(int32_t p_surf_idx) const;
};

} // namespace godot

VARIANT_ENUM_CAST(Mesh::PrimitiveType);
VARIANT_ENUM_CAST(Mesh::ArrayType);
