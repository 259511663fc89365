#pragma once

#include "designs.hpp"

#include <godot_cpp/classes/tile_map_layer.hpp>

namespace test {

// Squares of 16 pixels with one terrain, Wall. The x of a tile in its sheet says on which sides the wall goes on: 1
// right, 2 down, 4 left, 8 up. The tile at (0, 1) is floor.
inline godot::Ref<godot::TileSet> walls_and_floor() {
	const godot::Ref<godot::Resource> picture =
			resource("PlaceholderTexture2D", { { "size", godot::Vector2(16 * 16, 2 * 16) } });
	const godot::Ref<godot::Resource> sheet =
			resource("TileSetAtlasSource", { { "texture", picture }, { "0:1/0", 0 } });
	const char *const sides[] = { "right", "bottom", "left", "top" };
	for (int x = 0; x < 16; x++) {
		const auto set = [&](const godot::String &what, const godot::Variant &value) {
			sheet->set(godot::vformat("%d:0/0/%s", x, what), value);
		};
		set("terrain_set", 0);
		set("terrain", 0);
		set("custom_data_0", true);
		set("physics_layer_0/polygon_0/points", godot::PackedVector2Array({ { -8, -8 }, { 8, -8 }, { 0, 8 } }));
		for (int side = 0; side < 4; side++) {
			if (x >> side & 1) {
				set(godot::vformat("terrains_peering_bit/%s_side", sides[side]), 0);
			}
		}
	}
	return resource("TileSet",
			{ { "physics_layer_0/collision_layer", 1 }, { "terrain_set_0/mode", 2 },
					{ "terrain_set_0/terrain_0/name", "Wall" }, { "custom_data_layer_0/name", "blocks" },
					{ "custom_data_layer_0/type", godot::Variant::BOOL }, { "sources/0", sheet } });
}

// Rows between slashes, from (0, 0) on: a wall as the hex digit of its tile, a dot for floor, a blank for no tile.
inline godot::TileMapLayer *layer_of(const godot::String &p_rows) {
	godot::TileMapLayer *layer = memnew(godot::TileMapLayer);
	layer->set_name("Map");
	layer->set_tile_set(walls_and_floor());
	const godot::PackedStringArray rows = p_rows.split("/");
	for (int32_t y = 0; y < rows.size(); y++) {
		for (int32_t x = 0; x < rows[y].length(); x++) {
			const godot::String tile = rows[y].substr(x, 1);
			if (tile != " ") {
				layer->set_cell({ x, y }, 0,
						tile == "." ? godot::Vector2i(0, 1) : godot::Vector2i(int32_t(tile.hex_to_int()), 0));
			}
		}
	}
	return in_tree(layer);
}

inline godot::String rows_of(const godot::TileMapLayer *p_layer) {
	const godot::Vector2i end = p_layer->get_used_rect().get_end();
	godot::PackedStringArray rows;
	for (int32_t y = 0; y < end.y; y++) {
		godot::String row;
		for (int32_t x = 0; x < end.x; x++) {
			const godot::Vector2i tile = p_layer->get_cell_atlas_coords({ x, y });
			row += tile.y < 0 ? godot::String(" ") : tile.y == 1 ? godot::String(".") : godot::vformat("%x", tile.x);
		}
		rows.push_back(row);
	}
	return godot::String("/").join(rows);
}

} // namespace test
