#include "bench.hpp"

#include "tests/support/terrain_tiles.hpp"

using namespace godot;

namespace {

constexpr int side = 256;

// Every fourth row is a wall, open at the left and the right by turns: the way leads over the whole map.
double search(const Vector2 &p_goal) {
	TileMapLayer *map = test::layer_of("");
	for (int32_t y = 0; y < side; y++) {
		for (int32_t x = 0; x < side; x++) {
			const bool is_wall = y % 4 == 2 && x != (y % 8 == 2 ? side - 1 : 0);
			map->set_cell({ x, y }, 0, { 0, is_wall ? 0 : 1 });
		}
	}
	Node *piece = test::in_tree(test::node("Node2D", "Piece"));
	return bench::best_seconds([&]() {
		memdelete(test::doing("TWGridPathAction",
				{ { "to_cell", p_goal }, { "move_along", false }, { "no_path_event", "lost" } }, {}, piece));
	});
}

} // namespace

BENCH("grid path: across") {
	bench::report("A grid path that winds across 256 by 256 cells", search(Vector2(side - 1, side - 1)) * 1e3, "ms");
}

BENCH("grid path: far outside") {
	bench::report("A grid path to a cell far outside them", search(Vector2(100000, 100000)) * 1e3, "ms");
}
