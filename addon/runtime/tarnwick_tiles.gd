extends RefCounted
## Lists what the tiles of a layer can tell of themselves.


static func data_names(layer: TileMapLayer) -> String:
	var names: PackedStringArray = []
	if layer and layer.tile_set:
		for i in layer.tile_set.get_custom_data_layers_count():
			names.append(layer.tile_set.get_custom_data_layer_name(i))
	return ", ".join(names) if names else "empty"
