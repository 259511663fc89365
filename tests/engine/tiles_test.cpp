// Tile sets and layers as scenes hold them.

#include "support/played_text.hpp"
#include "support/reports.hpp"
#include "support/terrain_tiles.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/a_star_grid2d.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/resource_saver.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>

using namespace godot;

namespace {

// A row of earth at y = 1, from -1 to 1, with ice in the middle. The ice is a second look of the earth's tile.
const char *level_text = R"([gd_scene format=4]

[sub_resource type="TileSetAtlasSource" id="atlas"]
texture_region_size = Vector2i(32, 32)
0:0/0 = 0
0:0/0/physics_layer_0/polygon_0/points = PackedVector2Array(-16, -16, 16, -16, 16, 16, -16, 16)
0:0/0/custom_data_0 = "earth"
0:0/next_alternative_id = 2
0:0/1 = 1
0:0/1/flip_h = true
0:0/1/custom_data_0 = "ice"
0:0/1/custom_data_1 = 3

[sub_resource type="TileSet" id="tiles"]
tile_size = Vector2i(32, 32)
physics_layer_0/collision_layer = 1
custom_data_layer_0/name = "surface"
custom_data_layer_0/type = 4
custom_data_layer_1/name = "damage"
custom_data_layer_1/type = 2
sources/2 = SubResource("atlas")

[node name="Ground" type="TileMapLayer"]
position = Vector2(100, 0)
tile_map_data = PackedByteArray("AAD//wEAAgAAAAAAAAAAAAEAAgAAAAAAAQABAAEAAgAAAAAAABA=")
tile_set = SubResource("tiles")
)";

} // namespace

TEST("A layer knows its cells, and what the tile set says of their tiles") {
	TileMapLayer *ground = Object::cast_to<TileMapLayer>(test::play_text(level_text));
	REQUIRE(ground);
	// A source of -1 and a null surface stand for an empty cell.
	const struct {
		Vector2i cell;
		int source;
		const char *surface;
		int damage;
	} cells[] = { { { -1, 1 }, 2, "earth", 0 }, { { 0, 1 }, 2, "ice", 3 }, { { 1, 1 }, 2, "earth", 0 },
		{ { 0, 0 }, -1, nullptr, 0 }, { { 2, 1 }, -1, nullptr, 0 } };
	for (const auto &cell : cells) {
		CHECK_EQ(ground->get_cell_source_id(cell.cell), cell.source);
		TileData *data = ground->get_cell_tile_data(cell.cell);
		// A cell has tile data exactly when a surface is expected; the values below are compared
		// only then.
		CHECK_EQ(data != nullptr, cell.surface != nullptr);
		if (data && cell.surface) {
			CHECK_EQ(data->get_custom_data("surface"), Variant(cell.surface));
			// The earth tile sets no damage in the scene text, so it answers with the default of
			// the integer layer, 0. The ice, an alternative of the same tile, has its own value,
			// 3.
			CHECK_EQ(data->get_custom_data("damage"), Variant(cell.damage));
		}
	}
	// A layer name that the tile set does not know gives -1.
	CHECK_EQ(ground->get_tile_set()->get_custom_data_layer_by_name("depth"), -1);

	// Taken before the cell is erased, so that writing the bytes back must bring the cell back
	// too.
	const PackedByteArray saved = ground->get_tile_map_data_as_array();
	ground->erase_cell(Vector2i(0, 1));
	CHECK_EQ(ground->get_cell_source_id(Vector2i(0, 1)), -1);
	ground->set_tile_map_data_from_array(saved);
	CHECK_EQ(ground->get_tile_map_data_as_array(), saved);
	CHECK_EQ(ground->get_cell_source_id(Vector2i(0, 1)), 2);

	test::Reports reports;
	// Twenty bytes break off in the middle of a cell's record, which is reported instead of being
	// read as a cell.
	ground->set_tile_map_data_from_array(saved.slice(0, 20));
	CHECK_EQ(reports.take(), String("Corrupted tile map data: tiles might be missing."));

	// A tile set goes to a file and back with all it holds.
	const String path = "user://tiles.tres";
	// The tile set is a sub-resource of the scene here and is written to a file of its own.
	ResourceSaver::get_singleton()->save(ground->get_tile_set(), path);
	const String text = FileAccess::get_file_as_string(path);
	// One line for the alternative's data, one for the next free alternative number, and one each
	// for the physics and custom data layers.
	for (const char *line : { "0:0/1/custom_data_1 = 3", "0:0/next_alternative_id = 2",
				 "physics_layer_0/collision_layer = 1", "custom_data_layer_0/name = \"surface\"" }) {
		CHECK(text.contains(line));
	}
}

TEST("A place lies in one cell, whatever shape the cells have") {
	using Set = TileSet;
	// Cells are 64 by 32. The square (-1, 2) has its middle at (-0.5 * 64, 2.5 * 32) = (-32, 80).
	// Stacked isometric rows lie 16 apart and odd ones shift by 32, so (1, 1) gives (64 + 32 + 32,
	// 16 + 16). Hexagon rows lie three quarters of a cell apart, so row -1 is at -24 + 16 = -8.
	const struct {
		Set::TileShape shape;
		Set::TileLayout layout;
		Set::TileOffsetAxis axis;
		Vector2i cell;
		Vector2 middle;
	} grids[] = {
		{ Set::TILE_SHAPE_SQUARE, Set::TILE_LAYOUT_STACKED, Set::TILE_OFFSET_AXIS_HORIZONTAL, { -1, 2 }, { -32, 80 } },
		{ Set::TILE_SHAPE_ISOMETRIC, Set::TILE_LAYOUT_STACKED, Set::TILE_OFFSET_AXIS_HORIZONTAL, { 1, 1 },
				{ 128, 32 } },
		{ Set::TILE_SHAPE_ISOMETRIC, Set::TILE_LAYOUT_DIAMOND_DOWN, Set::TILE_OFFSET_AXIS_HORIZONTAL, { 2, 1 },
				{ 64, 64 } },
		{ Set::TILE_SHAPE_HEXAGON, Set::TILE_LAYOUT_STACKED, Set::TILE_OFFSET_AXIS_HORIZONTAL, { 0, -1 }, { 64, -8 } },
		{ Set::TILE_SHAPE_HEXAGON, Set::TILE_LAYOUT_STACKED, Set::TILE_OFFSET_AXIS_VERTICAL, { 1, 0 }, { 80, 32 } },
		{ Set::TILE_SHAPE_HALF_OFFSET_SQUARE, Set::TILE_LAYOUT_STACKED_OFFSET, Set::TILE_OFFSET_AXIS_HORIZONTAL,
				{ 0, 0 }, { 64, 16 } },
	};
	for (const auto &grid : grids) {
		Ref<TileSet> tiles;
		tiles.instantiate();
		tiles->set("tile_size", Vector2i(64, 32));
		tiles->set("tile_shape", grid.shape);
		tiles->set("tile_layout", grid.layout);
		tiles->set("tile_offset_axis", grid.axis);
		CHECK_EQ(tiles->map_to_local(grid.cell), grid.middle);
	}

	// All around the middle of every cell of every grid.
	int wrong = 0;
	// One number runs through 4 shapes, 6 layouts and 2 axes. Kind 29, for instance, is shape 1,
	// layout 7 % 6 = 1 and axis 1.
	for (int kind = 0; kind < 4 * 6 * 2; kind++) {
		Ref<TileSet> tiles;
		tiles.instantiate();
		tiles->set("tile_size", Vector2i(64, 32));
		tiles->set("tile_shape", kind % 4);
		tiles->set("tile_layout", kind / 4 % 6);
		tiles->set("tile_offset_axis", kind / 24);
		for (int cell = 0; cell < 49; cell++) {
			// Seven by seven cells from -3 to 3, so negative and odd coordinates are covered: cell
			// 10 is (0, -2).
			const Vector2i coords(cell % 7 - 3, cell / 7 - 3);
			const Vector2 middle = tiles->map_to_local(coords);
			// The offsets stay inside even the diamond, the tightest shape: 14 / 32 + 7 / 16 =
			// 0.875, and 28 / 32 and 14 / 16 give the same, all below 1.
			for (const Vector2 &aside :
					{ Vector2(), Vector2(14, 7), Vector2(-14, 7), Vector2(28, 0), Vector2(0, -14) }) {
				// A mismatch counts as one, so 48 * 49 * 5 = 11760 comparisons end in a single
				// check.
				wrong += tiles->local_to_map(middle + aside) != coords;
			}
		}
	}
	CHECK_EQ(wrong, 0);
}

TEST("The cells round a cell are those that share a side with it, clockwise") {
	// The lists start at the right or lower right and go round with y pointing down. In the
	// stacked isometric grid the cell (1, 0) touches the middle one only at a corner, so it is
	// missing, and the neighbours lie in the rows above and below.
	const struct {
		TileSet::TileShape shape;
		TileSet::TileLayout layout;
		const char *around;
	} grids[] = {
		{ TileSet::TILE_SHAPE_SQUARE, TileSet::TILE_LAYOUT_STACKED, "[(1, 0), (0, 1), (-1, 0), (0, -1)]" },
		{ TileSet::TILE_SHAPE_ISOMETRIC, TileSet::TILE_LAYOUT_DIAMOND_DOWN, "[(1, 0), (0, 1), (-1, 0), (0, -1)]" },
		{ TileSet::TILE_SHAPE_ISOMETRIC, TileSet::TILE_LAYOUT_STACKED, "[(0, 1), (-1, 1), (-1, -1), (0, -1)]" },
		{ TileSet::TILE_SHAPE_HEXAGON, TileSet::TILE_LAYOUT_STACKED,
				"[(1, 0), (0, 1), (-1, 1), (-1, 0), (-1, -1), (0, -1)]" },
	};
	for (const auto &[shape, layout, around] : grids) {
		TileMapLayer *layer = test::layer_of("");
		// The shape is changed on the layer's own tile set, so the layer must follow a change made
		// after it was set up.
		test::with(layer->get_tile_set().ptr(), { { "tile_shape", shape }, { "tile_layout", layout } });
		// Comparing the text checks the order as well as the cells.
		CHECK_EQ(Variant(layer->get_surrounding_cells(Vector2i())).stringify(), String(around));
	}
}

TEST("Painting and digging a terrain refits the cells round it") {
	TileMapLayer *layer = test::layer_of("");
	const Array square = Array::make(Vector2i(0, 0), Vector2i(1, 0), Vector2i(1, 1), Vector2i(0, 1));
	// The order counts for a path: it runs right, down and left, and its last cell is not joined
	// to its first.
	layer->set_cells_terrain_path(square, 0, 0);
	// The digits add up the joined sides: right 1, below 2, left 4, above 8. The corner (1, 0) is
	// joined to the left and below, thus 6, and (1, 1) above and to the left, thus c.
	CHECK_EQ(test::rows_of(layer), String("16/1c"));
	layer->set_cells_terrain_connect(square, 0, 0);
	// Connecting also joins (0, 0) with (0, 1), so they turn from 1 and 1 into 3 and 9.
	CHECK_EQ(test::rows_of(layer), String("36/9c"));
	layer->set_cells_terrain_connect(Array::make(Vector2i(2, 0)), 0, 0);
	// The new cell at (2, 0) is joined to its left, 4, and its old neighbour gains the right side:
	// 6 + 1 = 7.
	CHECK_EQ(test::rows_of(layer), String("374/9c "));
	// Terrain -1 clears the cell, and its neighbours lose the side that faced it: 3 becomes 2, 4
	// becomes 0 and c becomes 4.
	layer->set_cells_terrain_connect(Array::make(Vector2i(1, 0)), 0, -1);
	CHECK_EQ(test::rows_of(layer), String("2 0/94 "));

	test::Reports reports;
	layer->set_cells_terrain_path(Array::make(Vector2i(0, 0), Vector2i(2, 0)), 0, 0);
	CHECK(reports.take().contains("Invalid terrain path, (2, 0) is not a neighboring tile of (0, 0)"));
	// A path with a gap is refused as a whole, so even its first cell stays as it was.
	CHECK_EQ(test::rows_of(layer), String("2 0/94 "));
}

TEST("A search across a grid cuts corners as its mode allows") {
	Ref<AStarGrid2D> grid;
	grid.instantiate();
	// The region covers -1 to 2 on both axes, which leaves room to walk round the solid points set
	// below.
	grid->set_region(Rect2i(-1, -1, 4, 4));
	grid->update();
	// Counts moves, not points, hence the minus one. Solid points stay from one call to the next,
	// so the order of the checks matters.
	const auto steps = [&](AStarGrid2D::DiagonalMode mode) {
		grid->set_diagonal_mode(mode);
		return grid->get_id_path(Vector2i(0, 0), Vector2i(1, 1)).size() - 1;
	};
	CHECK_EQ(steps(AStarGrid2D::DIAGONAL_MODE_NEVER), 2);
	CHECK_EQ(steps(AStarGrid2D::DIAGONAL_MODE_ONLY_IF_NO_OBSTACLES), 1);
	grid->set_point_solid(Vector2i(1, 0));
	// With (1, 0) solid the diagonal is not allowed in this mode, and the way leads over (0, 1).
	CHECK_EQ(steps(AStarGrid2D::DIAGONAL_MODE_ONLY_IF_NO_OBSTACLES), 2);
	CHECK_EQ(steps(AStarGrid2D::DIAGONAL_MODE_AT_LEAST_ONE_WALKABLE), 1);
	grid->set_point_solid(Vector2i(0, 1));
	// Both corners are solid now, so the way goes round, for instance over (1, -1) and (2, 0).
	CHECK_EQ(steps(AStarGrid2D::DIAGONAL_MODE_AT_LEAST_ONE_WALKABLE), 3);
	CHECK_EQ(steps(AStarGrid2D::DIAGONAL_MODE_ALWAYS), 1);
	// The point (1, 0) is solid, so there is not even a path from it to itself.
	CHECK(grid->get_id_path(Vector2i(1, 0), Vector2i(1, 0)).is_empty());
}

TEST("A grid map numbers its quarter turns, and keeps 16 bits of a cell") {
	GridMap *grid = test::in_tree(memnew(GridMap));
	// The indices of turns by 0, 90, 180 and 270 degrees about the y axis; they do not rise in
	// steps.
	const int32_t turns[] = { 0, 16, 10, 22 };
	for (int i = 0; i < 4; i++) {
		CHECK_EQ(grid->get_orthogonal_index_from_basis(Basis(Vector3(0, 1, 0), Math::PI / 2 * i)), turns[i]);
	}
	// 40000 does not fit into 16 signed bits and wraps to 40000 - 65536 = -25536, which is where
	// the copy is asked for it below.
	grid->set_cell_item(Vector3i(40000, -1, 2), 7, 22);
	const GridMap *copy = Object::cast_to<GridMap>(test::in_tree(grid->duplicate()));
	CHECK_EQ(copy->get_cell_item(Vector3i(-25536, -1, 2)), 7);
	CHECK_EQ(copy->get_cell_item_orientation(Vector3i(-25536, -1, 2)), 22);
}
