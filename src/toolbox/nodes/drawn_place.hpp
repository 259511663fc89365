#pragma once

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/node3d.hpp>

#include <optional>

namespace godot {

// What moves in physics frames is drawn on its way from one to the next. Whatever is to lie over it on the screen has
// to go by that. A slot that follows a node remembers this.
class DrawnPlace {
public:
	Vector3 of(Node3D &node) { return node.get_global_transform_interpolated().get_origin(); }
	Vector2 of(const CanvasItem &item);

private:
	uint64_t whose = 0;
	// In 2D the engine doesn't tell, so this is how far the node moves from one physics frame to the next.
	std::optional<uint64_t> frame;
	Vector2 place;
	Vector2 step;
};

} // namespace godot
