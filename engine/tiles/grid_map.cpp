/*
 * Holds the pieces of a mesh library by number, and a sparse 3D grid whose cells refer to those
 * numbers. Saved paths such as item/3/name fill the library one setting at a time. The grid keeps
 * its cells in one map under a 64-bit key that packs the three coordinates, so setting, reading,
 * listing and saving cells all rest on the same key layout. Piece numbers are not checked against
 * the library when a cell is set.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/core/property_info.hpp>

namespace godot {

// The pieces, saved as "item/3/name".

bool MeshLibrary::_set(const StringName &p_name, const Variant &p_value) {
	const PackedStringArray parts = String(p_name).split("/");
	if (parts.size() != 3 || parts[0] != "item") {
		return false;
	}
	// The first setting to arrive for a number creates its item, so settings may come in whatever
	// order.
	items[int32_t(parts[1].to_int())][parts[2]] = p_value;
	return true;
}

bool MeshLibrary::_get(const StringName &p_name, Variant &r_value) const {
	const PackedStringArray parts = String(p_name).split("/");
	const auto item = parts.size() == 3 && parts[0] == "item" ? items.find(int32_t(parts[1].to_int())) : items.end();
	if (item == items.end()) {
		return false;
	}
	// A known item that lacks the setting still counts as found and gives a nil Variant.
	r_value = item->second.get(parts[2], Variant());
	return true;
}

void MeshLibrary::_get_property_list(List<PropertyInfo> *p_list) const {
	for (const auto &[id, item] : items) {
		for (const Variant &setting : item.keys()) {
			p_list->push_back(PropertyInfo(item[setting].get_type(), vformat("item/%d/%s", id, setting)));
		}
	}
}

PackedInt32Array MeshLibrary::get_item_list() const {
	PackedInt32Array ids;
	for (const auto &[id, item] : items) {
		ids.push_back(id);
	}
	return ids;
}

String MeshLibrary::get_item_name(int32_t p_id) const {
	ERR_FAIL_COND_V_MSG(items.count(p_id) == 0, "", vformat("Requested for nonexistent MeshLibrary item '%d'.", p_id));
	return items.at(p_id).get("name", "");
}

void MeshLibrary::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_item_list"), &MeshLibrary::get_item_list);
	ClassDB::bind_method(D_METHOD("get_item_name", "id"), &MeshLibrary::get_item_name);
}

// The grid.

static uint64_t key_of(const Vector3i &p_cell) {
	// A coordinate keeps its low 16 bits, so it has to lie from -32768 to 32767 for cells to stay
	// apart. The cast to uint16_t keeps a negative x out of the bits of y and z: (-1, 2, 0)
	// becomes 0x2FFFF.
	return uint64_t(uint16_t(p_cell.x)) | uint64_t(uint16_t(p_cell.y)) << 16 | uint64_t(uint16_t(p_cell.z)) << 32;
}

void GridMap::set_cell_size(const Vector3 &p_size) {
	// local_to_map divides by the size, so zero and negative sizes are refused and the old size
	// stays.
	ERR_FAIL_COND(p_size.x < 0.001 || p_size.y < 0.001 || p_size.z < 0.001);
	cell_size = p_size;
}

void GridMap::set_cell_item(const Vector3i &p_position, int32_t p_item, int32_t p_orientation) {
	if (p_item < 0) {
		cells.erase(key_of(p_position));
	} else {
		cells[key_of(p_position)] = { uint16_t(p_item), uint8_t(p_orientation) };
	}
}

int32_t GridMap::get_cell_item(const Vector3i &p_position) const {
	const auto cell = cells.find(key_of(p_position));
	return cell == cells.end() ? INVALID_CELL_ITEM : cell->second.item;
}

int32_t GridMap::get_cell_item_orientation(const Vector3i &p_position) const {
	const auto cell = cells.find(key_of(p_position));
	return cell == cells.end() ? -1 : cell->second.orientation;
}

// Six ways to lay a cube down, each in its four turns about z.
int32_t GridMap::get_orthogonal_index_from_basis(const Basis &p_basis) const {
	const Basis roll(0, -1, 0, 1, 0, 0, 0, 0, 1);
	const Basis laid[] = { Basis(), Basis(1, 0, 0, 0, 0, -1, 0, 1, 0), Basis(1, 0, 0, 0, -1, 0, 0, 0, -1),
		Basis(1, 0, 0, 0, 0, 1, 0, -1, 0), Basis(0, 0, 1, 0, 1, 0, -1, 0, 0), Basis(0, 0, 1, 0, -1, 0, 1, 0, 0) };
	// Rounding makes the entries whole, so a basis with small errors can still match in the
	// comparison below.
	Basis wanted = p_basis;
	for (Vector3 &row : wanted.rows) {
		row = row.round();
	}
	int32_t index = 0;
	for (Basis basis : laid) {
		// The index runs on through both loops: it is four times the place in the list plus the
		// turns. A quarter turn about z alone gives 1, a half turn about x gives 8.
		for (int turns = 0; turns < 4; turns++, index++, basis = roll * basis) {
			if (basis == wanted) {
				return index;
			}
		}
	}
	// A basis that matches none of the 24 gets the same answer as the identity.
	return 0;
}

TypedArray<Vector3i> GridMap::get_used_cells() const {
	TypedArray<Vector3i> used;
	for (const auto &[key, cell] : cells) {
		// The casts to int16_t bring the sign back: 0xFFFF in the key is -1 again.
		used.push_back(Vector3i(int16_t(key), int16_t(key >> 16), int16_t(key >> 32)));
	}
	return used;
}

Vector3 GridMap::map_to_local(const Vector3i &p_map_position) const {
	return (Vector3(p_map_position) + Vector3(0.5, 0.5, 0.5)) * cell_size;
}

Vector3i GridMap::local_to_map(const Vector3 &p_local_position) const {
	// Floor, not truncation, keeps cells below zero apart from cell 0: -0.5 with a size of 2 lies
	// in cell -1.
	return Vector3i((p_local_position / cell_size).floor());
}

// Three numbers a cell: the two halves of its key, then the piece with its orientation above it.

void GridMap::set_data(const Dictionary &p_data) {
	const PackedInt32Array numbers = p_data.get("cells", PackedInt32Array());
	// Checked before the clearing, so data of a wrong length leaves the old cells in place. Data
	// without "cells" empties the grid.
	ERR_FAIL_COND(numbers.size() % 3 != 0);
	cells.clear();
	for (int64_t at = 0; at < numbers.size(); at += 3) {
		// The cast to uint32_t stops a negative first number from spreading its sign over the half
		// that holds z.
		const uint64_t key = uint32_t(numbers[at]) | uint64_t(uint16_t(numbers[at + 1])) << 32;
		// The third number 131079 is 2 * 65536 + 7, so piece 7 with orientation 2.
		cells[key] = { uint16_t(numbers[at + 2]), uint8_t(numbers[at + 2] >> 16 & 31) };
	}
}

Dictionary GridMap::get_data() const {
	PackedInt32Array numbers;
	for (const auto &[key, cell] : cells) {
		numbers.push_back(int32_t(key));
		numbers.push_back(int32_t(key >> 32));
		numbers.push_back(cell.item | cell.orientation << 16);
	}
	Dictionary data;
	data["cells"] = numbers;
	return data;
}

void GridMap::_bind_methods() {
	Binder<GridMap> bind;
	bind.property("mesh_library", &GridMap::set_mesh_library, &GridMap::get_mesh_library);
	bind.property("cell_size", &GridMap::set_cell_size, &GridMap::get_cell_size);
	bind.field("collision_layer", &GridMap::collision_layer);
	bind.field("collision_mask", &GridMap::collision_mask);
	bind.property("data", "_set_data", &GridMap::set_data, "_get_data", &GridMap::get_data);
	// With the orientation left out a cell gets 0, the index of the identity basis.
	bind.method(D_METHOD("set_cell_item", "position", "item", "orientation"), &GridMap::set_cell_item, DEFVAL(0));
	bind.method(D_METHOD("get_cell_item", "position"), &GridMap::get_cell_item);
	bind.method(D_METHOD("get_cell_item_orientation", "position"), &GridMap::get_cell_item_orientation);
	bind.method(D_METHOD("get_orthogonal_index_from_basis", "basis"), &GridMap::get_orthogonal_index_from_basis);
	bind.method(D_METHOD("get_used_cells"), &GridMap::get_used_cells);
	bind.method(D_METHOD("local_to_map", "local_position"), &GridMap::local_to_map);
	bind.method(D_METHOD("map_to_local", "map_position"), &GridMap::map_to_local);
}

} // namespace godot
