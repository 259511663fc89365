/*
 * Stores walkable ground in 3D as shared vertices and polygons that refer to them by index. With
 * four corners in vertices, a square is the one polygon [0, 1, 2, 3].
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/packed_int32_array.hpp>
#include <godot_cpp/variant/packed_vector3_array.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

class NavigationMesh : public Resource {
	GDCLASS(NavigationMesh, Resource)

	PackedVector3Array vertices;
	TypedArray<PackedInt32Array> polygons;

protected:
	static void _bind_methods();

public:
	void set_vertices(const PackedVector3Array &p_vertices);
	PackedVector3Array get_vertices() const { return vertices; }
	void set_polygons(const TypedArray<PackedInt32Array> &p_polygons);
	TypedArray<PackedInt32Array> get_polygons() const { return polygons; }
};

} // namespace godot
