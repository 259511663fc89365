/*
 * Looks at one cell of a TileMapLayer, found from the place of a node plus an offset in cells. It
 * then asks either whether a tile is there or whether the tile's custom data has the wanted value.
 * The layer and the place are settled first, since both questions need them, and a failure in
 * either warns and says no. An empty cell is an ordinary no, without a warning.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/tile_cells.hpp"

#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>

using namespace godot;

// Picks the text in _warn_tile by position, so both have to keep the same order.
enum { NO_LAYER, NO_NODE, NO_PLACE, NO_SUCH_DATA };

class TWTileCondition : public TWMachineCondition {
	TW_KIND(TWTileCondition, TWMachineCondition,
			"Ask about the tile at a place. Is there floor under my feet? Is there a gap ahead? Am I standing on ice? Tick Invert for the opposite. An enemy uses that to turn around at the edge of a platform, with \"there is a tile ahead and below\" inverted.")

	TW_ENUM(Test, THERE_IS_A_TILE, ITS_DATA_IS)

	Test test = THERE_IS_A_TILE;
	NodePath layer_path;
	NodePath at_node_path;
	// Rows count downwards in Godot's 2D, so (0, 1) is the cell underneath.
	Vector2i cell_offset = Vector2i(0, 1);
	StringName data_name;
	Variant value = "";

	String summary_default() const override {
		return test == ITS_DATA_IS ? vformat("Tile's %s is %s", data_name, value) : String("There is a tile there");
	}

	TW_WARNING(_warn_tile, TWMachineBase *m, int32_t which, Node *node) {
		static constexpr Warning warnings[] = {
			"Tile on {machine}: {no_layer}, so the answer is no. Pick the TileMapLayer to ask under Layer.",
			"Tile on {machine}: there is no node at At Node to look under, so the answer is no. Pick one, or leave it empty for Self.",
			"Tile on {machine}: {no_place}, so the answer is no.",
			"Tile on {machine}: {layer}'s tile set has no custom data called \"{data}\", so the answer is always no. Its custom data is {all_data}.",
		};
		// The words for all four causes are put together on each call, though a text uses only
		// some of them. That is why the costly or risky ones are tied to their cause: data_names
		// is asked only for NO_SUCH_DATA, where the node is known to be a layer.
		report_warning(warnings, which, m,
				{ { "no_layer",
						  node ? vformat("%s is not a TileMapLayer", node->get_name())
							   : String("there is no TileMapLayer here to ask") },
						{ "no_place", which == NO_PLACE && node ? no_place_words(node, "At Node") : String() },
						{ "layer", node }, { "data", data_name },
						{ "all_data",
								which == NO_SUCH_DATA
										? addon::tiles.call("data_names", Object::cast_to<TileMapLayer>(node))
										: Variant() } });
	}
};

// A number matches the same number typed as text.
static bool is_same_data(const Variant &data, const Variant &wanted) {
	return same_value(data, wanted) || (is_text(data) != is_text(wanted) && text_of(data) == text_of(wanted));
}

static bool is_data_as_asked(const Question<TWTileCondition> &question, TileMapLayer *layer, const Vector2i &cell) {
	const StringName name = question->data_name;
	const Ref<TileSet> set = layer->get_tile_set();
	// The order matters, as the tile set has to exist before it can be asked. It gives -1 for a
	// name it doesn't know. This is settled before the cell is read, so a wrong name is reported
	// even where there is no tile, and the engine is never asked for data the set doesn't have.
	if (name.is_empty() || set.is_null() || set->get_custom_data_layer_by_name(name) < 0) {
		return TW_REFUSE(question, _warn_tile, NO_SUCH_DATA, layer);
	}
	const TileData *tile = layer->get_cell_tile_data(cell);
	// An empty cell has no tile data and gives a null, which the next line turns into a no.
	const Variant data = tile ? tile->get_custom_data(name) : Variant();
	return !holds_nothing(data) && is_same_data(data, question->value);
}

static bool holds(Question<TWTileCondition> &question) {
	Node *node = question.node(question->layer_path);
	// An empty path means Self, which is often not a layer. The cast then gives null, while node
	// still holds what was found, so the warning can name it.
	TileMapLayer *layer = Object::cast_to<TileMapLayer>(node);
	if (!layer) {
		return TW_REFUSE(question, _warn_tile, NO_LAYER, node);
	}
	Node *at = question.node(question->at_node_path);
	const Place place = Place::of(at);
	if (place.kind == Place::NOWHERE) {
		// NO_NODE means the path led nowhere. NO_PLACE means a node was found but has no position
		// to look from.
		return TW_REFUSE(question, _warn_tile, at ? NO_PLACE : NO_NODE, at);
	}
	// The offset is added in cells, not in pixels. A node in cell (4, 7) with the offset (0, 1)
	// asks about cell (4, 8), whatever the size of the tiles.
	const Vector2i cell = cell_at(*layer, place.flat()) + question->cell_offset;
	// Godot gives the source id -1 for a cell without a tile.
	return question->test == TWTileCondition::THERE_IS_A_TILE ? layer->get_cell_source_id(cell) != -1
															  : is_data_as_asked(question, layer, cell);
}

TW_DESCRIBE(TWTileCondition) {
	kind.check<holds>();

	TW_SETTING(test, "What to ask.");
	TW_SETTING(layer_path, "The TileMapLayer to ask. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(at_node_path, "The node whose place to look at. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(cell_offset,
			"Look this many cells across and down from there. (0, 1) is the cell below, the ground you are standing on.");
	TW_SETTING(data_name,
			"The name of the custom data to read off the tile, as the tile set calls it, such as \"surface\" or \"damage\".")
			.shown_for<&self_type::test, ITS_DATA_IS>();
	TW_SETTING(value, "The value it has to be, for Its Data Is.")
			.declared(Variant::STRING)
			.shown_for<&self_type::test, ITS_DATA_IS>();
}
