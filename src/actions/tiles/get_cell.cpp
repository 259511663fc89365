/*
 * Reads one cell of a TileMapLayer and reports it through variables and an event. The function
 * look gets the layer and cell from pick_cell, asks whether a tile is there, and has
 * custom_data_of fetch the named data. It then stores the cell, the presence flag and the data
 * before it sends the found or empty event, so whatever handles the event can already read the
 * results.
 */
#include "picked_cell.hpp"

#include "kind/kind.hpp"

#include <godot_cpp/classes/tile_data.hpp>

using namespace godot;

// Entries 0 to 2 of the table in _warn cover the layer, the node and its place, so this one
// indexes the fourth.
enum { NO_SUCH_DATA = 3 };

class TWGetCellAction : public TWMachineAction {
	TW_KIND(TWGetCellAction, TWMachineAction,
			"Ask a tile map what is at a place. What am I standing on? Is there floor ahead of me? What is in the cell the mouse is over? It reads a TileMapLayer, Godot's grid of tiles. Most often the answer is the tile's **custom data**. The tile set author marks some tiles \"ice\" or \"lava\" under a name like `surface`, and this reads that name back, so one action covers every kind of ground.")

	TW_ENUM(At, A_NODE, THE_MOUSE)

	NodePath layer_path;
	At at = A_NODE;
	NodePath at_node_path;
	Vector2i cell_offset;
	StringName data_name;
	StringName store_in;
	StringName store_has_tile_in;
	StringName store_cell_in;
	StringName found_event;
	StringName empty_event;

	String summary_default() const override {
		if (!data_name.is_empty()) {
			return vformat("%s = the %s of the tile", store_in, data_name);
		}
		if (at == THE_MOUSE) {
			return "Look at the tile under the mouse";
		}
		// The offset (0, 1) reads as "under it", while any other is shown as numbers, such as "(1,
		// 0)".
		return vformat("Look at the tile %s",
				cell_offset == Vector2i(0, 1) ? String("under it") : UtilityFunctions::str(cell_offset));
	}

	void _warn(TWMachineBase *m, int32_t index, int32_t which, Node *node) const {
		static constexpr Warning warnings[] = {
			"Get Cell on {machine}: {no_layer}. Pick the TileMapLayer to look at under Layer.",
			"Get Cell on {machine}: there is no node at At Node to look under. Pick one, or leave it empty for Self.",
			"Get Cell on {machine}: {no_place}.",
			"Get Cell on {machine}: {layer}'s tile set has no custom data called \"{data}\", so {variable} is always left empty. Its custom data is {all_data}.",
		};
		TileMapLayer *layer = Object::cast_to<TileMapLayer>(node);
		// The missing data warning lists the names that the layer does have, so it needs a real
		// TileMapLayer. The other warnings also accept a null node or one of another type.
		if (layer || which != NO_SUCH_DATA) {
			report_warning(warnings, which, m, index,
					{ { "no_layer", no_layer_words(node, "look at") },
							{ "no_place", node ? no_place_words(node, "At Node") : String() }, { "layer", node },
							{ "data", data_name }, { "variable", store_in },
							{ "all_data",
									which == NO_SUCH_DATA ? addon::tiles.call(TW_NAME("data_names"), layer)
														  : Variant() } });
		}
	}
};

static Variant custom_data_of(Work<TWGetCellAction> &work, TileMapLayer *layer, const Vector2i &cell) {
	// With no variable to fill or no data name, the tile set is not consulted, so an action that
	// only checks for a tile gets no warning about custom data.
	if (is_empty(work->store_in) || is_empty(work->data_name)) {
		return Variant();
	}
	const String name = work->data_name;
	const Ref<TileSet> tiles = layer->get_tile_set();
	// A layer without a tile set gets the same warning as an unknown name. The caller still goes
	// on to store the cell and the flag and to send its event, with nil as the data.
	if (tiles.is_null() || !tiles->has_custom_data_layer_by_name(name)) {
		TW_WARN(work, _warn, NO_SUCH_DATA, layer);
		return Variant();
	}
	// A list would otherwise be the tile set's own, which a design could then change for every such tile.
	const TileData *tile = layer->get_cell_tile_data(cell);
	// An empty cell has no tile data, which gives nil without a warning.
	return tile ? own_copy(tile->get_custom_data(name)) : Variant();
}

static void look(Work<TWGetCellAction> &work) {
	const auto [layer, cell] = pick_cell(work);
	// Without a layer nothing is stored and neither event is sent, so a failed lookup is not
	// mistaken for an empty cell.
	if (!layer) {
		return;
	}
	// Godot returns -1 as the source id of a cell that holds no tile.
	const bool has_tile = layer->get_cell_source_id(cell) != -1;
	const Variant data = custom_data_of(work, layer, cell);
	work.store(work->store_cell_in, cell);
	work.store(work->store_has_tile_in, has_tile);
	work.store(work->store_in, data);
	work.send(has_tile ? work->found_event : work->empty_event);
}

TW_DESCRIBE(TWGetCellAction) {
	kind.script("get_tile");
	kind.key("get_cell");
	kind.does<look>();

	TW_SETTING(layer_path, "The TileMapLayer to ask. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(at, "Where to look.");
	TW_SETTING(at_node_path,
			"The node whose place to look at, for A Node. Leave empty for Self, the node this Machine works on.")
			.shown_for<&self_type::at, A_NODE>();
	TW_SETTING(cell_offset,
			"Look this many cells across and down from there. (0, 1) is the cell below, the one you stand on, and (1, 0) is the next one along.");
	TW_SETTING(data_name,
			"The name of the custom data to read off the tile, as the tile set calls it, such as \"surface\", \"damage\" or \"slippery\".");
	TW_SETTING(store_in,
			"The variable that custom data goes into. Empty when the cell is empty or the tile does not carry it.");
	TW_SETTING(store_has_tile_in, "Store whether there is a tile there at all, as true or false.");
	TW_SETTING(store_cell_in, "Store which cell was looked at, as a pair of whole numbers.");
	TW_SETTING(found_event, "Event sent when there is a tile there.");
	TW_SETTING(empty_event, "Event sent when the cell is empty, such as a ledge ahead or a hole in the floor.");

	// Only node has a default, so a caller may leave it out but must pass the other three.
	TW_METHOD(_warn, "m", "index", "which", "node", DEFVAL(Variant()));
}
