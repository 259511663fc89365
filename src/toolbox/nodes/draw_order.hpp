#pragma once

#include "cameras.hpp"

#include "base/places.hpp"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/canvas_layer.hpp>

#include <utility>

namespace godot {

inline std::pair<int32_t, int32_t> layer_and_z_of(const CanvasItem *item) {
	const CanvasLayer *layer = item->get_canvas_layer_node();
	int32_t z = 0;
	for (const CanvasItem *above = item; above; above = Object::cast_to<CanvasItem>(above->get_parent())) {
		z += above->get_z_index();
		if (!above->is_z_relative()) {
			break;
		}
	}
	return { layer ? layer->get_layer() : 0, z };
}

// Which of two nodes hides the other where they meet: in 2D the one that is drawn later, in 3D the one that is nearer
// to the camera. Sorting by y isn't looked at.
inline bool is_in_front_of(Node *one, Node *other) {
	const CanvasItem *item = Object::cast_to<CanvasItem>(one);
	const CanvasItem *other_item = Object::cast_to<CanvasItem>(other);
	if (item && other_item) {
		const auto place = layer_and_z_of(item);
		const auto other_place = layer_and_z_of(other_item);
		return place == other_place ? one->is_greater_than(other) : place > other_place;
	}
	const Camera3D *camera = camera_showing(one);
	return item || (!other_item && camera && distance_between(camera, one) < distance_between(camera, other));
}

} // namespace godot
