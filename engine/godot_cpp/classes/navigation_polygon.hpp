/*
 * Stores walkable ground in 2D as shared vertices and polygons that refer to them by index, next
 * to the outlines. Reordering the vertices without rewriting the polygons would change every shape
 * that uses a moved one.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/packed_int32_array.hpp>
#include <godot_cpp/variant/packed_vector2_array.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot {

class NavigationPolygon : public Resource {
	GDCLASS(NavigationPolygon, Resource)

	PackedVector2Array vertices;
	TypedArray<PackedInt32Array> polygons;
	// What the polygons were made from, for the editor.
	TypedArray<PackedVector2Array> outlines;

protected:
	static void _bind_methods();

public:
	void set_vertices(const PackedVector2Array &p_vertices);
	PackedVector2Array get_vertices() const { return vertices; }
	void set_polygons(const TypedArray<PackedInt32Array> &p_polygons);
	TypedArray<PackedInt32Array> get_polygons() const { return polygons; }
};

} // namespace godot
