#pragma once

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

namespace godot {

// The camera that shows the game where the node is. Null for no node, for one outside the tree, and in a 2D game.
inline Camera3D *camera_showing(const Node *node) {
	const Viewport *viewport = node ? node->get_viewport() : nullptr;
	return viewport ? viewport->get_camera_3d() : nullptr;
}

} // namespace godot
