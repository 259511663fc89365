/*
 * Paints or digs out terrain on a TileMapLayer, leaving the choice of tiles to Godot's terrain
 * solver. The function paint validates the layer, the terrain set and the terrain, in that order,
 * since each check relies on the one before. It then collects the cells through listed_cells or
 * single_cell, announces the rectangle around them, and writes them in one call. Either collector
 * returns an empty list after it has warned, which paint takes as the sign to stop.
 */
#include "picked_cell.hpp"

#include "kind/kind.hpp"
#include "toolbox/physics/changes.hpp"

using namespace godot;

// Numbered from 1 because entry 0 of the table in _warn is the missing layer. The rest must follow
// the table's order.
enum { NO_TERRAINS = 1, NO_SUCH_SET, NO_SUCH_TERRAIN, NOT_A_CELL, NO_CELLS, NO_NODE_TO_PAINT_UNDER };

class TWPaintTerrainAction : public TWMachineAction {
	TW_KIND(TWPaintTerrainAction, TWMachineAction,
			"Paint the map with a terrain while the game runs, and let the edges look after themselves. Dig a tunnel through dirt, build a wall, lay a road, flood a field or grow a patch of grass. It writes cells of a TileMapLayer the way the terrain brush in Godot's TileMap panel does, picking for each cell, and for the cells round it, the tile whose edges join up with its neighbours. The terrain comes from the layer's tile set, where terrains are set up in the TileSet panel. Put it at a node, such as under the player, wherever the mouse points, at one cell, or on a list of cells.")

	TW_ENUM(At, A_NODE, THE_MOUSE, A_CELL, CELLS)
	TW_ENUM(Mode, CONNECT, PATH)

	NodePath layer_path;
	At at = A_NODE;
	NodePath at_node_path;
	Vector2i cell_offset;
	// Used exactly as given: single_cell adds cell_offset for a node or the mouse, but not here.
	Vector2i cell;
	Array cells;
	Mode mode = CONNECT;
	int64_t terrain_set = 0;
	// An index within terrain_set, so the same number can mean another terrain once the set
	// changes.
	int64_t terrain = 0;
	// Takes precedence over terrain, which is then neither checked nor used.
	bool erase = false;

	// Builds the line from parts and leaves out what is at its default. Terrain 2 of set 1 at the
	// mouse gives "Paint terrain 2 of set 1 under the mouse", while set 0 is not mentioned.
	String summary_default() const override {
		if (at == CELLS && cells.is_empty()) {
			return "Pick the cells to paint";
		}
		String line = erase ? String("Dig out the terrain") : vformat("Paint terrain %d", terrain);
		if (terrain_set != 0) {
			line += vformat(" of set %d", terrain_set);
		}
		if (!layer_path.is_empty()) {
			line += vformat(" on %s", name_in_line(layer_path));
		}
		return line + where_words();
	}

	// "0 Grass, 1 Water"
	TW_BOUND(static String, terrains_of, const Ref<TileSet> &tiles, int64_t which_set);

	void _warn(TWMachineBase *m, int32_t index, int32_t which, Node *layer, const Variant &item) const {
		static constexpr Warning warnings[] = {
			"Paint Terrain on {machine}: {no_layer}. Pick the TileMapLayer to paint under Layer.",
			"Paint Terrain on {machine}: {layer}'s tile set has no terrains to paint with. Add them in the TileSet panel's Terrains, and paint them onto its tiles.",
			"Paint Terrain on {machine}: {layer} has no terrain set {set}. It has {sets}, counted from 0. Change Terrain Set.",
			"Paint Terrain on {machine}: terrain set {set} of {layer} has no terrain {terrain}. Its terrains are {terrains}. Change Terrain.",
			"Paint Terrain on {machine}: Cells holds {item}, which is not a cell. Give each cell as a Vector2i, two whole numbers across and down, or as text such as 3, 4.",
			"Paint Terrain on {machine}: Cells is empty, so there is nothing to paint. Add the cells, or read them from a list variable.",
			"Paint Terrain on {machine}: there is no node at At Node to paint under. Pick one, or leave it empty for Self.",
		};
		const TileMapLayer *map = Object::cast_to<TileMapLayer>(layer);
		const Ref<TileSet> tiles = map ? map->get_tile_set() : Ref<TileSet>();
		// Some warnings describe the layer or its tile set. When that is gone there is nothing
		// true to say, so they are dropped. The remaining ones can be reported without either.
		if ((which == NO_TERRAINS && !layer) || (is_any_of(which, NO_SUCH_SET, NO_SUCH_TERRAIN) && tiles.is_null())) {
			return;
		}
		report_warning(warnings, which, m, index,
				{ { "no_layer", no_layer_words(layer, "paint") }, { "layer", layer }, { "set", terrain_set },
						{ "sets", tiles.is_valid() ? tiles->get_terrain_sets_count() : 0 }, { "terrain", terrain },
						{ "terrains", terrains_of(tiles, terrain_set) }, { "item", UtilityFunctions::str(item) } });
	}

	String where_words() const {
		switch (at) {
			case CELLS:
				// Only a list has an order to follow, so this is the only place where the mode
				// affects the wording.
				return vformat(mode == PATH ? " along a path of %d cells" : " on %d cells", cells.size());
			case A_CELL:
				return vformat(" at cell %d, %d", cell.x, cell.y);
			case THE_MOUSE:
				return " under the mouse";
			default:
				return vformat(" at %s", name_in_line(at_node_path));
		}
	}
};

// Also answers whether there are any terrain sets at all when asked for set 0. A null tile set
// counts as having none.
static bool has_terrain_set(const Ref<TileSet> &tiles, int64_t set) {
	return tiles.is_valid() && set >= 0 && set < tiles->get_terrain_sets_count();
}

String TWPaintTerrainAction::terrains_of(const Ref<TileSet> &tiles, int64_t which_set) {
	// An unknown set counts as having no terrains, which gives "none yet" and keeps an index out
	// of range from reaching the tile set.
	const int32_t count = has_terrain_set(tiles, which_set) ? tiles->get_terrains_count(int32_t(which_set)) : 0;
	PackedStringArray names;
	for (int32_t i = 0; i < count; i++) {
		names.push_back(vformat("%d %s", i, tiles->get_terrain_name(int32_t(which_set), i)));
	}
	return names.is_empty() ? String("none yet") : String(", ").join(names);
}

// A vector, or a text such as "3, 4".
static std::optional<Vector2i> as_cell(const Variant &entry) {
	if (is_vector(entry)) {
		return nearest_cell(entry);
	}
	// Anything that is neither a vector nor text becomes an empty array, so the size check below
	// rejects it together with texts such as "3" or "3,4,5".
	const PackedStringArray parts = is_text(entry) ? String(entry).split(",") : PackedStringArray();
	if (parts.size() != 2) {
		return std::nullopt;
	}
	// Splitting "3, 4" at the comma leaves " 4" with its space, which is stripped before the
	// number check.
	const String x = parts[0].strip_edges();
	const String y = parts[1].strip_edges();
	// Whole numbers only: "3.5, 4" is rejected here, not rounded.
	if (!x.is_valid_int() || !y.is_valid_int()) {
		return std::nullopt;
	}
	return Vector2i(in_32_bits(x.to_int()), in_32_bits(y.to_int()));
}

// Both are empty once a warning has said why.

static TypedArray<Vector2i> listed_cells(Work<TWPaintTerrainAction> &work, TileMapLayer *layer) {
	const Array listed = work->cells;
	TypedArray<Vector2i> cells;
	for (int64_t i = 0; i < listed.size(); i++) {
		const std::optional<Vector2i> cell = as_cell(listed[i]);
		// One bad entry discards the whole list, including the cells already converted, so a list
		// is never painted in part.
		if (!cell) {
			TW_WARN(work, _warn, NOT_A_CELL, layer, Variant(listed[i]));
			return TypedArray<Vector2i>();
		}
		cells.push_back(*cell);
	}
	// Reached only when the list itself had no entries, since a bad entry has returned by now.
	if (cells.is_empty()) {
		TW_WARN(work, _warn, NO_CELLS, layer);
	}
	return cells;
}

static TypedArray<Vector2i> single_cell(Work<TWPaintTerrainAction> &work, TileMapLayer *layer) {
	TypedArray<Vector2i> cells;
	if (work->at == TWPaintTerrainAction::A_CELL) {
		cells.push_back(work->cell);
	} else if (work->at == TWPaintTerrainAction::THE_MOUSE) {
		// The offset is added to the cell, not to the position, so (0, 1) moves one tile down
		// whatever the tile size.
		cells.push_back(cell_at(*layer, pointer_in_2d(layer->get_viewport())) + work->cell_offset);
	} else if (const Node *at = work.node(work->at_node_path)) {
		cells.push_back(cell_at(*layer, position_of(at)) + work->cell_offset);
	} else {
		TW_WARN(work, _warn, NO_NODE_TO_PAINT_UNDER, layer);
	}
	return cells;
}

static void paint(Work<TWPaintTerrainAction> &work) {
	Node *node = work.node(work->layer_path);
	TileMapLayer *layer = as_map<TileMapLayer>(node);
	if (!layer) {
		return TW_WARN(work, _warn, NO_LAYER, node);
	}
	const Ref<TileSet> tiles = layer->get_tile_set();
	if (!has_terrain_set(tiles, work->terrain_set)) {
		// Asking for set 0 tells the two cases apart. With one set and terrain_set 2 the warning
		// names the missing set, while a tile set without any is told that it has no terrains.
		return TW_WARN(work, _warn, has_terrain_set(tiles, 0) ? NO_SUCH_SET : NO_TERRAINS, layer);
	}
	// Narrowed only now that the check above has bounded it by the tile set's own count.
	const int32_t set = int32_t(work->terrain_set);
	// Erasing skips this check because it passes no terrain from the settings.
	if (!work->erase && (work->terrain < 0 || work->terrain >= tiles->get_terrains_count(set))) {
		return TW_WARN(work, _warn, NO_SUCH_TERRAIN, layer);
	}
	const bool is_listed = work->at == TWPaintTerrainAction::CELLS;
	const TypedArray<Vector2i> cells = is_listed ? listed_cells(work, layer) : single_cell(work, layer);
	if (cells.is_empty()) {
		return;
	}
	// Starts from the first cell because an empty rectangle at the origin would pull (0, 0) into
	// the result. Cells (2, 3) and (5, 4) merge into position (2, 3) with size (4, 2).
	Rect2i painted(cells[0], Vector2i(1, 1));
	for (int64_t i = 1; i < cells.size(); i++) {
		painted = painted.merge(Rect2i(cells[i], Vector2i(1, 1)));
	}
	about_to_change(*layer, painted);
	// In Godot's terrain calls, -1 stands for no terrain, which is what empties the cells.
	const int32_t terrain = work->erase ? -1 : int32_t(work->terrain);
	// The mode can still hold Path from an earlier choice of Cells, so it counts only while a list
	// is in use. The path call joins cells in list order, so that order has to be kept.
	if (is_listed && work->mode == TWPaintTerrainAction::PATH) {
		layer->set_cells_terrain_path(cells, set, terrain, true);
	} else {
		layer->set_cells_terrain_connect(cells, set, terrain, true);
	}
}

TW_DESCRIBE(TWPaintTerrainAction) {
	kind.does<paint>();

	TW_SETTING(layer_path, "The TileMapLayer to paint. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(at, "Where to paint.");
	TW_SETTING(at_node_path, "The node whose place to paint at. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::at, A_NODE>();
	// Shown for the two choices where single_cell adds the offset.
	TW_SETTING(cell_offset, "Paint the cell this many across and down from there. (0, 1) is the cell below.")
			.shown_for<&self_type::at, A_NODE, THE_MOUSE>();
	TW_SETTING(cell, "The cell to paint, counted in tiles across and down from the layer's origin.")
			.shown_for<&self_type::at, A_CELL>();
	TW_SETTING(cells,
			"The cells to paint. Press + for each one and give it as a Vector2i, two whole numbers across and down, or as text such as 3, 4. An Array variable of cells works too.")
			.shown_for<&self_type::at, CELLS>();
	TW_SETTING(mode,
			"How the cells in the list join up. Connect joins each to every neighbour, and Path joins each only to the ones before and after it.")
			.shown_for<&self_type::at, CELLS>();
	// The slider range is no real limit, since or_greater accepts larger numbers. The checks in
	// paint compare with what the tile set has.
	TW_SETTING(terrain_set,
			"Which terrain set of the layer's tile set the terrain is in, counted from 0. Most tile sets have only one.")
			.range("0,100,1,or_greater,hide_slider");
	TW_SETTING(terrain, "Which terrain to paint, counted from 0 in the order the TileSet panel lists them.")
			.range("0,100,1,or_greater,hide_slider")
			.hidden_for<&self_type::erase, true>();
	TW_SETTING(erase, "Dig the cells out, leaving gaps, and let the tiles around them close their edges.");

	// Both layer and item have defaults. Only listed_cells passes an item, for the entry it could
	// not read.
	TW_METHOD(_warn, "m", "index", "which", "layer", "item", DEFVAL(Variant()), DEFVAL(Variant()));
}
