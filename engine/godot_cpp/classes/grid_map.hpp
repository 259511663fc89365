#pragma once

#include <godot_cpp/classes/mesh_library.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/vector3i.hpp>

#include <map>

namespace godot {

// Knows which piece stands in which cell. The pieces are neither drawn nor solid here.
class GridMap : public Node3D {
	GDCLASS(GridMap, Node3D)

	struct Cell {
		uint16_t item;
		uint8_t orientation;
	};

	Ref<MeshLibrary> mesh_library;
	Vector3 cell_size = Vector3(2, 2, 2);
	int64_t collision_layer = 1;
	int64_t collision_mask = 1;
	// By 16 bits of each of x, y and z.
	std::map<uint64_t, Cell> cells;

	// As it is saved.
	void set_data(const Dictionary &p_data);
	Dictionary get_data() const;

protected:
	static void _bind_methods();

public:
	static constexpr int INVALID_CELL_ITEM = -1;

	void set_mesh_library(const Ref<MeshLibrary> &p_mesh_library) { mesh_library = p_mesh_library; }
	Ref<MeshLibrary> get_mesh_library() const { return mesh_library; }
	void set_cell_size(const Vector3 &p_size);
	Vector3 get_cell_size() const { return cell_size; }

	void set_cell_item(const Vector3i &p_position, int32_t p_item, int32_t p_orientation = 0);
	int32_t get_cell_item(const Vector3i &p_position) const;
	int32_t get_cell_item_orientation(const Vector3i &p_position) const;
	int32_t get_orthogonal_index_from_basis(const Basis &p_basis) const;
	TypedArray<Vector3i> get_used_cells() const;
	Vector3i local_to_map(const Vector3 &p_local_position) const;
	Vector3 map_to_local(const Vector3i &p_map_position) const;
};

} // namespace godot
