#pragma once

#include "base/places.hpp"
#include "base/until_changed.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>

namespace godot {

// The engine counts cells, tiles and pieces in 32 bits. A number beyond them must not come round to one that exists.
inline int32_t in_32_bits(int64_t number) {
	return int32_t(CLAMP(number, int64_t(INT32_MIN), int64_t(INT32_MAX)));
}

// Many ask in every frame, and to be handed the tile set takes longer than to find a cell.
inline bool has_tile_set(const TileMapLayer &layer) {
	static UntilChanged<bool> answers("changed");
	return answers.of(&layer, [&](bool &answer) { answer = layer.get_tile_set().is_valid(); });
}

// The cell that a place in the world lies in. Without a tile set a layer has no cells to speak of, and the engine would
// complain at every ask.
inline Vector2i cell_at(const TileMapLayer &layer, const Vector2 &place) {
	return has_tile_set(layer) ? layer.local_to_map(layer.to_local(place)) : Vector2i();
}

// The box that holds the cells, in the map's own measures, with room for what sticks out of them. Without a tile set
// they have no size.

inline AABB box_around(const TileMapLayer &layer, const Rect2i &cells) {
	const Ref<TileSet> tiles = layer.get_tile_set();
	if (tiles.is_null()) {
		return AABB();
	}
	const Vector2i first = cells.position;
	const Vector2i last = cells.get_end() - Vector2i(1, 1);
	Rect2 box(layer.map_to_local(first), Vector2());
	for (const Vector2i &corner : { last, Vector2i(first.x, last.y), Vector2i(last.x, first.y) }) {
		box.expand_to(layer.map_to_local(corner));
	}
	const Vector2 tile = tiles->get_tile_size();
	return AABB(as_vector3(box.position - tile), as_vector3(box.size + tile * 2));
}

inline AABB box_around(const GridMap &grid, const Vector3i &cell) {
	const Vector3 size = grid.get_cell_size();
	return AABB(grid.map_to_local(cell) - size, size * 2);
}

// For a cell that is given as any vector.
inline Vector2i nearest_cell(const Variant &vector) {
	if (vector.get_type() == Variant::VECTOR2I) {
		return vector;
	}
	const Vector2 cell = as_vector2(vector);
	return Vector2i(in_32_bits(to_whole(cell.x)), in_32_bits(to_whole(cell.y)));
}

} // namespace godot
