/*
 * Checks the actions that find a way: walks over a navigation region, points picked on it, and
 * paths from cell to cell of a tile map. The helpers lay out the ground, put a body with an agent
 * on it and start an action there, and events_of() gathers what the machine sends while frames are
 * played. Walks and points need those frames before anything can be checked, while the table of
 * grid paths at the end is read without any.
 */
#include "support/callables.hpp"
#include "support/kind_tables.hpp"
#include "support/pointer.hpp"
#include "support/terrain_tiles.hpp"

using namespace godot;
using namespace test;

namespace {

// From (100, 100) to (300, 300).
Node *square_of_ground() {
	// One polygon, whose indices go round the four corners in order.
	const Ref<Resource> ground = resource("NavigationPolygon",
			{ { "vertices", PackedVector2Array({ { 100, 100 }, { 300, 100 }, { 300, 300 }, { 100, 300 } }) },
					{ "polygons", Array::make(PackedInt32Array({ 0, 1, 2, 3 })) } });
	return in_tree(node("NavigationRegion2D", "Ground", { { "navigation_polygon", ground } }));
}

// Stands 10 inside the right edge of the ground, so the walk to (200, 200) is 90 long: 18 frames
// at a speed of 300.
Node *walker(const char *p_class = "CharacterBody2D") {
	Node *body = in_tree(node(p_class, "Walker", { { "position", Vector2(290, 200) } }));
	in_tree(node("NavigationAgent2D", "Agent"), body);
	return body;
}

// The events that a machine sends from now on, in their order.
Array events_of(Node *p_machine) {
	// An Array is a reference, so the copy inside the callable and the one returned share their
	// entries, and the caller's fills up as frames are played. `mutable` is needed because a
	// captured copy is const otherwise.
	Array heard;
	p_machine->connect("event_sent", callable([heard](const Array &p_arguments) mutable {
		if (String(p_arguments[0]) != "FINISHED") {
			heard.push_back(String(p_arguments[0]));
		}
		return Variant();
	}));
	return heard;
}

// With `finish_on_arrival` off the action goes on after it has arrived, so it can arrive more than
// once.
Node *navigating(Node *p_body, const Vector2 &p_to) {
	return doing("TWNavigateToAction",
			{ { "to", p_to }, { "speed", 300 }, { "falls", false }, { "finish_on_arrival", false },
					{ "arrived_event", "arrived" }, { "no_path_event", "lost" } },
			{}, p_body);
}

} // namespace

TEST("the navigation kinds say what they do and what is wrong") {
	const NodePath piece("../Piece");
	expect_captions({
			{ "TWNavigateToAction", { { "to_node_path", piece } }, "Find a way to Piece" },
			{ "TWGetNavigationPointAction", {}, "somewhere = somewhere within 10" },
			{ "TWGridPathAction", { { "node_path", piece }, { "to_cell", Vector2(1, 2) } },
					"Walk Piece to cell (1, 2) on the grid" },
			{ "TWGridPathAction",
					{ { "node_path", piece }, { "to", 2 }, { "move_along", false }, { "store_path_in", "way" } },
					"Find a grid path from Piece to the cell under the mouse, into way" },
	});
	// A row holds the kind, its settings and a part of the warning, then the class of the node
	// that has the machine and the machine's variables, where those matter.
	expect_warnings({
			{ "TWNavigateToAction", { { "body_path", piece } }, "Navigate To on Machine: there is no body at Body" },
			{ "TWNavigateToAction", {}, "Navigate To on Machine: Owner has no NavigationAgent2D", "CharacterBody3D" },
			{ "TWNavigateToAction", { { "agent_path", NodePath("..") } },
					"Navigate To on Machine: Agent does not point at", "Node2D" },
			{ "TWNavigateToAction", { { "body_path", walker()->get_path() }, { "to_node_variable", "prey" } },
					"Navigate To on Machine: To Node Variable prey holds no node", "Node", { { "prey", Variant() } },
					false },
			{ "TWGetNavigationPointAction", { { "store_in", "" } },
					"Get Navigation Point on Machine: Store In is empty" },
			{ "TWGetNavigationPointAction", {},
					"Get Navigation Point on Machine: Owner is a Control, which has no place", "Control" },
			{ "TWGridPathAction", {}, "Grid Path on Machine: there is no TileMapLayer with a tile set",
					"TileMapLayer" },
	});
	// Made only now, since the last row above expects that no map with a tile set is found.
	TileMapLayer *map = layer_of("0 .");
	expect_warnings({
			{ "TWGridPathAction", {}, "Grid Path on Machine: Self is not a 2D node" },
			{ "TWGridPathAction", { { "solid", 1 }, { "data_name", "ice" } },
					"Grid Path on Machine: Solid is Custom Data, and Map's tile set has no custom data called ice,",
					"Node2D" },
			{ "TWGridPathAction", { { "to", 1 } }, "Grid Path on Machine: there is no 2D node to go to.", "Node2D" },
			{ "TWGridPathAction", { { "to_cell", Vector2(2, 0) } },
					"Grid Path on Machine: there is no way from cell (0, 0) to cell (2, 0) on Map: the cell it stands on",
					"Node2D" },
			{ "TWGridPathAction", { { "solid_cells_variable", "units" } }, "Grid Path on Machine: units holds a float,",
					"Node2D", { { "units", 1.0 } } },
	});
	const auto is_square = [&] {
		return bool(resource("TWGridPathAction")->call("is_square_grid", map, Vector2i(3, 1)));
	};
	CHECK(is_square());
	// Changes the tile set of the same map, so the rows that need square tiles have to come before
	// this.
	map->get_tile_set()->set("tile_shape", 3);
	CHECK(!is_square());
	expect_warnings(
			{ { "TWGridPathAction", {}, "Grid Path on Machine: Map's tiles are not laid out in rows", "Node2D" } });
}

TEST("a walk that ends short is told as one, however soon it ends") {
	square_of_ground();
	Node *body = walker();
	const Array arriving = events_of(navigating(body, Vector2(200, 200)));
	// The goal lies off the ground, which ends at x = 300, only 10 from the walker. `lost` comes
	// first, and `arrived` still follows at the end of the short walk.
	const Array failing = events_of(navigating(walker(), Vector2(900, 200)));
	play(30);
	CHECK_EQ(arriving, Array::make("arrived"));
	CHECK_EQ(failing, Array::make("lost", "arrived"));

	Reports reports;
	navigating(walker("Node2D"), Vector2(200, 200));
	play(10);
	// One report for ten frames: it is not repeated with each of them.
	CHECK_EQ(reports.take().count("is not a character body"), 1);
}

TEST("a walker that is pushed off its goal walks back") {
	square_of_ground();
	Node *body = walker();
	const Array events = events_of(navigating(body, Vector2(200, 200)));
	play(30);
	// 60 from the goal and still on the ground; at 5 a frame the way back takes about 12 of the 30
	// frames.
	body->set("position", Vector2(200, 260));
	play(30);
	CHECK_EQ(events, Array::make("arrived", "arrived"));
	CHECK(Vector2(body->get("position")).distance_to(Vector2(200, 200)) <= 10);
}

TEST("a piece walks cell by cell at its speed, and a punch on the way leaves it on its cell") {
	// Cells are 16 wide, so (8, 8) is the middle of the first. The `0` below it is a wall, which
	// leaves the way by (1, 0) to (1, 1).
	Node *piece = in_tree(node("Node2D", "Piece", { { "position", Vector2(8, 8) } }), layer_of("../0."));
	Node *mover = doing("TWGridPathAction", { { "to_cell", Vector2(1, 1) } }, {}, piece);
	play(20);
	// Four cells a second make 1 1/3 cells in 20 frames: one to the right, then a third of 16
	// down.
	CHECK(Vector2(piece->get("position")).distance_to(Vector2(24, 8 + 16.0 / 3)) < 0.01);
	play(8);
	// Starts at frame 28, while the second step is still under way and about 2 short of its end.
	// What the punch shifts must be gone at the end, or the piece would miss the middle of its
	// cell.
	doing("TWPunchAction", { { "what", 0 }, { "amount", 5 } }, {}, piece);
	play(40);
	CHECK(Vector2(piece->get("position")).distance_to(Vector2(24, 24)) < 0.01);
	CHECK(mover->call("is_finished", 0));
}

TEST("without ground there is no way and no point") {
	const Array walking = events_of(navigating(walker(), Vector2(200, 200)));
	Node *picker = doing("TWGetNavigationPointAction", { { "nothing_event", "nothing" } },
			{ { "somewhere", Vector2(7, 7) } }, walker());
	// Connected after the action has started, so this also relies on the answer coming in a later
	// frame.
	const Array picking = events_of(picker);
	play(30);
	CHECK_EQ(walking, Array::make("lost"));
	CHECK_EQ(picking, Array::make("nothing"));
	// Finding nothing leaves the variable as it was.
	CHECK_EQ(value_in(picker, "somewhere"), Variant(Vector2(7, 7)));
	CHECK(picker->call("is_finished", 0));
}

TEST("a point that is asked for in a scene's first frame is on the ground, not at the origin") {
	square_of_ground();
	// The variable starts at the walker's own place, which passes the check below until a first
	// point is stored. The origin would fail it, being far more than 50 away.
	Node *picker = doing("TWGetNavigationPointAction", { { "within", 50 }, { "run_mode", 1 } },
			{ { "somewhere", Vector2(290, 200) } }, walker());
	Dictionary seen;
	for (int i = 0; i < 40; i++) {
		play();
		const Vector2 point = value_in(picker, "somewhere");
		CHECK(point.x <= 300.01 && point.distance_to(Vector2(290, 200)) <= 50.01);
		seen[point] = true;
	}
	// Equal points share a key, so this asks for a new point in nearly every frame.
	CHECK(seen.size() > 30);
}

TEST("a grid path goes by the rule for walls, and a goal far away is answered at once") {
	// Used as goal, as start and as both. Only a piece that is already there has a path, of one
	// cell.
	const Vector2 far(100000, 100000);
	const struct {
		// A slash ends a row, `.` is open ground, `0` a wall by default and a space has no tile.
		// In ".0./..." the way from (0, 0) to (2, 0) goes round by the lower row, 5 cells, or 3
		// with diagonals. In " 0 " with `solid` at 2 the empty cells are the open ones, so the
		// ground has no edge: a goal 300 cells off is reached, but one 100000 off is given up.
		const char *map;
		Vector2 start;
		Properties settings;
		// Both ends count.
		int cells;
	} rows[] = {
		{ ".0./...", {}, {}, 5 },
		{ ".0./...", {}, { { "diagonal_mode", 0 } }, 3 },
		{ ".0./...", {}, { { "solid", 1 }, { "data_name", "blocks" } }, 5 },
		{ ".0./...", {}, { { "solid", 3 } }, 3 },
		{ ". .", {}, { { "solid", 3 } }, 0 },
		{ " 0 ", {}, { { "solid", 2 } }, 5 },
		{ "0..", {}, {}, 3 },
		{ "...", { -1, 0 }, {}, 4 },
		{ ".../.../...", {}, { { "solid_cells_variable", "units" } }, 7 },
		{ "...", {}, { { "to", 2 } }, 2 },
		{ "...", {}, { { "to_cell", far } }, 0 },
		{ "...", far, {}, 0 },
		{ "...", far, { { "to_cell", far } }, 1 },
		{ " 0 ", {}, { { "solid", 2 }, { "to_cell", Vector2(0, 300) } }, 301 },
		{ " 0 ", {}, { { "solid", 2 }, { "to_cell", far } }, 0 },
		{ " 0 ", {}, { { "solid", 2 }, { "to_cell", Vector2(-3e9, 3e9) } }, 0 },
	};
	// In cell (1, 0), for the row that goes to the mouse.
	point_at(Vector2(20, 4));
	// In cell (1, 1). Together with the cell (1, 0) in `units` it closes the middle column down to
	// the last row, hence 7 cells. The piece is in that list too and doesn't block itself, and the
	// text is passed over.
	Node *unit = in_tree(node("Node2D", "Unit", { { "position", Vector2(24, 24) } }));
	for (const auto &row : rows) {
		TileMapLayer *map = layer_of(row.map);
		const Vector2 start = row.start * 16 + Vector2(8, 8);
		Node *piece = in_tree(node("Node2D", "Piece", { { "position", start } }), map);
		// The goal of (1.5, 0) counts as cell (2, 0), as the row "0.." with its 3 cells shows.
		const Ref<Resource> action = resource("TWGridPathAction",
				{ { "to_cell", Vector2(1.5, 0) }, { "cells_per_second", 0 }, { "store_path_in", "way" },
						{ "no_path_event", "lost" } });
		with(action.ptr(), row.settings);
		const Array variables = Array::make(variable("way", Array::make("old")),
				variable("units", Array::make(piece, unit, Vector2i(1, 0), "text")));
		Node *finder = in_tree(machine(design(Array::make(state("Finding", { { "lost", "Lost" } },
																  { { "actions", Array::make(action) } }),
													  state("Lost")),
									   { { "variables", variables } })),
				piece);
		// Started out holding "old", so a size of 0 means that a failed search has emptied it.
		const Array way = value_in(finder, "way");
		CHECK_EQ(way.size(), row.cells);
		CHECK_EQ(state_of(finder), String(row.cells == 0 ? "Lost" : "Finding"));
		// The piece is a child of the map, so its position and map_to_local() use the same space.
		// With no path it must not have moved.
		CHECK_EQ(piece->get("position"), Variant(way.is_empty() ? start : map->map_to_local(way.back())));
		// Takes the piece and its machine along, so that the next row finds one map only. The unit
		// stands outside it and stays.
		memdelete(map);
	}
}
