#include <core/bind.hpp>

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>

#include <utility>

namespace godot {

AABB Mesh::get_aabb() const {
	AABB box;
	bool has_box = false;
	for (const Surface &surface : surfaces) {
		for (const Vector3 &vertex : surface.vertices) {
			if (has_box) {
				box.expand_to(vertex);
			} else {
				box.position = vertex;
				has_box = true;
			}
		}
	}
	return box;
}

Array Mesh::surface_get_arrays(int32_t p_surf_idx) const {
	ERR_FAIL_INDEX_V(p_surf_idx, get_surface_count(), Array());
	const Surface &surface = surfaces[size_t(p_surf_idx)];
	Array arrays;
	arrays.resize(ARRAY_MAX);
	arrays[ARRAY_VERTEX] = surface.vertices;
	if (!surface.colors.is_empty()) {
		arrays[ARRAY_COLOR] = surface.colors;
	}
	return arrays;
}

Ref<Material> Mesh::surface_get_material(int32_t p_surf_idx) const {
	ERR_FAIL_INDEX_V(p_surf_idx, get_surface_count(), Ref<Material>());
	return surfaces[size_t(p_surf_idx)].material;
}

Mesh::PrimitiveType Mesh::surface_get_primitive_type(int32_t p_surf_idx) const {
	ERR_FAIL_INDEX_V(p_surf_idx, get_surface_count(), PRIMITIVE_POINTS);
	return surfaces[size_t(p_surf_idx)].primitive;
}

void Mesh::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_aabb"), &Mesh::get_aabb);
	ClassDB::bind_method(D_METHOD("get_surface_count"), &Mesh::get_surface_count);
	ClassDB::bind_method(D_METHOD("surface_get_arrays", "surf_idx"), &Mesh::surface_get_arrays);
	ClassDB::bind_method(D_METHOD("surface_get_material", "surf_idx"), &Mesh::surface_get_material);

	BIND_ENUM_CONSTANT(PRIMITIVE_POINTS);
	BIND_ENUM_CONSTANT(PRIMITIVE_LINES);
	BIND_ENUM_CONSTANT(PRIMITIVE_LINE_STRIP);
	BIND_ENUM_CONSTANT(PRIMITIVE_TRIANGLES);
	BIND_ENUM_CONSTANT(PRIMITIVE_TRIANGLE_STRIP);
	BIND_ENUM_CONSTANT(ARRAY_VERTEX);
	BIND_ENUM_CONSTANT(ARRAY_COLOR);
	BIND_ENUM_CONSTANT(ARRAY_MAX);
}

// From lists.

void ArrayMesh::add_surface_from_arrays(PrimitiveType p_primitive, const Array &p_arrays) {
	ERR_FAIL_COND(p_arrays.size() != ARRAY_MAX);
	surfaces.push_back({ p_primitive, p_arrays[ARRAY_VERTEX], p_arrays[ARRAY_COLOR], Ref<Material>() });
	emit_changed();
}

void ArrayMesh::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("add_surface_from_arrays", "primitive", "arrays"), &ArrayMesh::add_surface_from_arrays);
}

// Vertex by vertex.

void ImmediateMesh::surface_begin(PrimitiveType p_primitive, const Ref<Material> &p_material) {
	ERR_FAIL_COND_MSG(is_making, "Already creating a new surface.");
	made = Surface{ p_primitive, PackedVector3Array(), PackedColorArray(), p_material };
	is_making = true;
}

void ImmediateMesh::surface_set_color(const Color &p_color) {
	ERR_FAIL_COND_MSG(!is_making, "Not creating any surface. Use surface_begin() to do it.");
	if (!uses_colors) {
		// Those that came before had none of their own.
		made.colors.resize(made.vertices.size());
		made.colors.fill(p_color);
		uses_colors = true;
	}
	color = p_color;
}

void ImmediateMesh::surface_add_vertex(const Vector3 &p_vertex) {
	ERR_FAIL_COND_MSG(!is_making, "Not creating any surface. Use surface_begin() to do it.");
	made.vertices.push_back(p_vertex);
	if (uses_colors) {
		made.colors.push_back(color);
	}
}

void ImmediateMesh::surface_end() {
	ERR_FAIL_COND_MSG(!is_making, "Not creating any surface. Use surface_begin() to do it.");
	ERR_FAIL_COND_MSG(made.vertices.is_empty(), "No vertices were added, surface can't be created.");
	surfaces.push_back(std::exchange(made, Surface()));
	is_making = false;
	uses_colors = false;
}

void ImmediateMesh::clear_surfaces() {
	surfaces.clear();
	is_making = false;
	uses_colors = false;
}

void ImmediateMesh::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("surface_begin", "primitive", "material"), &ImmediateMesh::surface_begin, DEFVAL(Ref<Material>()));
	ClassDB::bind_method(D_METHOD("surface_set_color", "color"), &ImmediateMesh::surface_set_color);
	ClassDB::bind_method(D_METHOD("surface_add_vertex", "vertex"), &ImmediateMesh::surface_add_vertex);
	ClassDB::bind_method(D_METHOD("surface_end"), &ImmediateMesh::surface_end);
	ClassDB::bind_method(D_METHOD("clear_surfaces"), &ImmediateMesh::clear_surfaces);
}

// In the world.

void VisualInstance3D::_bind_methods() {}

void GeometryInstance3D::_bind_methods() {
	Binder<GeometryInstance3D> bind;
	bind.property("material_override", &GeometryInstance3D::set_material_override,
			&GeometryInstance3D::get_material_override, PROPERTY_HINT_RESOURCE_TYPE, "BaseMaterial3D,ShaderMaterial");
	bind.property("cast_shadow", "set_cast_shadows_setting", &GeometryInstance3D::set_cast_shadows_setting,
			"get_cast_shadows_setting", &GeometryInstance3D::get_cast_shadows_setting, PROPERTY_HINT_ENUM,
			"Off,On,Double-Sided,Shadows Only");

	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_OFF);
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_ON);
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_DOUBLE_SIDED);
	BIND_ENUM_CONSTANT(SHADOW_CASTING_SETTING_SHADOWS_ONLY);
}

void MeshInstance3D::_bind_methods() {
	Binder<MeshInstance3D>().property("mesh", &MeshInstance3D::set_mesh, &MeshInstance3D::get_mesh);
}

} // namespace godot
