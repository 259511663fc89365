/*
 * Converts between cells and positions for the four tile shapes, lists the edges where tiles
 * touch, and stores sources, custom data layers and other settings under their saved names. The
 * geometry goes through one model of shifted rows: to_rows and from_rows undo each other, and a
 * layout in columns is turned into rows first and back at the end. Centres and edges are also
 * given in eighths of a tile, as whole numbers that can be compared exactly. Terrain sets and
 * terrains have no storage of their own: their counts, modes and names are read from the saved
 * settings.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/core/property_info.hpp>

#include <cmath>
#include <utility>

namespace godot {

TileSet::~TileSet() {
	// Sources are reference counted and may outlive the tile set, so their pointer back to it has
	// to be cleared.
	for (const auto &[id, source] : sources) {
		source->set_tile_set(nullptr);
	}
}

// With equal names the first layer wins. No match gives -1, without an error.
int32_t TileSet::get_custom_data_layer_by_name(const String &p_layer_name) const {
	for (int32_t i = 0; i < get_custom_data_layers_count(); i++) {
		if (custom_data_layers[size_t(i)].name == p_layer_name) {
			return i;
		}
	}
	return -1;
}

String TileSet::get_custom_data_layer_name(int32_t p_layer_index) const {
	ERR_FAIL_INDEX_V(p_layer_index, get_custom_data_layers_count(), "");
	return custom_data_layers[size_t(p_layer_index)].name;
}

Variant::Type TileSet::get_custom_data_layer_type(int32_t p_layer_index) const {
	ERR_FAIL_INDEX_V(p_layer_index, get_custom_data_layers_count(), Variant::NIL);
	return custom_data_layers[size_t(p_layer_index)].type;
}

void TileSet::set_source(int32_t p_source_id, const Ref<TileSetSource> &p_source) {
	ERR_FAIL_COND(p_source.is_null());
	// The source gets a plain pointer to this tile set, which the destructor takes back.
	p_source->set_tile_set(this);
	sources[p_source_id] = p_source;
}

Ref<TileSetSource> TileSet::get_source(int32_t p_source_id) const {
	const auto found = sources.find(p_source_id);
	// An unknown id is an error here, so callers that are not sure ask has_source first.
	ERR_FAIL_COND_V_MSG(
			found == sources.end(), Ref<TileSetSource>(), vformat("No TileSet atlas source with id %d.", p_source_id));
	return found->second;
}

// Cells. All but the squares stand in rows that reach into each other, every other one half a cell aside. Where it is
// columns that do so, x and y change places, and right and down with them.

static double get_row_share(TileSet::TileShape p_shape) {
	// The distance from one row to the next, as a share of the tile's height. Rows of hexagons
	// overlap by a quarter, isometric ones by half.
	return p_shape == TileSet::TILE_SHAPE_ISOMETRIC ? 0.5 : p_shape == TileSet::TILE_SHAPE_HEXAGON ? 0.75 : 1.0;
}

// Its own inverse. The stacked layouts look the same either way and stay as they are.
static TileSet::TileLayout turned(TileSet::TileLayout p_layout) {
	switch (p_layout) {
		case TileSet::TILE_LAYOUT_STAIRS_RIGHT:
			return TileSet::TILE_LAYOUT_STAIRS_DOWN;
		case TileSet::TILE_LAYOUT_STAIRS_DOWN:
			return TileSet::TILE_LAYOUT_STAIRS_RIGHT;
		case TileSet::TILE_LAYOUT_DIAMOND_RIGHT:
			return TileSet::TILE_LAYOUT_DIAMOND_DOWN;
		case TileSet::TILE_LAYOUT_DIAMOND_DOWN:
			return TileSet::TILE_LAYOUT_DIAMOND_RIGHT;
		default:
			return p_layout;
	}
}

// How far aside a cell stands, in halves, and in which row.
static Vector2i to_rows(TileSet::TileLayout p_layout, int32_t x, int32_t y) {
	// In STACKED, cell (1, 1) gives (3, 1): one and a half cells aside in row 1. The & 1 gives 1
	// for odd negative rows too. Halves and row are both even or both odd, except in
	// STACKED_OFFSET, where they always differ. local_to_map and from_rows rely on this.
	switch (p_layout) {
		case TileSet::TILE_LAYOUT_STACKED:
			return Vector2i(2 * x + (y & 1), y);
		case TileSet::TILE_LAYOUT_STACKED_OFFSET:
			return Vector2i(2 * x + 1 - (y & 1), y);
		case TileSet::TILE_LAYOUT_STAIRS_RIGHT:
			return Vector2i(2 * x + y, y);
		case TileSet::TILE_LAYOUT_STAIRS_DOWN:
			return Vector2i(x, 2 * y + x);
		case TileSet::TILE_LAYOUT_DIAMOND_RIGHT:
			return Vector2i(x + y, y - x);
		case TileSet::TILE_LAYOUT_DIAMOND_DOWN:
			return Vector2i(x - y, x + y);
	}
	return Vector2i();
}

static Vector2i from_rows(TileSet::TileLayout p_layout, int32_t p_halves, int32_t p_row) {
	// The divisions leave no remainder as long as halves and row come from the same layout, so
	// rounding toward zero does no harm below zero. In DIAMOND_DOWN, (1, 3) gives (2, 1), and
	// to_rows leads back to (1, 3).
	switch (p_layout) {
		case TileSet::TILE_LAYOUT_STACKED:
			return Vector2i((p_halves - (p_row & 1)) / 2, p_row);
		case TileSet::TILE_LAYOUT_STACKED_OFFSET:
			return Vector2i((p_halves - 1 + (p_row & 1)) / 2, p_row);
		case TileSet::TILE_LAYOUT_STAIRS_RIGHT:
			return Vector2i((p_halves - p_row) / 2, p_row);
		case TileSet::TILE_LAYOUT_STAIRS_DOWN:
			return Vector2i(p_halves, (p_row - p_halves) / 2);
		case TileSet::TILE_LAYOUT_DIAMOND_RIGHT:
			return Vector2i((p_halves - p_row) / 2, (p_halves + p_row) / 2);
		case TileSet::TILE_LAYOUT_DIAMOND_DOWN:
			return Vector2i((p_halves + p_row) / 2, (p_row - p_halves) / 2);
	}
	return Vector2i();
}

Vector2 TileSet::map_to_local(const Vector2i &p_map_position) const {
	Vector2 place = p_map_position;
	if (tile_shape != TILE_SHAPE_SQUARE) {
		const bool in_columns = tile_offset_axis == TILE_OFFSET_AXIS_VERTICAL;
		// For columns, the coordinates and the layout are both swapped, so the code for rows
		// serves them too. The result is swapped back below.
		const Vector2i cell = in_columns ? to_rows(turned(tile_layout), p_map_position.y, p_map_position.x)
										 : to_rows(tile_layout, p_map_position.x, p_map_position.y);
		place = Vector2(cell.x * 0.5, cell.y * get_row_share(tile_shape));
		if (in_columns) {
			std::swap(place.x, place.y);
		}
	}
	// The half leads from the tile's corner to its centre. Isometric cell (0, 1) in STACKED with
	// tiles of 64 by 32 gives (0.5, 0.5) + (0.5, 0.5) = (1, 1) tiles, so (64, 32).
	return (place + Vector2(0.5, 0.5)) * Vector2(tile_size);
}

Vector2i TileSet::local_to_map(const Vector2 &p_local_position) const {
	Vector2 place = p_local_position / Vector2(tile_size);
	if (tile_shape == TILE_SHAPE_SQUARE) {
		return Vector2i(place.floor());
	}
	const bool in_columns = tile_offset_axis == TILE_OFFSET_AXIS_VERTICAL;
	if (in_columns) {
		std::swap(place.x, place.y);
	}
	const TileLayout layout = in_columns ? turned(tile_layout) : tile_layout;
	const double share = get_row_share(tile_shape);
	// The last row that begins at or above the point. The row before it may still reach down
	// there: for hexagons at y = 0.8 this is row 1, which begins at 0.75, while row 0 ends at 1.
	const int32_t lower = int32_t(std::floor(place.y / share));

	// Two rows may reach there. The slanted sides say whose cell it is.
	Vector2i nearest;
	double least = INFINITY;
	for (int32_t row = lower; row >= lower - 1; row--) {
		// 1 for rows that stand half a cell aside. Only halves of this parity name a real cell, so
		// the next line rounds to them: in a shifted row, x = 1.2 gives 1, the cell from 0.5 to
		// 1.5.
		const int32_t aside = (row & 1) ^ (layout == TILE_LAYOUT_STACKED_OFFSET);
		const int32_t halves = 2 * int32_t(std::floor(place.x - aside * 0.5)) + aside;
		// How much the cell's height shrinks away from its middle. At the outer side, 0.5 from the
		// middle, it is 0.5 for isometric tiles, 0.25 for hexagons and 0 for half-offset squares.
		// The sum below is thus 0.5 on the cell's outline and less inside.
		const double slant = 2 * (1 - share) * std::abs(place.x - halves * 0.5 - 0.5);
		const double distance = std::abs(place.y - row * share - 0.5) + slant;
		// On a shared outline the lower row wins, as it is tried first.
		if (distance < least) {
			least = distance;
			nearest = from_rows(layout, halves, row);
		}
	}
	if (in_columns) {
		std::swap(nearest.x, nearest.y);
	}
	return nearest;
}

Vector2i TileSet::get_centre_in_eighths(const Vector2i &p_cell) const {
	// Dividing by the tile size makes the result the same for all sizes: square cell (0, 0) has
	// its centre at (4, 4). Rounding removes small floating-point errors, so that centres can be
	// compared with ==.
	return Vector2i((map_to_local(p_cell) / Vector2(tile_size) * 8).round());
}

// Gives a cell for each place, whether or not it is a centre. To know that, compare with
// get_centre_in_eighths.
Vector2i TileSet::get_cell_at_eighths(const Vector2i &p_place) const {
	return local_to_map(Vector2(p_place) / 8 * Vector2(tile_size));
}

std::vector<TileSet::Edge> TileSet::get_edges() const {
	// Those of the lower right quarter. The others mirror them.
	std::vector<Edge> quarter;
	if (tile_shape == TILE_SHAPE_SQUARE) {
		quarter = { { "", true, { 4, 0 } }, { "", false, { 4, 4 } }, { "", true, { 0, 4 } } };
	} else if (tile_shape == TILE_SHAPE_ISOMETRIC) {
		quarter = { { "", false, { 4, 0 } }, { "", true, { 2, 2 } }, { "", false, { 0, 4 } } };
	} else {
		// Half the distance between two rows in eighths, so 3 for hexagons and 4 for half-offset
		// squares. The corner on the right then lies at (4, 2) or (4, 4).
		const int32_t row = int32_t(get_row_share(tile_shape) * 4);
		quarter = { { "", true, { 4, 0 } }, { "", false, { 4, 2 * row - 4 } }, { "", true, { 2, row } },
			{ "", false, { 0, 4 } } };
		// The square and isometric quarters stay the same under this swap, so they do not need it.
		if (tile_offset_axis == TILE_OFFSET_AXIS_VERTICAL) {
			for (Edge &edge : quarter) {
				std::swap(edge.offset.x, edge.offset.y);
			}
		}
	}
	// Sorts the edges by angle from the right side on, clockwise as y points down. Edges on an
	// axis come out of two mirrorings with the same angle and fall together: a square's twelve
	// become eight.
	std::map<double, Edge> by_angle;
	for (const Vector2i &mirror : { Vector2i(1, 1), Vector2i(-1, 1), Vector2i(-1, -1), Vector2i(1, -1) }) {
		for (const Edge &edge : quarter) {
			const Vector2i to = edge.offset * mirror;
			const char *down = to.y == 0 ? "" : to.y > 0 ? "bottom_" : "top_";
			const char *across = to.x == 0 ? "" : to.x > 0 ? "right_" : "left_";
			// The names have to match those under which tiles save their terrains: (4, 4) is
			// bottom_right_corner and (4, 0) is right_side.
			const String name = vformat("%s%s%s", down, across, edge.is_side ? "side" : "corner");
			by_angle[Math::fposmod(std::atan2(to.y, to.x), Math::TAU)] = { name, edge.is_side, to };
		}
	}
	std::vector<Edge> edges;
	for (const auto &[angle, edge] : by_angle) {
		edges.push_back(edge);
	}
	return edges;
}

// As it is saved.

static int32_t number_after(const String &p_name, const String &p_start) {
	// For terrain_set_2/mode and the start terrain_set_ this is 2. A name that starts otherwise
	// gives -1.
	return p_name.begins_with(p_start) ? int32_t(p_name.trim_prefix(p_start).get_slicec('/', 0).to_int()) : -1;
}

int32_t TileSet::count_saved(const String &p_start) const {
	int32_t count = 0;
	for (const KeyValue<StringName, Variant> &other : others) {
		// Counts up to the highest number, gaps included: with only sets 0 and 2 saved the count
		// is 3. Names that do not match add 0.
		count = MAX(count, number_after(other.key, p_start) + 1);
	}
	return count;
}

TileSet::TerrainMode TileSet::get_terrain_set_mode(int32_t p_terrain_set) const {
	ERR_FAIL_INDEX_V(p_terrain_set, get_terrain_sets_count(), TERRAIN_MODE_MATCH_CORNERS_AND_SIDES);
	// A set that was saved without a mode reads as 0, since a nil Variant converts to that.
	return TerrainMode(int(get(vformat("terrain_set_%d/mode", p_terrain_set))));
}

int32_t TileSet::get_terrains_count(int32_t p_terrain_set) const {
	ERR_FAIL_INDEX_V(p_terrain_set, get_terrain_sets_count(), -1);
	return count_saved(vformat("terrain_set_%d/terrain_", p_terrain_set));
}

String TileSet::get_terrain_name(int32_t p_terrain_set, int32_t p_terrain_index) const {
	// For an unknown set the count is -1, so the index fails here as well and the name is empty.
	ERR_FAIL_INDEX_V(p_terrain_index, get_terrains_count(p_terrain_set), String());
	const Variant *name = others.getptr(vformat("terrain_set_%d/terrain_%d/name", p_terrain_set, p_terrain_index));
	// Terrains without a saved name, such as those in a gap, get one made from their number.
	return name ? String(*name) : vformat("Terrain %d", p_terrain_index);
}

bool TileSet::_set(const StringName &p_name, const Variant &p_value) {
	const String name = p_name;
	if (const int32_t source = number_after(name, "sources/"); source >= 0) {
		set_source(source, p_value);
		return true;
	}
	if (const int32_t layer = number_after(name, "custom_data_layer_"); layer >= 0) {
		// Layers may arrive in whatever order: a setting for layer 2 makes layers 0 and 1 as well.
		if (layer >= get_custom_data_layers_count()) {
			custom_data_layers.resize(size_t(layer) + 1);
		}
		if (name.ends_with("/name")) {
			custom_data_layers[size_t(layer)].name = p_value;
		} else if (name.ends_with("/type")) {
			custom_data_layers[size_t(layer)].type = Variant::Type(int(p_value));
		}
		return true;
	}
	// Leaves plain names such as tile_size to the bound fields.
	if (!name.contains("/")) {
		return false;
	}
	// Kept under the full name even if nothing here reads it, so it is listed and saved again. The
	// terrain counts come from these names.
	others[p_name] = p_value;
	return true;
}

bool TileSet::_get(const StringName &p_name, Variant &r_value) const {
	const String name = p_name;
	if (const int32_t source = number_after(name, "sources/"); has_source(source)) {
		r_value = sources.at(source);
		return true;
	}
	const int32_t layer = number_after(name, "custom_data_layer_");
	if (layer >= 0 && layer < get_custom_data_layers_count()) {
		const CustomDataLayer &told = custom_data_layers[size_t(layer)];
		r_value = name.ends_with("/name") ? Variant(told.name) : Variant(told.type);
		return true;
	}
	const Variant *other = others.getptr(p_name);
	r_value = other ? *other : Variant();
	// A pointer turned to bool: true only if the name was saved.
	return other;
}

void TileSet::_get_property_list(List<PropertyInfo> *p_list) const {
	// Lists the names that _set takes, so that what is saved can be loaded again. The type is that
	// of the value now held.
	for (const KeyValue<StringName, Variant> &other : others) {
		p_list->push_back(PropertyInfo(other.value.get_type(), other.key));
	}
	for (int32_t i = 0; i < get_custom_data_layers_count(); i++) {
		p_list->push_back(PropertyInfo(Variant::STRING, vformat("custom_data_layer_%d/name", i)));
		p_list->push_back(PropertyInfo(Variant::INT, vformat("custom_data_layer_%d/type", i)));
	}
	for (const auto &[id, source] : sources) {
		p_list->push_back(PropertyInfo(
				Variant::OBJECT, vformat("sources/%d", id), PROPERTY_HINT_RESOURCE_TYPE, "TileSetAtlasSource"));
	}
}

void TileSet::_bind_methods() {
	Binder<TileSet> bind;
	// An enum hint numbers its names from 0, so their order has to follow the values of the enum.
	bind.field("tile_shape", &TileSet::tile_shape, PROPERTY_HINT_ENUM, "Square,Isometric,Half-Offset Square,Hexagon");
	bind.field("tile_layout", &TileSet::tile_layout, PROPERTY_HINT_ENUM,
			"Stacked,Stacked Offset,Stairs Right,Stairs Down,Diamond Right,Diamond Down");
	bind.field("tile_offset_axis", &TileSet::tile_offset_axis, PROPERTY_HINT_ENUM, "Horizontal Offset,Vertical Offset");
	bind.field("tile_size", &TileSet::tile_size);
	bind.method(D_METHOD("get_custom_data_layers_count"), &TileSet::get_custom_data_layers_count);
	bind.method(D_METHOD("get_custom_data_layer_by_name", "layer_name"), &TileSet::get_custom_data_layer_by_name);
	bind.method(D_METHOD("get_custom_data_layer_name", "layer_index"), &TileSet::get_custom_data_layer_name);
	bind.method(D_METHOD("has_custom_data_layer_by_name", "layer_name"), &TileSet::has_custom_data_layer_by_name);
	bind.method(D_METHOD("get_physics_layers_count"), &TileSet::get_physics_layers_count);
	bind.method(D_METHOD("get_terrain_sets_count"), &TileSet::get_terrain_sets_count);
	bind.method(D_METHOD("get_terrains_count", "terrain_set"), &TileSet::get_terrains_count);
	bind.method(D_METHOD("get_terrain_name", "terrain_set", "terrain_index"), &TileSet::get_terrain_name);
	bind.method(D_METHOD("has_source", "source_id"), &TileSet::has_source);
	bind.method(D_METHOD("get_source", "source_id"), &TileSet::get_source);

	BIND_ENUM_CONSTANT(TILE_SHAPE_SQUARE);
	BIND_ENUM_CONSTANT(TILE_SHAPE_ISOMETRIC);
	BIND_ENUM_CONSTANT(TILE_SHAPE_HALF_OFFSET_SQUARE);
	BIND_ENUM_CONSTANT(TILE_SHAPE_HEXAGON);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_STACKED);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_STACKED_OFFSET);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_STAIRS_RIGHT);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_STAIRS_DOWN);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_DIAMOND_RIGHT);
	BIND_ENUM_CONSTANT(TILE_LAYOUT_DIAMOND_DOWN);
	BIND_ENUM_CONSTANT(TILE_OFFSET_AXIS_HORIZONTAL);
	BIND_ENUM_CONSTANT(TILE_OFFSET_AXIS_VERTICAL);
}

} // namespace godot
