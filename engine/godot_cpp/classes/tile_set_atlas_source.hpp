/*
 * Keeps tiles by their atlas coordinates, and under each the TileData of its alternatives, which
 * the source owns. The has_ methods tell whether an entry exists, get_tile_data lends one out, and
 * each_tile walks through them all.
 */
#pragma once

#include <godot_cpp/classes/texture2d.hpp>
#include <godot_cpp/classes/tile_data.hpp>
#include <godot_cpp/classes/tile_set_source.hpp>

#include <map>
#include <memory>

namespace godot {

// Tiles cut from one picture.
class TileSetAtlasSource : public TileSetSource {
	GDCLASS(TileSetAtlasSource, TileSetSource)

	struct Tile {
		// The tile itself is number 0.
		std::map<int32_t, std::unique_ptr<TileData, void (*)(TileData *)>> alternatives;
		// How the picture is cut and moves, as it is saved.
		HashMap<StringName, Variant> settings;
	};

	// Not counted: the set holds its sources by Ref, so a Ref back would keep both alive for good.
	const TileSet *tile_set = nullptr;
	Ref<Texture2D> texture;
	Vector2i margins;
	Vector2i separation;
	Vector2i texture_region_size = Vector2i(16, 16);
	bool use_texture_padding = true;
	std::map<Vector2i, Tile> tiles;

	TileData *make_tile_data(const Vector2i &p_atlas_coords, int32_t p_alternative_tile);

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	bool has_tile(const Vector2i &p_atlas_coords) const override { return tiles.count(p_atlas_coords) > 0; }
	bool has_alternative_tile(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const override;
	// The pointer is lent. The source's unique_ptr frees the data with its own deleter, so callers
	// must not.
	TileData *get_tile_data(const Vector2i &p_atlas_coords, int32_t p_alternative_tile) const;

	// For the engine's own classes.
	void set_tile_set(const TileSet *p_tile_set) override;
	// Runs in the order of both maps, by coordinates and then by alternative. The visitor must not
	// remove tiles, as that would break the walk.
	template <typename F>
	void each_tile(F p_visit) const {
		for (const auto &[coords, tile] : tiles) {
			for (const auto &[alternative, data] : tile.alternatives) {
				p_visit(coords, alternative, data.get());
			}
		}
	}
};

} // namespace godot
