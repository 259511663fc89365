/*
 * Places a mesh in the 3D world and lets the node replace the material of single surfaces. The
 * mesh is shared by reference, while the overrides belong to this node alone.
 */
#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/classes/mesh.hpp>

#include <map>

namespace godot {

class MeshInstance3D : public GeometryInstance3D {
	GDCLASS(MeshInstance3D, GeometryInstance3D)

	Ref<Mesh> mesh;
	// By surface.
	std::map<int32_t, Ref<Material>> overrides;

protected:
	static void _bind_methods();
	// These three offer the overrides as properties made up at run time, since their number
	// depends on the mesh.
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	void set_mesh(const Ref<Mesh> &p_mesh) { mesh = p_mesh; }
	Ref<Mesh> get_mesh() const { return mesh; }
	AABB get_aabb() const override { return mesh.is_valid() ? mesh->get_aabb() : AABB(); }

	// Counts the mesh's surfaces, not the entries in overrides; 0 without a mesh.
	int32_t get_surface_override_material_count() const { return mesh.is_valid() ? mesh->get_surface_count() : 0; }
	void set_surface_override_material(int32_t p_surface, const Ref<Material> &p_material);
	Ref<Material> get_surface_override_material(int32_t p_surface) const;
	// The node's override, else the surface's, else the mesh's own.
	Ref<Material> get_active_material(int32_t p_surface) const;
};

} // namespace godot
