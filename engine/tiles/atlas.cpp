/*
 * Holds the tiles of an atlas and reads and writes them as properties with names such as
 * "1:2/0/custom_data_0". TileSetAtlasSource::_set() takes the name apart, makes the tile and its
 * alternative if they are missing, and hands the rest to the TileData, which stores it under that
 * name. The getters of TileData later look for such names, with layers and types taken from the
 * TileSet. For this each TileData points to the set: set_tile_set() tells those that exist, and
 * make_tile_data() tells new ones.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>
#include <godot_cpp/core/property_info.hpp>

namespace godot {

// One tile.

Variant TileData::get_custom_data(const String &p_layer_name) const {
	// get_layer() reads the set without a test of its own, so a tile without one has to stop here.
	ERR_FAIL_NULL_V(tile_set, Variant());
	const int32_t layer = tile_set->get_custom_data_layer_by_name(p_layer_name);
	ERR_FAIL_COND_V_MSG(layer < 0, Variant(), vformat("TileSet has no layer with name: %s", p_layer_name));
	return get_layer(layer);
}

int32_t TileData::get_collision_polygons_count(int32_t p_layer_id) const {
	ERR_FAIL_NULL_V(tile_set, 0);
	ERR_FAIL_INDEX_V(p_layer_id, tile_set->get_physics_layers_count(), 0);
	int32_t count = 0;
	// Counts upwards until a number is missing, so a gap ends it: with polygons 0, 1 and 3 the
	// count is 2.
	while (settings.has(vformat("physics_layer_%d/polygon_%d/points", p_layer_id, count))) {
		count++;
	}
	return count;
}

Variant TileData::get_layer(int32_t p_layer_id) const {
	const Variant::Type type = tile_set->get_custom_data_layer_type(p_layer_id);
	const Variant *saved = settings.getptr(vformat("custom_data_%d", p_layer_id));
	// A layer without a type takes whatever was saved.
	if (saved && (type == Variant::NIL || saved->get_type() == type)) {
		return *saved;
	}
	// What was never filled in, or is left from before the layer's type was changed.
	Variant value;
	GDExtensionCallError error = {};
	const bool converts = saved && Variant::can_convert(saved->get_type(), type);
	// With one argument this converts, and with none it gives the type's default. A saved 3 in a
	// layer that is now float comes back as 3.0, and an empty int layer gives 0.
	Variant::construct(type, value, converts ? &saved : nullptr, converts ? 1 : 0, error);
	return value;
}

bool TileData::_set(const StringName &p_name, const Variant &p_value) {
	// Any name is taken and the set isn't asked, so a tile can be loaded before it belongs to one.
	settings[p_name] = p_value;
	return true;
}

bool TileData::_get(const StringName &p_name, Variant &r_value) const {
	const Variant *saved = settings.getptr(p_name);
	r_value = saved ? *saved : Variant();
	// True only if the name was stored, even when its value is null.
	return saved;
}

void TileData::_get_property_list(List<PropertyInfo> *p_list) const {
	for (const KeyValue<StringName, Variant> &setting : settings) {
		p_list->push_back(PropertyInfo(setting.value.get_type(), setting.key));
	}
}

void TileData::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_custom_data", "layer_name"), &TileData::get_custom_data);
	ClassDB::bind_method(D_METHOD("get_collision_polygons_count", "layer_id"), &TileData::get_collision_polygons_count);
}

// Where they come from.

void TileSetSource::_bind_methods() {
	ClassDB::bind_method(D_METHOD("has_tile", "atlas_coords"), &TileSetSource::has_tile);
	ClassDB::bind_method(
			D_METHOD("has_alternative_tile", "atlas_coords", "alternative_tile"), &TileSetSource::has_alternative_tile);
}

bool TileSetAtlasSource::has_alternative_tile(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const {
	const auto tile = tiles.find(p_atlas_coords);
	return tile != tiles.end() && tile->second.alternatives.count(p_alternative_tile) > 0;
}

TileData *TileSetAtlasSource::get_tile_data(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const {
	ERR_FAIL_COND_V_MSG(!has_alternative_tile(p_atlas_coords, p_alternative_tile), nullptr,
			vformat("The TileSetAtlasSource atlas has no tile at %s with alternative %d.", p_atlas_coords,
					p_alternative_tile));
	// The test above makes sure that at() finds both. The source goes on owning the tile; the
	// caller gets a bare pointer.
	return tiles.at(p_atlas_coords).alternatives.at(p_alternative_tile).get();
}

void TileSetAtlasSource::set_tile_set(const TileSet *p_tile_set) {
	tile_set = p_tile_set;
	for (auto &[coords, tile] : tiles) {
		for (auto &[id, data] : tile.alternatives) {
			// Each tile has its own copy of the pointer, so all have to change along with the
			// source's.
			data->tile_set = p_tile_set;
		}
	}
}

TileData *TileSetAtlasSource::make_tile_data(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) {
	auto &alternatives = tiles[p_atlas_coords].alternatives;
	// An entry that exists is left as it is, and only a new one holds null. Asking twice therefore
	// gives the same tile with its settings kept. The deleter is memdelete, to match the memnew
	// below.
	const auto place = alternatives.try_emplace(p_alternative_tile, nullptr, memdelete<TileData>).first;
	if (!place->second) {
		place->second.reset(memnew(TileData));
		place->second->tile_set = tile_set;
	}
	return place->second.get();
}

// As it is saved: "x:y/0 = 0" makes a tile, and what follows another slash is a setting of it.

static bool find_coords(const PackedStringArray &p_parts, Vector2i &r_coords) {
	const PackedStringArray coords = p_parts[0].split(":");
	// A tile's name needs two whole numbers around the colon and something behind the slash.
	// Others, such as "texture", are reported as not handled.
	if (p_parts.size() < 2 || coords.size() != 2 || !coords[0].is_valid_int() || !coords[1].is_valid_int()) {
		return false;
	}
	r_coords = Vector2i(int32_t(coords[0].to_int()), int32_t(coords[1].to_int()));
	return true;
}

bool TileSetAtlasSource::_set(const StringName &p_name, const Variant &p_value) {
	// Two splits at most, so the setting keeps its own slashes:
	// "1:2/0/physics_layer_0/polygon_0/points" gives "1:2", "0" and
	// "physics_layer_0/polygon_0/points".
	const PackedStringArray parts = String(p_name).split("/", true, 2);
	Vector2i coords;
	if (!find_coords(parts, coords)) {
		return false;
	}
	if (!parts[1].is_valid_int()) {
		// A word in place of the number is a setting of the whole tile. This makes the tile's
		// entry if need be, but no alternative in it.
		tiles[coords].settings[parts[1]] = p_value;
		return true;
	}
	TileData *data = make_tile_data(coords, int32_t(parts[1].to_int()));
	// With two parts the name alone has made the tile, and the value isn't looked at.
	if (parts.size() > 2) {
		data->set(parts[2], p_value);
	}
	return true;
}

bool TileSetAtlasSource::_get(const StringName &p_name, Variant &r_value) const {
	const PackedStringArray parts = String(p_name).split("/", true, 2);
	Vector2i coords;
	// Reading must not make a tile, and at() below would throw for a missing one.
	if (!find_coords(parts, coords) || !has_tile(coords)) {
		return false;
	}
	if (!parts[1].is_valid_int()) {
		const Variant *setting = tiles.at(coords).settings.getptr(parts[1]);
		r_value = setting ? *setting : Variant();
		return setting;
	}
	const int32_t alternative = int32_t(parts[1].to_int());
	if (!has_alternative_tile(coords, alternative)) {
		return false;
	}
	// The bare name of an alternative reads as its number, so "1:2/3" gives 3 whatever value was
	// set.
	r_value = parts.size() > 2 ? get_tile_data(coords, alternative)->get(parts[2]) : Variant(alternative);
	return true;
}

void TileSetAtlasSource::_get_property_list(List<PropertyInfo> *p_list) const {
	for (const auto &[coords, tile] : tiles) {
		// Names are put together in the form that _set() takes apart, so what is listed can be set
		// again.
		const String start = vformat("%d:%d/", coords.x, coords.y);
		for (const KeyValue<StringName, Variant> &setting : tile.settings) {
			p_list->push_back(PropertyInfo(setting.value.get_type(), start + setting.key));
		}
		for (const auto &[id, data] : tile.alternatives) {
			// Listed on its own, because an alternative without settings would otherwise leave no
			// trace.
			p_list->push_back(PropertyInfo(Variant::INT, start + String::num_int64(id)));
			for (const KeyValue<StringName, Variant> &setting : data->settings) {
				p_list->push_back(PropertyInfo(setting.value.get_type(), vformat("%s%d/%s", start, id, setting.key)));
			}
		}
	}
}

void TileSetAtlasSource::_bind_methods() {
	Binder<TileSetAtlasSource> bind;
	bind.field("texture", &TileSetAtlasSource::texture);
	bind.field("margins", &TileSetAtlasSource::margins);
	bind.field("separation", &TileSetAtlasSource::separation);
	bind.field("texture_region_size", &TileSetAtlasSource::texture_region_size);
	bind.field("use_texture_padding", &TileSetAtlasSource::use_texture_padding);
	bind.method(D_METHOD("get_tile_data", "atlas_coords", "alternative_tile"), &TileSetAtlasSource::get_tile_data);
}

} // namespace godot
