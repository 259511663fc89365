/*
 * Writes or erases one cell of a TileMapLayer. pick_cell works out the layer and the cell, then
 * set_cell checks the tile from the coarsest part to the finest: tile set, sheet, tile,
 * alternative. A step that fails reports its cause number through _warn and leaves the map as it
 * was. about_to_change has to come before the write, with a rectangle of just the one cell.
 */
#include "picked_cell.hpp"

#include "kind/kind.hpp"
#include "toolbox/physics/changes.hpp"

#include <godot_cpp/classes/tile_set_source.hpp>

using namespace godot;

// Goes on from NO_PLACE, which is 2, because pick_cell and set_cell report through the same _warn.
// The numbers index its table of warnings, so a new cause needs an entry at the same position
// there.
enum { NO_TILE_SET = 3, NO_SHEET, NO_TILE, NO_ALTERNATIVE };

class TWSetCellAction : public TWMachineAction {
	TW_KIND(TWSetCellAction, TWMachineAction,
			"Change the map while the game runs. Dig a tile out, build a bridge, open a hole under someone, or drop a block. It writes one cell of a TileMapLayer. The tile is picked by its picture from the layer's tile set. Put it at a node, such as under the player, or wherever the mouse points, for a building game.")

	TW_ENUM(At, A_NODE, THE_MOUSE)

	NodePath layer_path;
	At at = A_NODE;
	NodePath at_node_path;
	Vector2i cell_offset;
	bool erase = false;
	int64_t source = 0;
	Vector2i tile_in_the_sheet;
	int64_t alternative = 0;

	String summary_default() const override {
		const char *where = at == THE_MOUSE ? " under the mouse" : "";
		return erase ? vformat("Take the tile away%s", where)
					 : vformat("Put tile %d, %d down%s", tile_in_the_sheet.x, tile_in_the_sheet.y, where);
	}

	void _warn(TWMachineBase *m, int32_t index, int32_t which, Node *node) const {
		static constexpr const char *not_put_down =
				"Set Cell on {machine}: {no_tile}, so no tile is put down. Pick the tile from the list beside Tile.";
		static constexpr Warning warnings[] = {
			"Set Cell on {machine}: {no_layer}. Pick the TileMapLayer to change under Layer.",
			"Set Cell on {machine}: there is no node at At Node to change the tile under. Pick one, or leave it empty for Self.",
			"Set Cell on {machine}: {no_place}.",
			not_put_down,
			not_put_down,
			not_put_down,
			not_put_down,
		};
		// The first three causes may come without a node. The tile causes need the layer's name
		// for their words, so without a node they report nothing.
		if (node || which < NO_TILE_SET) {
			// The fillers are worked out whatever the cause. For NO_LAYER with a node,
			// no_tile_words falls through to its default, and those words go unused, as that
			// warning has no {no_tile}.
			report_warning(warnings, which, m, index,
					{ { "no_layer", no_layer_words(node, "change") },
							{ "no_place", node ? no_place_words(node, "At Node") : String() },
							{ "no_tile", node ? no_tile_words(which, node->get_name()) : String() } });
		}
	}

	String no_tile_words(int32_t which, const String &layer) const {
		const Vector2i &tile = tile_in_the_sheet;
		switch (which) {
			case NO_TILE_SET:
				return vformat("%s has no tile set", layer);
			case NO_SHEET:
				return vformat("%s's tile set has no tile sheet %d", layer, source);
			case NO_TILE:
				return vformat("%s's tile sheet has no tile at %d, %d", layer, tile.x, tile.y);
			default:
				return vformat("the tile at %d, %d has no alternative %d", tile.x, tile.y, alternative);
		}
	}
};

static void set_cell(Work<TWSetCellAction> &work) {
	const auto [layer, cell] = pick_cell(work);
	if (!layer) {
		return;
	}
	// Erasing needs no tile, so it comes before the checks and works even on a layer without a
	// tile set.
	if (work->erase) {
		about_to_change(*layer, Rect2i(cell, Vector2i(1, 1)));
		return layer->erase_cell(cell);
	}
	// The engine takes any numbers, and leaves a cell that shows nothing.
	const int32_t source = in_32_bits(work->source);
	const int32_t alternative = in_32_bits(work->alternative);
	const Ref<TileSet> tiles = layer->get_tile_set();
	// The null test must come first, as has_source is called through the reference. The same test
	// then tells the two causes apart.
	if (tiles.is_null() || !tiles->has_source(source)) {
		return TW_WARN(work, _warn, tiles.is_null() ? NO_TILE_SET : NO_SHEET, layer);
	}
	const Ref<TileSetSource> sheet = tiles->get_source(source);
	if (!sheet->has_tile(work->tile_in_the_sheet)) {
		return TW_WARN(work, _warn, NO_TILE, layer);
	}
	if (!sheet->has_alternative_tile(work->tile_in_the_sheet, alternative)) {
		return TW_WARN(work, _warn, NO_ALTERNATIVE, layer);
	}
	// Announced only once every check has passed, so a refused tile announces no change.
	about_to_change(*layer, Rect2i(cell, Vector2i(1, 1)));
	layer->set_cell(cell, source, work->tile_in_the_sheet, alternative);
}

TW_DESCRIBE(TWSetCellAction) {
	kind.script("set_tile");
	kind.key("set_cell");
	kind.does<set_cell>();

	TW_SETTING(layer_path, "The TileMapLayer to change. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(at, "Where to change the tile.");
	TW_SETTING(at_node_path,
			"The node whose place to change the tile at. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::at, A_NODE>();
	TW_SETTING(cell_offset, "Change the cell this many across and down from there. (0, 1) is the cell below.");
	TW_SETTING(erase, "Take the tile away, leaving a gap.");
	// Its condition is false for any action, so it is not shown by itself, but set_cell still
	// reads it to find the sheet.
	TW_SETTING(source, "Which tile sheet the new tile comes from. The Tile below picks it with the tile.")
			.range("0,100,1,or_greater,hide_slider")
			.shown_when([](const TWSetCellAction &) { return false; });
	TW_SETTING(tile_in_the_sheet, "The tile to put down, picked by its picture from the layer's tile set.")
			.hidden_for<&self_type::erase, true>();
	TW_SETTING(alternative,
			"Which alternative of that tile, for a tile set that has flipped or rotated versions. Leave it at 0 unless you set some up.")
			.range("0,100,1,or_greater,hide_slider")
			.hidden_for<&self_type::erase, true>();

	TW_METHOD(_warn, "m", "index", "which", "node", DEFVAL(Variant()));
}
