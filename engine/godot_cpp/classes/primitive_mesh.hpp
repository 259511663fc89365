#pragma once

#include <godot_cpp/classes/mesh.hpp>

namespace godot {

// One surface, of which the size and the material are kept, but no vertices.
class PrimitiveMesh : public Mesh {
	GDCLASS(PrimitiveMesh, Mesh)

protected:
	static void _bind_methods();

public:
	void set_material(const Ref<Material> &p_material) { surfaces[0].material = p_material; }
	Ref<Material> get_material() const { return surfaces[0].material; }

	PrimitiveMesh() { surfaces.push_back({ PRIMITIVE_TRIANGLES, {}, {}, {} }); }
};

} // namespace godot
