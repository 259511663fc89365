#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>
#include <godot_cpp/variant/typed_array.hpp>

#include <map>

namespace godot {

class TileMapLayer : public Node2D {
	GDCLASS(TileMapLayer, Node2D)

	struct Cell {
		int32_t source_id;
		Vector2i atlas_coords;
		int32_t alternative_tile;
	};

	Ref<TileSet> tile_set;
	bool collision_enabled = true;
	std::map<Vector2i, Cell> cells;

protected:
	static void _bind_methods();

public:
	void set_tile_set(const Ref<TileSet> &p_tile_set);
	Ref<TileSet> get_tile_set() const { return tile_set; }
	// The cells as scenes hold them.
	void set_tile_map_data_from_array(const PackedByteArray &p_tile_map_layer_data);
	PackedByteArray get_tile_map_data_as_array() const;

	void set_cell(const Vector2i &p_coords, int32_t p_source_id = -1, const Vector2i &p_atlas_coords = Vector2i(-1, -1),
			int32_t p_alternative_tile = 0);
	void erase_cell(const Vector2i &p_coords) { set_cell(p_coords); }
	int32_t get_cell_source_id(const Vector2i &p_coords) const;
	Vector2i get_cell_atlas_coords(const Vector2i &p_coords) const;
	TileData *get_cell_tile_data(const Vector2i &p_coords) const;
	Rect2i get_used_rect() const;
	// Tiles are neither drawn nor solid here, so none of them is ever late.
	void update_internals() {}
	// Those that share a side with it.
	TypedArray<Vector2i> get_surrounding_cells(const Vector2i &p_coords);

	// The cells round them are fitted too. The terrain -1 digs.
	void set_cells_terrain_connect(const TypedArray<Vector2i> &p_cells, int32_t p_terrain_set, int32_t p_terrain,
			bool p_ignore_empty_terrains = true);
	void set_cells_terrain_path(const TypedArray<Vector2i> &p_path, int32_t p_terrain_set, int32_t p_terrain,
			bool p_ignore_empty_terrains = true);

	Vector2 map_to_local(const Vector2i &p_map_position) const;
	Vector2i local_to_map(const Vector2 &p_local_position) const;
};

} // namespace godot
