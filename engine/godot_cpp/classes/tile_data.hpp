#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

class TileSet;

// What a tile set knows of one tile, or of one alternative to it.
class TileData : public Object {
	GDCLASS(TileData, Object)

	friend class TileSetAtlasSource;

	const TileSet *tile_set = nullptr;
	// As they are saved: custom_data_0, terrain_set, physics_layer_0/polygon_0/points and so on.
	HashMap<StringName, Variant> settings;

	Variant get_layer(int32_t p_layer_id) const;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	Variant get_custom_data(const String &p_layer_name) const;
	int32_t get_collision_polygons_count(int32_t p_layer_id) const;
};

} // namespace godot
