/*
 * Finds the shortest way over a tile layer's cells with the engine's AStarGrid2D and, if asked,
 * moves a 2D node along it with a tween. Entering the state runs find_and_walk, which checks the
 * settings one after another, turns both ends into cells and builds a Maze to decide which cells
 * are walls. The list of cells from Maze::find_way is stored in a variable first, then handed to
 * walk, or answered with a warning or an event when it is empty. The search is done once on entry,
 * so walls or goals that move later do not bend a walk under way.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/tile_cells.hpp"
#include "toolbox/input/pointer.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/motion/stride.hpp"
#include "toolbox/nodes/find_node.hpp"
#include "toolbox/nodes/property_tween.hpp"

#include <godot_cpp/classes/a_star_grid2d.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_set.hpp>

using namespace godot;

// Each value is the position of its message in _warn's table, so both have to keep the same order.
enum { NO_LAYER, NO_WALKER, NO_SUCH_DATA, NOT_A_GRID, NO_TARGET, NO_WAY };

class TWGridPathAction : public ActionWithoutUpdates {
	TW_KIND(TWGridPathAction, TWMachineAction,
			"Find the shortest way across the cells of a TileMapLayer, round its walls, and walk a 2D node along it cell by cell. It suits a tactics game, a roguelike or a board game, on square tiles or diamonds. It finishes when the node has arrived.")

	TW_ENUM(To, A_CELL, A_NODE, THE_MOUSE)
	TW_ENUM(Solid, TILES_WITH_COLLISION, CUSTOM_DATA, ANY_TILE, EMPTY_CELLS)
	TW_ENUM(DiagonalMode, ALWAYS, NEVER, AT_LEAST_ONE_WALKABLE, ONLY_IF_NO_OBSTACLES)

	NodePath layer_path;
	NodePath node_path;
	To to = A_CELL;
	Vector2 to_cell;
	NodePath to_node_path;
	Solid solid = TILES_WITH_COLLISION;
	StringName data_name;
	StringName solid_cells_variable;
	// Maze casts this straight to AStarGrid2D::DiagonalMode, so the choices have to keep the
	// engine's order and numbers.
	DiagonalMode diagonal_mode = NEVER;
	bool move_along = true;
	double cells_per_second = 4;
	StringName store_path_in;
	StringName no_path_event;

	String summary_default() const override {
		const String where = to == A_NODE ? vformat("%s's cell", name_in_line(to_node_path, not_picked()))
				: to == A_CELL			  ? vformat("cell %s", said(to_cell))
										  : String("the cell under the mouse");
		// The format brings its own space along, so an empty Node gives "Walk to cell ..." with no
		// gap where the name would be.
		const auto who = [this](const char *format) {
			return node_path.is_empty() ? String() : vformat(format, name_in_line(node_path));
		};
		if (move_along) {
			return vformat("Walk %sto %s on the grid", who("%s "), where);
		}
		return vformat("Find a grid path%s to %s%s", who(" from %s"), where,
				store_path_in.is_empty() ? String() : vformat(", into %s", store_path_in));
	}
	// With Move Along off, find_and_walk calls finish itself on entry. A walk lasts as long as its
	// tween.
	bool finishes_as_it_starts_default() const override { return !move_along; }

	// A cell's neighbours are those next to it in its row and its column.
	TW_BOUND(static bool, is_square_grid, TileMapLayer *layer, const Vector2i &cell) {
		ERR_FAIL_NULL_V(layer, false);
		const TypedArray<Vector2i> around = layer->get_surrounding_cells(cell);
		// A hexagonal layer has six neighbours and fails on the count. Staggered diamonds have
		// four, but not the ones along the row and the column, so they fail on the cells.
		// AStarGrid2D steps by row and column, and on such a layer its way would jump between
		// cells that do not touch.
		return around.size() == 4 && around.has(cell + Vector2i(1, 0)) && around.has(cell - Vector2i(1, 0)) &&
				around.has(cell + Vector2i(0, 1)) && around.has(cell - Vector2i(0, 1));
	}

	void _warn(TWMachineBase *m, int32_t index, int32_t which, Node *layer, const Vector2i &start, const Vector2i &goal,
			bool on_a_wall) const {
		static constexpr Warning warnings[] = {
			"Grid Path on {machine}: there is no TileMapLayer with a tile set here to find a way across. Pick one under Layer.",
			"Grid Path on {machine}: {node} is not a 2D node, so it cannot walk the grid. Pick a 2D node or body under Node.",
			"Grid Path on {machine}: Solid is Custom Data, and {no_data}, so it cannot tell a wall from a floor. Set Data Name to the tile set's custom data that is true on a wall.",
			"Grid Path on {machine}: {layer}'s tiles are not laid out in rows and columns (square, or diamonds laid out Diamond Right or Diamond Down), so its cells do not join up the way a grid does. Set its tile set's Tile Shape or Tile Layout.",
			"Grid Path on {machine}: there is no 2D node to go to. Pick one under To Node.",
			"Grid Path on {machine}: there is no way from cell {start} to cell {goal} on {layer}: {advice}.",
		};
		// These messages name the layer and have nothing to say without one. An empty Data Name
		// can still be told of, as that text does not need it.
		if (!layer && (is_any_of(which, NOT_A_GRID, NO_WAY) || (which == NO_SUCH_DATA && !data_name.is_empty()))) {
			return;
		}
		// Built for every cause, not just for NO_SUCH_DATA, so the test for a null layer has to
		// come before its name is read.
		const String no_data = data_name.is_empty() || !layer
				? String("Data Name is empty")
				: vformat("%s's tile set has no custom data called %s", layer->get_name(), data_name);
		const char *advice = on_a_wall
				? "the cell it stands on counts as a wall, so check Solid is right for this layer"
				: "set No Path Event to hear of it and choose what to do instead";
		report_warning(warnings, which, m, index,
				{ { "node", name_in_line(node_path) }, { "no_data", no_data }, { "layer", layer }, { "start", start },
						{ "goal", goal }, { "advice", advice } });
	}
	// By the time this is told, the search has gone ahead as if the list were empty.
	TW_BOUND(void, _warn_blocked, TWMachineBase *m, const Variant &held) const {
		report_warning(
				"Grid Path on {machine}: {variable} holds {held}, not a list of cells, so it blocks nothing. Give it an Array, or empty Solid Cells Variable.",
				m, vformat("grid_path:%s", solid_cells_variable),
				{ { "variable", solid_cells_variable }, { "held", kind_in_words(held) } });
	}
};

static const NativeHelperEntry is_square_grid_entry(
		"grid_path_is_square_grid", helper_of<&TWGridPathAction::is_square_grid>);

namespace {

// A layer's cells as walls and floor.
class Maze {
public:
	// The tile set is read without a check, so a layer may come here only once it is known to have
	// one. A diagonal mode outside the known values falls back to no diagonals.
	Maze(const TWGridPathAction &p_action, const TileMapLayer &p_layer) :
			layer(p_layer),
			used(p_layer.get_used_rect()),
			rule(p_action.solid),
			data_name(p_action.data_name),
			physics_layers(p_layer.get_tile_set()->get_physics_layers_count()),
			diagonals(is_any_of(p_action.diagonal_mode, TWGridPathAction::ALWAYS,
							  TWGridPathAction::AT_LEAST_ONE_WALKABLE, TWGridPathAction::ONLY_IF_NO_OBSTACLES)
							? AStarGrid2D::DiagonalMode(p_action.diagonal_mode)
							: AStarGrid2D::DIAGONAL_MODE_NEVER) {}

	void block(const Vector2i &p_cell) { blocked.push_back(p_cell); }
	// Counts the listed cells as well as the tiles. The list is searched from end to end, so
	// find_way asks is_wall for each cell of the region and lays the listed cells over the grid
	// afterwards.
	bool is_solid(const Vector2i &p_cell) { return blocked.find(p_cell) >= 0 || is_wall(p_cell); }

	// Both ends are in it. Empty when there is none. Whoever stands on a wall may leave it.
	Array find_way(const Vector2i &p_start, const Vector2i &p_goal);

private:
	// A plain reference, so the maze must not be asked anything once the layer may have been
	// freed. find_and_walk has its last answer from it before it stores the way.
	const TileMapLayer &layer;
	const Rect2i used;
	const TWGridPathAction::Solid rule;
	const String data_name;
	const int32_t physics_layers;
	const AStarGrid2D::DiagonalMode diagonals;
	LocalVector<Vector2i> blocked;
	// By the address of a tile's data: a map has many cells and few tiles.
	HashMap<uint64_t, bool> wall_tiles;

	// With Any Tile an empty cell is floor, so the ground runs on beyond the map. Under the other
	// rules an empty cell is a wall and the map is all there is.
	bool has_open_ground() const { return rule == TWGridPathAction::ANY_TILE; }
	bool is_wall(const Vector2i &p_cell);
	bool is_wall(const TileData &p_tile) const;
	Rect2i region_for(const Vector2i &p_start, const Vector2i &p_goal) const;
};

bool Maze::is_wall(const TileData &p_tile) const {
	if (rule == TWGridPathAction::CUSTOM_DATA) {
		return as_truth(p_tile.get_custom_data(data_name));
	}
	// One collision polygon on one physics layer is enough for a wall. The rule is part of the
	// loop's condition, so the other rules pass it by, and Empty Cells ends in false: there,
	// whatever has a tile is floor.
	for (int32_t i = 0; rule == TWGridPathAction::TILES_WITH_COLLISION && i < physics_layers; i++) {
		if (p_tile.get_collision_polygons_count(i) > 0) {
			return true;
		}
	}
	return rule == TWGridPathAction::ANY_TILE;
}

bool Maze::is_wall(const Vector2i &p_cell) {
	// Outside the used rectangle there can be no tile, so the layer is not asked.
	const TileData *tile = used.has_point(p_cell) ? layer.get_cell_tile_data(p_cell) : nullptr;
	if (!tile) {
		return !has_open_ground();
	}
	// The address stands for the tile only while the tile set stays as it is, so these answers
	// belong to one search and go when the maze does.
	const uint64_t key = uint64_t(uintptr_t(tile));
	const bool *known = wall_tiles.getptr(key);
	return known ? *known : (wall_tiles[key] = is_wall(*tile));
}

// The map and both ends, with a cell to spare all round. Empty where there can be no way, or where the grid would be
// too large to make: the engine needs some hundred bytes for each cell.
Rect2i Maze::region_for(const Vector2i &p_start, const Vector2i &p_goal) const {
	// The limit grows with the map, so a large map can still be crossed. With a used area of 100
	// by 100 cells at the origin, it is 10,000 + 1,048,576. From (0, 0) to (2000, 0) the region is
	// 2003 by 102, or 204,306 cells, and passes. To (2000, 2000) it is 2003 by 2003, over four
	// million, and is turned down.
	constexpr double most_beyond_the_map = 1 << 20;
	constexpr double most_cells = 1 << 24;
	// Keeps the distance between both ends within 32 bits, so that merging their rectangles cannot
	// overflow.
	constexpr int32_t farthest = 1 << 29;
	const Rect2i in_reach(-farthest, -farthest, 2 * farthest, 2 * farthest);
	// Where empty cells are walls, a walker more than one cell off the map has nothing but walls
	// round it. One that touches the edge may still step in. The goal needs no such test, as
	// find_way has already turned down a solid one.
	if (!in_reach.has_point(p_start) || !in_reach.has_point(p_goal) ||
			!(has_open_ground() || used.grow(1).has_point(p_start))) {
		return Rect2i();
	}
	const Rect2i ends = Rect2i(p_start, Vector2i(1, 1)).merge(Rect2i(p_goal, Vector2i(1, 1)));
	// An empty layer's rectangle has no area, and merging it would stretch the region to wherever
	// it lies. The extra ring lets a way pass round walls that reach the edge of the map when the
	// ground outside is open.
	const Rect2i region = (used.has_area() ? ends.merge(used) : ends).grow(1);
	// Multiplied as double, since the product of two 32-bit sides can overflow.
	const auto cells_in = [](const Rect2i &p_area) { return double(p_area.size.x) * p_area.size.y; };
	return cells_in(region) <= MIN(cells_in(used) + most_beyond_the_map, most_cells) ? region : Rect2i();
}

Array Maze::find_way(const Vector2i &p_start, const Vector2i &p_goal) {
	// Comes before the tests for walls, so a walker already on its goal gets a way of one cell
	// even if that cell is solid.
	if (p_start == p_goal) {
		return Array::make(p_start);
	}
	const Rect2i region = is_solid(p_goal) ? Rect2i() : region_for(p_start, p_goal);
	if (!region.has_area()) {
		return Array();
	}
	Ref<AStarGrid2D> grid;
	grid.instantiate();
	grid->set_region(region);
	grid->set_diagonal_mode(diagonals);
	// A new region makes the grid unusable until update, which builds its points afresh with none
	// of them solid. The walls have to be set after it.
	grid->update();
	// With Any Tile a wall can lie only within the used area, so open ground beyond it costs no
	// look-ups. Otherwise the whole region is gone through, because its empty cells are walls too.
	const Rect2i walled = has_open_ground() ? used : region;
	for (int32_t y = walled.position.y; y < walled.get_end().y; y++) {
		for (int32_t x = walled.position.x; x < walled.get_end().x; x++) {
			if (is_wall(Vector2i(x, y))) {
				grid->set_point_solid(Vector2i(x, y));
			}
		}
	}
	for (const Vector2i &cell : blocked) {
		// Listed cells may lie anywhere, and the engine reports an error for a point outside the
		// region.
		if (region.has_point(cell)) {
			grid->set_point_solid(cell);
		}
	}
	// Has to follow both passes above, since the walker's own tile or an entry in the list may
	// have made this cell solid.
	grid->set_point_solid(p_start, false);
	// A variable's list takes entries of any type.
	Array way;
	way.append_array(grid->get_id_path(p_start, p_goal));
	return way;
}

} // namespace

static TileMapLayer *layer_for(const Work<TWGridPathAction> &work) {
	TileMapLayer *layer = work.node<TileMapLayer>(work->layer_path);
	const SceneTree *tree = work.tree();
	// A path that is set but leads to no TileMapLayer stays null. Falling back to the scene's
	// first layer then would walk the node over the wrong map without a word.
	if (layer || !work->layer_path.is_empty() || !tree) {
		return layer;
	}
	Node *scene = scene_or_root(tree);
	return Object::cast_to<TileMapLayer>(
			first_under(scene, [](Node *node) { return Object::cast_to<TileMapLayer>(node); }));
}

static std::optional<Vector2i> goal_for(const Work<TWGridPathAction> &work, const TileMapLayer &layer) {
	if (work->to == TWGridPathAction::THE_MOUSE) {
		return cell_at(layer, pointer_in_2d(layer.get_viewport()));
	}
	if (work->to != TWGridPathAction::A_NODE) {
		return nearest_cell(work->to_cell);
	}
	// An empty path stands for Self under Node, which here would make the walker its own goal, so
	// it counts as no target.
	const Node2D *target = work->to_node_path.is_empty() ? nullptr : work.node<Node2D>(work->to_node_path);
	return target ? std::optional(cell_at(layer, target->get_global_position())) : std::nullopt;
}

static void block_listed_cells(Maze &maze, const Array &listed, const TileMapLayer &layer, const Node2D *walker) {
	for (int64_t i = 0; i < listed.size(); i++) {
		const Node2D *other = Object::cast_to<Node2D>(object_in(listed[i]));
		// A list of all units may hold the walker too, which must not block itself. Entries that
		// are neither a 2D node nor a 2D vector are passed over.
		if (other && other != walker) {
			maze.block(cell_at(layer, other->get_global_position()));
		} else if (is_vector2(listed[i])) {
			maze.block(nearest_cell(listed[i]));
		}
	}
}

// `steps` counts the stretches between the stops that it has gone.
static Vector2 place_along(const std::vector<Vector2> &stops, double steps) {
	const size_t last = stops.size() - 1;
	// With four stops, last is 3. At 2.25 steps, behind is 2 and the place is a quarter of the way
	// from stop 2 to stop 3. At 3 or more it is the last stop, so no stop past the end is read.
	// The list must hold at least one stop.
	const size_t behind = steps > 0 ? size_t(MIN(steps, double(last))) : 0;
	return behind < last ? stops[behind].lerp(stops[behind + 1], real_t(steps - double(behind))) : stops[last];
}

static void walk(Work<TWGridPathAction> &work, Node2D *walker, const TileMapLayer &layer, const Array &way) {
	std::vector<Vector2> stops;
	// The walk sets off from where the node is, not from the middle of its cell, so it does not
	// jump at the start. That is why the loop below leaves out the way's first cell.
	stops.push_back(lasting_value(walker, TW_NAME("global_position")));
	for (int64_t i = 1; i < way.size(); i++) {
		stops.push_back(layer.to_global(layer.map_to_local(way[i])));
	}
	// Each stretch takes the same time, diagonal ones and a short first one included. A way of
	// five cells has four stretches, so at 4 cells a second it lasts one second.
	const double steps = double(stops.size() - 1);
	const double speed = work->cells_per_second;
	// A speed of zero or less gives no seconds and so no tween, and the node is put on the last
	// stop at once.
	const Pace pace = { speed > 0 ? steps / speed : 0 };
	const Ref<Tween> tween = pace.seconds > 0 ? tween_for(work.machine, work.machine, pace) : Ref<Tween>();
	const StringName &place = TW_NAME("global_position");
	const EndedChange earlier(walker, place);
	if (tween.is_null()) {
		change_or_move_for_good(walker, place, stops.back());
	} else {
		// This runs on after walk has returned, so it owns a copy of the stops and holds neither
		// the layer nor the work.
		const auto step = [stops, stride = Stride()](Node *node, const LateArguments &gone) {
			stride.change(node, TW_NAME("global_position"), place_along(stops, gone[0]), stops.back(), frame_seconds());
		};
		// The tween counts stretches, not pixels: 0 to 4 for a way of five cells. place_along
		// turns that count into a place.
		tween->tween_method(late_call<Node>(walker, "Grid Path: walk", step), 0.0, steps, pace.seconds);
		keep_change(walker, place, tween);
	}
	finish_with_change(work, tween, pace);
}

static void find_and_walk(Work<TWGridPathAction> &work) {
	TileMapLayer *layer = layer_for(work);
	const auto give_up = [&](int32_t cause) { TW_GIVE_UP(work, _warn, cause, layer); };
	if (!layer || layer->get_tile_set().is_null()) {
		return give_up(NO_LAYER);
	}
	Node2D *walker = work.node<Node2D>(work->node_path);
	if (!walker) {
		return give_up(NO_WALKER);
	}
	// Checked once up front, because asking a tile for custom data its tile set lacks is an engine
	// error, and it would come up again for tile after tile.
	if (work->solid == TWGridPathAction::CUSTOM_DATA &&
			(is_empty(work->data_name) || !layer->get_tile_set()->has_custom_data_layer_by_name(work->data_name))) {
		return give_up(NO_SUCH_DATA);
	}
	// What holds for one cell holds for all, and the walker may stand further out than the engine can count.
	if (!TWGridPathAction::is_square_grid(layer, Vector2i())) {
		return give_up(NOT_A_GRID);
	}
	const Vector2i start = cell_at(*layer, walker->get_global_position());
	const std::optional<Vector2i> goal = goal_for(work, *layer);
	if (!goal) {
		return give_up(NO_TARGET);
	}

	Maze maze(*work, *layer);
	// With no variable named this is an empty list, which passes the type checks below and brings
	// no warning.
	const Variant listed =
			is_empty(work->solid_cells_variable) ? Variant(Array()) : work.variable(work->solid_cells_variable);
	if (listed.get_type() == Variant::ARRAY) {
		block_listed_cells(maze, listed, *layer, walker);
	}
	const Array way = maze.find_way(start, *goal);
	// find_way frees the start on its own grid only, so this still tells of a wall or a listed
	// cell under the walker.
	const bool on_a_wall = maze.is_solid(start);

	// Storing the way can set off other code that frees either node. The ids are taken while both
	// are known to be alive and looked up again afterwards.
	const uint64_t layer_id = layer->get_instance_id();
	const uint64_t walker_id = walker->get_instance_id();
	if (listed.get_type() != Variant::ARRAY) {
		TW_CALL(work, _warn_blocked, work.machine, listed);
	}
	// An Array is shared, not copied, when it is assigned. The variable gets a duplicate, so that
	// changing the stored list cannot alter the way about to be walked.
	if (!work.store(work->store_path_in, way.duplicate()) || !ObjectDB::get_instance(layer_id) ||
			!ObjectDB::get_instance(walker_id)) {
		return work.finish();
	}
	// A way of one cell means it is already there, and the node is left where it stands in that
	// cell.
	if (way.size() > 1 && work->move_along) {
		return walk(work, walker, *layer, way);
	}
	// With an event set the machine can deal with it, so the warning is left out. The action
	// finishes in both cases.
	if (way.is_empty() && is_empty(work->no_path_event)) {
		TW_WARN(work, _warn, NO_WAY, layer, start, *goal, on_a_wall);
	} else if (way.is_empty()) {
		work.send(work->no_path_event);
	}
	work.finish();
}

TW_DESCRIBE(TWGridPathAction) {
	kind.enter<find_and_walk>();

	TW_SETTING(layer_path,
			"The TileMapLayer to cross. Leave empty for Self if that is one, else for the first in the scene.");
	TW_SETTING(node_path, "The 2D node that walks. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(to, "Where it goes.");
	TW_SETTING(to_cell, "The cell to go to, counted in tiles across and down from the layer's origin.")
			.shown_for<&self_type::to, A_CELL>();
	TW_SETTING(to_node_path, "The 2D node whose cell to go to.").shown_for<&self_type::to, A_NODE>();
	TW_SETTING(solid,
			"Which cells are walls. Any Tile is for a layer that holds only the walls. With the other choices an empty cell is a wall too.");
	TW_SETTING(data_name, "The tile set's custom data that is true on a wall.")
			.shown_for<&self_type::solid, CUSTOM_DATA>();
	TW_SETTING(solid_cells_variable,
			"An Array variable of more cells that are blocked, or of 2D nodes that block the cells they stand on, such as the other units.");
	TW_SETTING(diagonal_mode,
			"Whether it may step from corner to corner, and how many of the two cells beside that step have to be free.");
	TW_SETTING(move_along, "Walk the node along the way. Off only finds it.");
	TW_SETTING(cells_per_second, "How many cells it walks in a second. 0 puts it at the end at once.")
			.amount()
			.shown_for<&self_type::move_along, true>();
	TW_SETTING(store_path_in,
			"Store the way in this variable, as a list of cells from the one it stands on to the last. The list is empty when there is no way.");
	TW_SETTING(no_path_event, "Event sent when there is no way there.");

	// The defaults belong to the last four arguments. give_up passes just the cause and the layer,
	// since the cells and on_a_wall matter to NO_WAY alone.
	TW_METHOD(_warn, "m", "index", "which", "layer", "start", "goal", "on_a_wall", DEFVAL(Variant()),
			DEFVAL(Vector2i()), DEFVAL(Vector2i()), DEFVAL(false));
}
