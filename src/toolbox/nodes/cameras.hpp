#pragma once

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/viewport.hpp>

namespace godot {

// The camera that shows the game where the node is. Null for no node, for one outside the tree, and in a 2D game.
inline Camera3D *camera_showing(const Node *node) {
	const Viewport *viewport = node ? node->get_viewport() : nullptr;
	return viewport ? viewport->get_camera_3d() : nullptr;
}

// Each player of a split screen has a view of his own on the same world. So whoever asks about a thing, a marker or a
// machine, sees it through the camera of his own viewport, and through that of the thing where he has none for its
// world, as a HUD that lies over the game. Both are in the tree.

// Null where no camera shows it.
Camera3D *camera_on(const Node3D *thing, const Node *asker);

struct CanvasView {
	// In its own pixels.
	Rect2 screen;
	// From the thing's world to the screen.
	Transform2D canvas;
};
CanvasView view_on(const CanvasItem *thing, const Node *asker);

// Where what is seen at a point of its screen lies on flat ground at that height. Nil when it looks away from that.
Variant ground_under(const Camera3D &camera, const Vector2 &point, double height);

} // namespace godot
