#pragma once

#include "kind/work.hpp"
#include "toolbox/gameplay/tile_cells.hpp"
#include "toolbox/input/pointer.hpp"

#include <godot_cpp/classes/tile_set.hpp>

namespace godot {

// The causes that the tile kinds number alike. Their own follow.
enum { NO_LAYER, NO_NODE, NO_PLACE };

// Part of a warning: why there is no layer to `verb`.
inline String no_layer_words(const Node *node, const char *verb) {
	return node ? vformat("%s is not a TileMapLayer", node->get_name())
				: vformat("there is no TileMapLayer here to %s", verb);
}

// Null for a node of another class, and for one outside the tree.
template <typename Map>
Map *as_map(Node *node) {
	return node && node->is_inside_tree() ? Object::cast_to<Map>(node) : nullptr;
}

// The cell that the settings `layer_path`, `at`, `at_node_path` and `cell_offset` name.
struct PickedCell {
	// Null once a warning has said what is missing.
	TileMapLayer *layer = nullptr;
	Vector2i cell;
};

template <typename T>
PickedCell pick_cell(const Work<T> &work) {
	Node *node = work.node(work->layer_path);
	TileMapLayer *layer = as_map<TileMapLayer>(node);
	if (!layer) {
		TW_WARN(work, _warn, NO_LAYER, node);
		return {};
	}
	Vector2 place;
	if (work->at == T::THE_MOUSE) {
		place = pointer_in_2d(layer->get_viewport());
	} else {
		Node *at = work.node(work->at_node_path);
		const Place found = Place::of(at);
		if (found.kind == Place::NOWHERE) {
			TW_WARN(work, _warn, at ? NO_PLACE : NO_NODE, at);
			return {};
		}
		place = found.flat();
	}
	return { layer, cell_at(*layer, place) + work->cell_offset };
}

} // namespace godot
