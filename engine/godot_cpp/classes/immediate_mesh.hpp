#pragma once

#include <godot_cpp/classes/mesh.hpp>

namespace godot {

// A mesh that is drawn anew whenever it changes, one vertex after another.
class ImmediateMesh : public Mesh {
	GDCLASS(ImmediateMesh, Mesh)

	Surface made;
	Color color = Color(1, 1, 1, 1);
	bool is_making = false;
	bool uses_colors = false;

protected:
	static void _bind_methods();

public:
	void surface_begin(PrimitiveType p_primitive, const Ref<Material> &p_material = Ref<Material>());
	void surface_set_color(const Color &p_color);
	void surface_add_vertex(const Vector3 &p_vertex);
	void surface_end();
	void clear_surfaces();
};

} // namespace godot
