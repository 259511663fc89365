#pragma once

#include "base/places.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>

namespace godot {

// The engine counts cells, tiles and pieces in 32 bits. A number beyond them must not come round to one that exists.
inline int32_t in_32_bits(int64_t number) {
	return int32_t(CLAMP(number, int64_t(INT32_MIN), int64_t(INT32_MAX)));
}

// The cell that a place in the world lies in. Without a tile set a layer has no cells to speak of, and the engine would
// complain at every ask.
inline Vector2i cell_at(const TileMapLayer &layer, const Variant &place) {
	return layer.get_tile_set().is_valid() ? layer.local_to_map(layer.to_local(as_vector2(place))) : Vector2i();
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
