/*
 * Describes a grid of tiles and holds the sources that its tiles come from. The grid's shape,
 * layout, offset axis and cell size are the ground for turning cells into places and back. Sources
 * are found by id and custom data layers by index or name, while other saved settings stay under
 * their saved names, and layer counts are worked out from those names. The engine's own classes
 * can also ask for cell geometry in whole eighths of a tile.
 */
#pragma once

#include <godot_cpp/classes/tile_set_source.hpp>

#include <map>
#include <vector>

namespace godot {

class TileSet : public Resource {
	GDCLASS(TileSet, Resource)

public:
	enum TileShape : int {
		TILE_SHAPE_SQUARE = 0,
		TILE_SHAPE_ISOMETRIC = 1,
		TILE_SHAPE_HALF_OFFSET_SQUARE = 2,
		TILE_SHAPE_HEXAGON = 3,
	};

	enum TileLayout : int {
		TILE_LAYOUT_STACKED = 0,
		TILE_LAYOUT_STACKED_OFFSET = 1,
		TILE_LAYOUT_STAIRS_RIGHT = 2,
		TILE_LAYOUT_STAIRS_DOWN = 3,
		TILE_LAYOUT_DIAMOND_RIGHT = 4,
		TILE_LAYOUT_DIAMOND_DOWN = 5,
	};

	enum TileOffsetAxis : int {
		TILE_OFFSET_AXIS_HORIZONTAL = 0,
		TILE_OFFSET_AXIS_VERTICAL = 1,
	};

	enum TerrainMode : int {
		TERRAIN_MODE_MATCH_CORNERS_AND_SIDES = 0,
		TERRAIN_MODE_MATCH_CORNERS = 1,
		TERRAIN_MODE_MATCH_SIDES = 2,
	};

private:
	struct CustomDataLayer {
		String name;
		Variant::Type type = Variant::NIL;
	};

	// These four describe the grid together. Until something is loaded it has square cells of 16
	// by 16.
	TileShape tile_shape = TILE_SHAPE_SQUARE;
	TileLayout tile_layout = TILE_LAYOUT_STACKED;
	TileOffsetAxis tile_offset_axis = TILE_OFFSET_AXIS_HORIZONTAL;
	Vector2i tile_size = Vector2i(16, 16);
	std::vector<CustomDataLayer> custom_data_layers;
	// Sorted by id. Ids may have gaps, so a source is looked up by key and never by its position.
	std::map<int32_t, Ref<TileSetSource>> sources;
	// As they are saved: physics, navigation and terrain layers and the like.
	HashMap<StringName, Variant> others;

	void set_source(int32_t p_source_id, const Ref<TileSetSource> &p_source);
	// No field holds these counts. They come from a name's start, as physics_layer_ in
	// physics_layer_0.
	int32_t count_saved(const String &p_start) const;

protected:
	static void _bind_methods();
	// This and the next two belong together: a name that is taken here must also be given back and
	// listed, or it is lost on saving.
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	Vector2i get_tile_size() const { return tile_size; }
	int32_t get_custom_data_layers_count() const { return int32_t(custom_data_layers.size()); }
	int32_t get_custom_data_layer_by_name(const String &p_layer_name) const;
	// Relies on the lookup giving a negative index for an unknown name, since 0 is a real layer.
	bool has_custom_data_layer_by_name(const String &p_layer_name) const {
		return get_custom_data_layer_by_name(p_layer_name) >= 0;
	}
	String get_custom_data_layer_name(int32_t p_layer_index) const;
	Variant::Type get_custom_data_layer_type(int32_t p_layer_index) const;
	bool has_source(int32_t p_source_id) const { return sources.count(p_source_id) > 0; }
	Ref<TileSetSource> get_source(int32_t p_source_id) const;

	int32_t get_physics_layers_count() const { return count_saved("physics_layer_"); }
	int32_t get_terrain_sets_count() const { return count_saved("terrain_set_"); }
	TerrainMode get_terrain_set_mode(int32_t p_terrain_set) const;
	int32_t get_terrains_count(int32_t p_terrain_set) const;
	String get_terrain_name(int32_t p_terrain_set, int32_t p_terrain_index) const;

	// For the engine's own classes. In eighths of a tile every centre, side and corner lies on whole numbers.
	struct Edge {
		// Half a tile is 4 eighths and a quarter is 2, so places can be compared exactly, where
		// floats could miss each other by a rounding.
		String name;
		bool is_side;
		Vector2i offset;
	};
	// The middles of a cell's sides and its corners, clockwise from the right.
	std::vector<Edge> get_edges() const;
	// Uses the same unit as Edge::offset, so the two can be added as they are.
	Vector2i get_centre_in_eighths(const Vector2i &p_cell) const;
	Vector2i get_cell_at_eighths(const Vector2i &p_place) const;
	// The map itself and not a copy, so the reference must not outlive the set.
	const std::map<int32_t, Ref<TileSetSource>> &get_sources() const { return sources; }
	// The cell's centre, and the cell that a place lies in.
	Vector2 map_to_local(const Vector2i &p_map_position) const;
	Vector2i local_to_map(const Vector2 &p_local_position) const;

	// Sources are counted and may outlive the set, while an atlas source holds only a bare pointer
	// to it.
	~TileSet() override;
};

} // namespace godot

VARIANT_ENUM_CAST(TileSet::TerrainMode);
VARIANT_ENUM_CAST(TileSet::TileShape);
VARIANT_ENUM_CAST(TileSet::TileLayout);
VARIANT_ENUM_CAST(TileSet::TileOffsetAxis);
