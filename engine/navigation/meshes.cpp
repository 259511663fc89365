/*
 * Keeps the vertices and polygon index lists of the two mesh resources. Replacing either one emits
 * the changed signal, which a region node listens to so that its map is marked stale. The setters
 * store what they get and check no index against the vertices; RegionNode::collect() does that
 * when it reads both.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/navigation_mesh.hpp>
#include <godot_cpp/classes/navigation_polygon.hpp>

namespace godot {

void NavigationPolygon::set_vertices(const PackedVector2Array &p_vertices) {
	vertices = p_vertices;
	emit_changed();
}

// Each inner array lists the corners of one polygon as indices into vertices. As nothing is
// checked here, the polygons may be set before the vertices they point to.
void NavigationPolygon::set_polygons(const TypedArray<PackedInt32Array> &p_polygons) {
	polygons = p_polygons;
	emit_changed();
}

void NavigationPolygon::_bind_methods() {
	Binder<NavigationPolygon> bind;
	bind.property("vertices", &NavigationPolygon::set_vertices, &NavigationPolygon::get_vertices);
	bind.property("polygons", "_set_polygons", &NavigationPolygon::set_polygons, "_get_polygons",
			&NavigationPolygon::get_polygons);
	bind.field("outlines", "_set_outlines", "_get_outlines", &NavigationPolygon::outlines);
}

void NavigationMesh::set_vertices(const PackedVector3Array &p_vertices) {
	vertices = p_vertices;
	emit_changed();
}

void NavigationMesh::set_polygons(const TypedArray<PackedInt32Array> &p_polygons) {
	polygons = p_polygons;
	emit_changed();
}

void NavigationMesh::_bind_methods() {
	Binder<NavigationMesh> bind;
	bind.property("vertices", &NavigationMesh::set_vertices, &NavigationMesh::get_vertices);
	bind.property(
			"polygons", "_set_polygons", &NavigationMesh::set_polygons, "_get_polygons", &NavigationMesh::get_polygons);
}

} // namespace godot
