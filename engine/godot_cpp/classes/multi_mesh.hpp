/*
 * Holds one mesh and a transform for each of its many instances, so that they can be drawn
 * together. The instance count is the length of the vector, so set_instance_count has to come
 * before transforms are written.
 */
#pragma once

#include <godot_cpp/classes/mesh.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/transform3d.hpp>

#include <vector>

namespace godot {

class MultiMesh : public Resource {
	GDCLASS(MultiMesh, Resource)

public:
	enum TransformFormat : int {
		TRANSFORM_2D = 0,
		TRANSFORM_3D = 1,
	};

private:
	Ref<Mesh> mesh;
	TransformFormat transform_format = TRANSFORM_2D;
	// One type serves both formats; transform_format tells how they are meant.
	std::vector<Transform3D> instances;
	// -1 stands for all instances; this limits what is shown without changing how many are stored.
	int32_t visible_instance_count = -1;

protected:
	static void _bind_methods();

public:
	void set_mesh(const Ref<Mesh> &p_mesh) { mesh = p_mesh; }
	Ref<Mesh> get_mesh() const { return mesh; }
	void set_transform_format(TransformFormat p_format);
	TransformFormat get_transform_format() const { return transform_format; }
	void set_instance_count(int32_t p_count);
	int32_t get_instance_count() const { return int32_t(instances.size()); }
	void set_visible_instance_count(int32_t p_count);
	int32_t get_visible_instance_count() const { return visible_instance_count; }
	void set_instance_transform(int32_t p_instance, const Transform3D &p_transform);
	Transform3D get_instance_transform(int32_t p_instance) const;
};

} // namespace godot

VARIANT_ENUM_CAST(MultiMesh::TransformFormat);
