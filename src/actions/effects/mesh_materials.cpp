/*
 * Finds out which materials paint a 3D node and gives the node copies of its own to change.
 * meshes_in collects the nodes, surfaces_of says for each which property paints it and with what,
 * and own_materials_of turns those into materials that belong to the node. A whole override is
 * looked up with value_underneath, so one that holds only for a while is not taken for the lasting
 * one.
 */
#include "mesh_materials.hpp"

#include "base/name.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/class_search.hpp"
#include "toolbox/nodes/own_resource.hpp"

#include <godot_cpp/classes/csg_primitive3d.hpp>
#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/multi_mesh.hpp>
#include <godot_cpp/classes/multi_mesh_instance3d.hpp>
#include <godot_cpp/classes/standard_material3d.hpp>

#include <algorithm>

using namespace godot;

// False for null, which meshes_in relies on when it is given no node.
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

// Of the shapes that make up one solid only the outermost is drawn, with the materials of them all.
static bool is_drawn(const Object *geometry) {
	const CSGShape3D *shape = Object::cast_to<CSGShape3D>(geometry);
	return !shape || shape->is_root_shape();
}

const StringName &godot::material_property(const Object *part) {
	return Object::cast_to<GeometryInstance3D>(part) && is_drawn(part) ? TW_NAME("material_override")
																	   : TW_NAME("material");
}

std::vector<PaintedSurface> godot::surfaces_of(GeometryInstance3D *geometry) {
	const Ref<Material> whole = value_underneath(geometry, TW_NAME("material_override"));
	// An override covers every surface, so it is the only entry. On a CSG shape inside another it
	// is not drawn, and the shape's own material is looked at instead.
	if (whole.is_valid() && is_drawn(geometry)) {
		return { { TW_NAME("material_override"), whole } };
	}
	if (Object::cast_to<CSGPrimitive3D>(geometry)) {
		// Gives an entry even when the material is null, so that a bare primitive can still be
		// given one.
		return { { TW_NAME("material"), value_underneath(geometry, TW_NAME("material")) } };
	}
	std::vector<PaintedSurface> surfaces;
	if (const MeshInstance3D *instance = Object::cast_to<MeshInstance3D>(geometry)) {
		const int32_t count = instance->get_mesh().is_valid() ? instance->get_surface_override_material_count() : 0;
		for (int32_t i = 0; i < count; i++) {
			const StringName property = vformat("surface_material_override/%d", i);
			// The override slot is named even when the material comes from the mesh: a copy put
			// there leaves a mesh that other nodes share as it was.
			const Ref<Material> own = instance->get(property);
			surfaces.push_back({ property, own.is_valid() ? own : instance->get_mesh()->surface_get_material(i) });
		}
	} else if (const MultiMeshInstance3D *crowd = Object::cast_to<MultiMeshInstance3D>(geometry)) {
		const Ref<MultiMesh> copies = crowd->get_multimesh();
		const Ref<Mesh> mesh = copies.is_valid() ? copies->get_mesh() : Ref<Mesh>();
		// There is one override for all surfaces. Of several it would paint some with what belongs to another.
		if (mesh.is_valid() && mesh->get_surface_count() == 1) {
			surfaces.push_back({ TW_NAME("material_override"), mesh->surface_get_material(0) });
		}
	}
	return surfaces;
}

// What a shader draws has no such colours.
static bool takes_standard_material(const PaintedSurface &surface) {
	return surface.material.is_null() || Object::cast_to<BaseMaterial3D>(surface.material.ptr());
}

std::vector<Ref<BaseMaterial3D>> godot::own_materials_of(const TypedArray<GeometryInstance3D> &meshes) {
	std::vector<Ref<BaseMaterial3D>> materials;
	for (int64_t i = 0; i < meshes.size(); i++) {
		GeometryInstance3D *mesh = Object::cast_to<GeometryInstance3D>(meshes[i]);
		std::vector<PaintedSurface> surfaces = surfaces_of(mesh);
		const Ref<Material> shown = mesh->get_material_override();
		// Added to the lasting ones and not in their place, so that a change is seen now and also
		// once this override has ended.
		if (shown.is_valid() && value_underneath(mesh, TW_NAME("material_override")) != Variant(shown)) {
			// For a while only, but it is the one that is seen.
			surfaces.push_back({ TW_NAME("material_override"), shown });
		}
		for (const PaintedSurface &surface : surfaces) {
			if (!takes_standard_material(surface)) {
				continue;
			}
			Ref<Material> used = surface.material;
			// An unpainted surface has nothing to copy, so a new material is the starting point.
			if (used.is_null()) {
				Ref<StandardMaterial3D> plain;
				plain.instantiate();
				used = plain;
			}
			const Ref<BaseMaterial3D> own = own_resource(mesh, surface.property, used, TW_NAME("tarnwick_own_copy"));
			if (own.is_valid()) {
				// A mesh can give several materials or none, so the result does not run in step
				// with the list of meshes.
				materials.push_back(own);
			}
		}
	}
	return materials;
}

bool godot::has_standard_material(GeometryInstance3D *mesh) {
	const std::vector<PaintedSurface> surfaces = surfaces_of(mesh);
	// Looks without making copies. A null material counts, since own_materials_of would make one
	// for it. No surfaces at all gives false.
	return std::any_of(surfaces.begin(), surfaces.end(), takes_standard_material);
}
