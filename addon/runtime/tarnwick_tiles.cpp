/*
 * Lists the names of a tile layer's custom data layers as one text, or "empty" if there are none.
 */
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/tile_set.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_tiles.gd", "", [](ScriptBuilder &script) {
	// For warnings.
	script.static_method(D_METHOD("data_names", "layer"), [](TileMapLayer *layer) {
		const Ref<TileSet> tiles = layer ? layer->get_tile_set() : Ref<TileSet>();
		PackedStringArray names;
		// An invalid tile set ends the loop at once, so a null layer gives "empty" too.
		for (int32_t i = 0; tiles.is_valid() && i < tiles->get_custom_data_layers_count(); i++) {
			names.push_back(tiles->get_custom_data_layer_name(i));
		}
		return names.is_empty() ? String("empty") : String(", ").join(names);
	});
});
