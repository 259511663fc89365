/*
 * Checks the actions that read, set and paint tiles and grid pieces, mostly by drawing a small map
 * from text, running one action on it and reading the map back as text. layer_of() and rows_of()
 * are the two halves of this, with a space for an empty cell and / between rows. The pointer is
 * put in place before an action that picks its cell with the mouse.
 */
#include "support/kind_tables.hpp"
#include "support/pointer.hpp"
#include "support/terrain_tiles.hpp"

#include <godot_cpp/classes/grid_map.hpp>

using namespace godot;
using namespace test;

static GridMap *grid_with_stairs() {
	// Naming item 3 creates it in the library and leaves 0 to 2 missing, which the piece 0 warning
	// relies on.
	const Ref<Resource> pieces = resource("MeshLibrary", { { "item/3/name", "Stairs" } });
	return Object::cast_to<GridMap>(in_tree(node("GridMap", "Grid", { { "mesh_library", pieces } })));
}

TEST("the tile kinds say what they do and what is wrong") {
	const NodePath map = layer_of("0.")->get_path(), grid = grid_with_stairs()->get_path(), nothing("../Nothing");
	expect_captions({
			{ "TWGetCellAction", { { "cell_offset", Vector2i(0, 1) } }, "Look at the tile under it" },
			{ "TWSetCellAction", { { "at", 1 }, { "tile_in_the_sheet", Vector2i(2, 1) } },
					"Put tile 2, 1 down under the mouse" },
			{ "TWGridMapCellAction", { { "piece", 3 } }, "Set item 3 in the grid cell" },
			{ "TWPaintTerrainAction", { { "at", 3 } }, "Pick the cells to paint" },
			{ "TWPaintTerrainAction",
					{ { "erase", true }, { "terrain_set", 1 }, { "layer_path", NodePath("../Map") }, { "at", 2 } },
					"Dig out the terrain of set 1 on Map at cell 0, 0" },
	});
	// Source 1 << 32 would become 0 if cut to 32 bits and could pass for another sheet, so the
	// whole number has to be refused.
	expect_warnings({
			{ "TWGetCellAction", {}, "Get Cell on Machine: Owner is not a TileMapLayer." },
			{ "TWGetCellAction", { { "layer_path", map } }, "Get Cell on Machine: Owner" },
			{ "TWGetCellAction",
					{ { "layer_path", map }, { "data_name", "ice" }, { "store_in", "it" }, { "run_mode", 1 } },
					"Get Cell on Machine: Map's tile set has no custom data called \"ice\", so it is always left empty. Its custom data is blocks.",
					"Node2D", { { "it", Variant() } }, false },
			{ "TWSetCellAction", { { "layer_path", map }, { "at_node_path", nothing } },
					"Set Cell on Machine: there is no node at At Node" },
			{ "TWSetCellAction", {}, "Set Cell on Machine: Owner has no tile set,", "TileMapLayer" },
			{ "TWSetCellAction", { { "layer_path", map }, { "source", int64_t(1) << 32 } },
					"Set Cell on Machine: Map's tile set has no tile sheet 4294967296,", "Node2D" },
			{ "TWSetCellAction", { { "layer_path", map }, { "tile_in_the_sheet", Vector2i(5, 5) } },
					"Set Cell on Machine: Map's tile sheet has no tile at 5, 5,", "Node2D" },
			{ "TWSetCellAction", { { "layer_path", map }, { "alternative", 2 } },
					"Set Cell on Machine: the tile at 0, 0 has no alternative 2,", "Node2D" },
			{ "TWGridMapCellAction", { { "grid_path", nothing } },
					"Grid Map Cell on Machine: there is no GridMap here." },
			{ "TWGridMapCellAction", {}, "Grid Map Cell on Machine: Owner has no MeshLibrary", "GridMap" },
			{ "TWGridMapCellAction", { { "grid_path", grid } },
					"Grid Map Cell on Machine: Grid's MeshLibrary has no piece 0,", "Node3D" },
			{ "TWPaintTerrainAction", {}, "Paint Terrain on Machine: Owner's tile set has no terrains",
					"TileMapLayer" },
			{ "TWPaintTerrainAction", { { "layer_path", map }, { "terrain_set", 1 } },
					"Paint Terrain on Machine: Map has no terrain set 1. It has 1," },
			{ "TWPaintTerrainAction", { { "layer_path", map }, { "terrain", 1 } },
					"Paint Terrain on Machine: terrain set 0 of Map has no terrain 1. Its terrains are 0 Wall." },
			{ "TWPaintTerrainAction", { { "layer_path", map }, { "at", 3 } },
					"Paint Terrain on Machine: Cells is empty" },
			{ "TWPaintTerrainAction",
					{ { "layer_path", map }, { "at", 3 }, { "cells", Array::make("1, 0", "1, 2.5") } },
					"Paint Terrain on Machine: Cells holds 1, 2.5, which" },
	});
	// None of the refused actions may have touched the map.
	CHECK_EQ(rows_of(Object::cast_to<TileMapLayer>(tree()->get_root()->get_node_or_null(map))), String("0."));
}

TEST("cells are changed where they are picked") {
	// The four entries mean cells 0, 0 then 1, 0 then 1, 1 and 0, 1: spaces in text are ignored,
	// 0.5 rounds up to 1 and the third number 9 is dropped.
	const Array ring = Array::make(" 0 , 0 ", Vector2(0.5, 0.4), Vector3i(1, 1, 9), Vector2i(0, 1));
	// Erasing takes no notice of source or terrain, so 9 does no harm. A fixed cell ignores
	// cell_offset: column 1 is dug out, not 2. The last two rows paint the same ring, but mode 1
	// gives the first and last cell another tile, 1 in place of 3 and 9.
	const struct {
		const char *kind;
		Properties settings;
		const char *before, *after;
	} rows[] = {
		{ "TWSetCellAction", { { "at", 1 }, { "cell_offset", Vector2i(1, 0) } }, "...", "..0" },
		{ "TWSetCellAction", { { "erase", true }, { "source", 9 } }, "...", " .." },
		{ "TWPaintTerrainAction", { { "at", 1 } }, "0", "14" },
		{ "TWPaintTerrainAction",
				{ { "at", 2 }, { "cell", Vector2i(1, 0) }, { "cell_offset", Vector2i(1, 0) }, { "erase", true },
						{ "terrain", 9 } },
				"154", "0 0" },
		{ "TWPaintTerrainAction", { { "at", 3 }, { "cells", ring } }, "", "36/9c" },
		{ "TWPaintTerrainAction", { { "at", 3 }, { "cells", ring }, { "mode", 1 } }, "", "16/1c" },
	};
	// This lies in column 1, so an offset of 1, 0 reaches column 2.
	point_at(Vector2(20, 4));
	for (const auto &row : rows) {
		TileMapLayer *map = layer_of(row.before);
		doing(row.kind, row.settings, {}, map);
		CHECK_EQ(rows_of(map), String(row.after));
		memdelete(map);
	}
	TileMapLayer *bare = layer_of("0");
	bare->set_tile_set(Ref<TileSet>());
	// Erasing needs no tile set, and -1 is the source of an empty cell.
	doing("TWSetCellAction", { { "erase", true } }, {}, bare);
	CHECK_EQ(bare->get_cell_source_id(Vector2i()), -1);
}

TEST("a piece goes down turned, into the cell below the pointer") {
	GridMap *grid = grid_with_stairs();
	// There is no camera yet to look through, so no cell can be picked.
	doing("TWGridMapCellAction", { { "piece", 3 }, { "at", 1 } }, {}, grid);
	CHECK_EQ(grid->get_cell_item({ 0, -1, 0 }), -1);

	in_tree(node(
			"Camera3D", "Camera", { { "position", Vector3(5, 10, 5) }, { "rotation_degrees", Vector3(-90, 0, 0) } }));
	// The camera looks straight down from 5, 10, 5 and meets the floor at 5, 0, 5. With cells 2
	// wide that is cell 2 both ways, and the piece goes into layer -1, just beneath.
	point_at(tree()->get_root()->get_visible_rect().get_center());
	// GridMap numbers its 24 orientations in its own order, so one turn is stored as 16, not 1.
	const int orientations[] = { 0, 16, 10, 22 };
	for (int turn = 0; turn < 4; turn++) {
		doing("TWGridMapCellAction", { { "piece", 3 }, { "at", 1 }, { "turn", turn } }, {}, grid);
		CHECK_EQ(grid->get_cell_item_orientation({ 2, -1, 2 }), orientations[turn]);
	}
}
