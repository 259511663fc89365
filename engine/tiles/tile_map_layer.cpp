/*
 * Keeps the cells of a 2D layer in a sparse map from coordinates to source, atlas coordinates and
 * alternative, and turns that map into bytes and back. The cells hold numbers only, so they can be
 * set before there is a tile set; their tile data is looked up anew on each request. Questions of
 * geometry are passed on to the tile set and fail with an error without one. The signal "changed"
 * follows a new tile set or loaded data, while set_cell does not send it.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>

namespace godot {

// Beside the number of an alternative: whether the tile is mirrored or turned.
static const int32_t turns = 4096 | 8192 | 16384;

void TileMapLayer::set_tile_set(const Ref<TileSet> &p_tile_set) {
	tile_set = p_tile_set;
	emit_signal(SNAME("changed"));
}

void TileMapLayer::set_cell(
		const Vector2i &p_coords, int32_t p_source_id, const Vector2i &p_atlas_coords, int32_t p_alternative_tile) {
	// One -1 among the three is enough to erase the cell, so the map never gets a half-empty entry
	// from here.
	if (p_source_id == -1 || p_atlas_coords == Vector2i(-1, -1) || p_alternative_tile == -1) {
		cells.erase(p_coords);
	} else {
		cells[p_coords] = { p_source_id, p_atlas_coords, p_alternative_tile };
	}
}

int32_t TileMapLayer::get_cell_source_id(const Vector2i &p_coords) const {
	const auto cell = cells.find(p_coords);
	return cell == cells.end() ? -1 : cell->second.source_id;
}

Vector2i TileMapLayer::get_cell_atlas_coords(const Vector2i &p_coords) const {
	const auto cell = cells.find(p_coords);
	return cell == cells.end() ? Vector2i(-1, -1) : cell->second.atlas_coords;
}

TileData *TileMapLayer::get_cell_tile_data(const Vector2i &p_coords) const {
	const auto cell = cells.find(p_coords);
	// get_source reports an error for an unknown id, so has_source is asked first and a cell whose
	// source is gone quietly gives null.
	if (cell == cells.end() || tile_set.is_null() || !tile_set->has_source(cell->second.source_id)) {
		return nullptr;
	}
	const Ref<TileSetSource> source = tile_set->get_source(cell->second.source_id);
	const TileSetAtlasSource *atlas = Object::cast_to<TileSetAtlasSource>(source.ptr());
	// The atlas is asked for the plain alternative, without the bits for mirroring and turning:
	// 4097 becomes 1.
	return atlas ? atlas->get_tile_data(cell->second.atlas_coords, cell->second.alternative_tile & ~turns) : nullptr;
}

Rect2i TileMapLayer::get_used_rect() const {
	Rect2i used;
	for (const auto &[coords, cell] : cells) {
		const Rect2i one(coords, Vector2i(1, 1));
		// The first cell replaces the empty rectangle. Merging with it would stretch the result to
		// (0, 0). Cells (2, 3) and (4, 3) give position (2, 3) and size (3, 1).
		used = used.has_area() ? used.merge(one) : one;
	}
	return used;
}

TypedArray<Vector2i> TileMapLayer::get_surrounding_cells(const Vector2i &p_coords) {
	TypedArray<Vector2i> around;
	ERR_FAIL_COND_V(tile_set.is_null(), around);
	for (const TileSet::Edge &edge : tile_set->get_edges()) {
		if (edge.is_side) {
			// An edge lies halfway to the neighbour, so twice its offset leads to the neighbour's
			// centre. From square (0, 0), (4, 4) + 2 * (4, 0) = (12, 4), which is cell (1, 0).
			around.push_back(
					tile_set->get_cell_at_eighths(tile_set->get_centre_in_eighths(p_coords) + edge.offset * 2));
		}
	}
	return around;
}

Vector2 TileMapLayer::map_to_local(const Vector2i &p_map_position) const {
	ERR_FAIL_COND_V(tile_set.is_null(), Vector2());
	return tile_set->map_to_local(p_map_position);
}

Vector2i TileMapLayer::local_to_map(const Vector2 &p_local_position) const {
	ERR_FAIL_COND_V(tile_set.is_null(), Vector2i());
	return tile_set->local_to_map(p_local_position);
}

// Numbers of two bytes, the lower one first: the format's version, then six for each cell.

static const int64_t numbers_a_cell = 6;

void TileMapLayer::set_tile_map_data_from_array(const PackedByteArray &p_tile_map_layer_data) {
	// Comes before the checks, so data that is refused leaves the layer empty.
	cells.clear();
	const uint8_t *bytes = p_tile_map_layer_data.ptr();
	const int64_t count = p_tile_map_layer_data.size() / 2;
	// Empty data is valid and means no cells. No signal is sent for it.
	if (count == 0) {
		return;
	}
	const auto number = [bytes](int64_t at) { return uint16_t(bytes[at * 2] | bytes[at * 2 + 1] << 8); };
	ERR_FAIL_COND_MSG(number(0) != 0, "Unsupported tile map data format.");
	// Two cells need 1 + 2 * 6 = 13 numbers, or 26 bytes.
	ERR_FAIL_COND_MSG(p_tile_map_layer_data.size() % 2 != 0 || (count - 1) % numbers_a_cell != 0,
			"Corrupted tile map data: tiles might be missing.");
	for (int64_t at = 1; at < count; at += numbers_a_cell) {
		// Only the coordinates are signed: 65535 is read as -1 here, while the numbers below stay
		// as they are.
		const Vector2i coords(int16_t(number(at)), int16_t(number(at + 1)));
		set_cell(coords, number(at + 2), Vector2i(number(at + 3), number(at + 4)), number(at + 5));
	}
	emit_signal(SNAME("changed"));
}

PackedByteArray TileMapLayer::get_tile_map_data_as_array() const {
	PackedByteArray bytes;
	// An empty layer saves no version either, which the loader accepts as no data.
	if (cells.empty()) {
		return bytes;
	}
	const auto write = [&bytes](int32_t number) {
		// Only the low 16 bits are kept. -2 is written as 0xFE, 0xFF and comes back through
		// int16_t.
		bytes.push_back(uint8_t(number));
		bytes.push_back(uint8_t(number >> 8));
	};
	write(0);
	for (const auto &[coords, cell] : cells) {
		// The order has to match the one in which set_tile_map_data_from_array reads the six
		// numbers.
		for (const int32_t number : { coords.x, coords.y, cell.source_id, cell.atlas_coords.x, cell.atlas_coords.y,
					 cell.alternative_tile }) {
			write(number);
		}
	}
	return bytes;
}

void TileMapLayer::_bind_methods() {
	Binder<TileMapLayer> bind;
	bind.property("tile_map_data", "set_tile_map_data_from_array", &TileMapLayer::set_tile_map_data_from_array,
			"get_tile_map_data_as_array", &TileMapLayer::get_tile_map_data_as_array);
	bind.property("tile_set", &TileMapLayer::set_tile_set, &TileMapLayer::get_tile_set);
	bind.field("collision_enabled", &TileMapLayer::collision_enabled);
	bind.method(D_METHOD("update_internals"), &TileMapLayer::update_internals);
	// With just the coordinates given, the source is -1 and the call erases the cell.
	bind.method(D_METHOD("set_cell", "coords", "source_id", "atlas_coords", "alternative_tile"),
			&TileMapLayer::set_cell, DEFVAL(-1), DEFVAL(Vector2i(-1, -1)), DEFVAL(0));
	bind.method(D_METHOD("erase_cell", "coords"), &TileMapLayer::erase_cell);
	bind.method(D_METHOD("get_cell_source_id", "coords"), &TileMapLayer::get_cell_source_id);
	bind.method(D_METHOD("get_cell_tile_data", "coords"), &TileMapLayer::get_cell_tile_data);
	bind.method(D_METHOD("get_cell_atlas_coords", "coords"), &TileMapLayer::get_cell_atlas_coords);
	bind.method(D_METHOD("get_used_rect"), &TileMapLayer::get_used_rect);
	bind.method(D_METHOD("get_surrounding_cells", "coords"), &TileMapLayer::get_surrounding_cells);
	bind.method(D_METHOD("set_cells_terrain_connect", "cells", "terrain_set", "terrain", "ignore_empty_terrains"),
			&TileMapLayer::set_cells_terrain_connect, DEFVAL(true));
	bind.method(D_METHOD("set_cells_terrain_path", "path", "terrain_set", "terrain", "ignore_empty_terrains"),
			&TileMapLayer::set_cells_terrain_path, DEFVAL(true));
	bind.method(D_METHOD("map_to_local", "map_position"), &TileMapLayer::map_to_local);
	bind.method(D_METHOD("local_to_map", "local_position"), &TileMapLayer::local_to_map);

	// Sent by set_tile_set and set_tile_map_data_from_array.
	bind.signal("changed");
}

} // namespace godot
