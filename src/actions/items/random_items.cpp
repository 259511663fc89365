#include "random_items.hpp"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;

Array godot::as_item_list(const Array &items) {
	// Not through addon::item, which is for the main thread: designs are also loaded on others.
	const String path = "res://addons/tarnwick/runtime/item.gd";
	ResourceLoader *loader = ResourceLoader::get_singleton();
	Array typed;
	typed.set_typed(Variant::OBJECT, "Resource", loader->exists(path) ? Variant(loader->load(path)) : Variant());
	if (typed.is_same_typed(items)) {
		return items;
	}
	typed.assign(items);
	return typed;
}
