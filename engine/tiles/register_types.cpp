/*
 * Makes the tile and grid classes known to ClassDB in one call, so that the engine can find them
 * by name.
 */
#include "register_types.hpp"

#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <godot_cpp/classes/tile_set_atlas_source.hpp>
#include <godot_cpp/classes/tile_set_source.hpp>

namespace godot {

void register_tiles_types() {
	GDREGISTER_CLASS(TileData);
	// Comes before TileSetAtlasSource, since a parent class has to be registered first. Being
	// abstract, it cannot be instantiated by name.
	GDREGISTER_ABSTRACT_CLASS(TileSetSource);
	GDREGISTER_CLASS(TileSetAtlasSource);
	GDREGISTER_CLASS(TileSet);
	GDREGISTER_CLASS(TileMapLayer);
	GDREGISTER_CLASS(MeshLibrary);
	GDREGISTER_CLASS(GridMap);
}

} // namespace godot
