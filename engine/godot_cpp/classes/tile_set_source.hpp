/*
 * Lets a tile set ask any kind of source which tiles and alternatives it has.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/vector2i.hpp>

namespace godot {

// Only declared, because tile_set.hpp includes this header.
class TileSet;

class TileSetSource : public Resource {
	GDCLASS(TileSetSource, Resource)

protected:
	static void _bind_methods();

public:
	virtual bool has_tile(const Vector2i &p_atlas_coords) const = 0;
	virtual bool has_alternative_tile(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const = 0;

	// For the tile set that holds it.
	virtual void set_tile_set(const TileSet *p_tile_set) = 0;
};

} // namespace godot
