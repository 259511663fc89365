#include "mesh_materials.hpp"

#include "class_search.hpp"

#include "base/name.hpp"
#include "toolbox/nodes/own_resource.hpp"

#include <godot_cpp/classes/csg_shape3d.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

using namespace godot;

static bool carries_mesh(Object *node) {
	const GeometryInstance3D *geometry = Object::cast_to<GeometryInstance3D>(node);
	return geometry &&
			(Object::cast_to<MeshInstance3D>(node) || Object::cast_to<CSGShape3D>(node) ||
					Object::cast_to<MultiMeshInstance3D>(node) || geometry->get_material_override().is_valid());
}

TypedArray<GeometryInstance3D> godot::meshes_in(Node *node, bool with_children) {
	TypedArray<GeometryInstance3D> meshes;
	if (carries_mesh(node)) {
		meshes.push_back(node);
	}
	const TypedArray<Node> below = node && with_children ? all_below(node, "GeometryInstance3D") : TypedArray<Node>();
	for (int64_t i = 0; i < below.size(); i++) {
		if (carries_mesh(below[i])) {
			meshes.push_back(below[i]);
		}
	}
	return meshes;
}

// Gives the function what each surface is drawn with, unless that is a shader, and the property that overrides it.
template <typename F>
static void each_standard_material(GeometryInstance3D *geometry, F visit) {
	const auto offer = [&](const StringName &property, const Ref<Material> &used) {
		if (used.is_null() || Object::cast_to<BaseMaterial3D>(used.ptr())) {
			visit(property, used);
		}
	};
	const Ref<Material> whole = geometry->get_material_override();
	const MeshInstance3D *mesh = Object::cast_to<MeshInstance3D>(geometry);
	if (whole.is_valid() || !mesh) {
		offer(TW_NAME("material_override"),
				whole.is_valid() ? whole : Ref<Material>(geometry->get(TW_NAME("material"))));
		return;
	}
	const int32_t surfaces = mesh->get_mesh().is_valid() ? mesh->get_surface_override_material_count() : 0;
	for (int32_t surface = 0; surface < surfaces; surface++) {
		offer(vformat("surface_material_override/%d", surface), mesh->get_active_material(surface));
	}
}

std::vector<Ref<BaseMaterial3D>> godot::own_materials_of(const TypedArray<GeometryInstance3D> &meshes) {
	std::vector<Ref<BaseMaterial3D>> materials;
	for (int64_t i = 0; i < meshes.size(); i++) {
		GeometryInstance3D *mesh = Object::cast_to<GeometryInstance3D>(meshes[i]);
		each_standard_material(mesh, [&](const StringName &property, Ref<Material> used) {
			if (used.is_null()) {
				Ref<StandardMaterial3D> plain;
				plain.instantiate();
				used = plain;
			}
			const Ref<BaseMaterial3D> own = own_resource(mesh, property, used, TW_NAME("tarnwick_own_copy"));
			if (own.is_valid()) {
				materials.push_back(own);
			}
		});
	}
	return materials;
}

bool godot::has_standard_material(GeometryInstance3D *mesh) {
	bool has_any = false;
	each_standard_material(mesh, [&](const StringName &, const Ref<Material> &) { has_any = true; });
	return has_any;
}
