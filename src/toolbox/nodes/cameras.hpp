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

// A game may be drawn in a small view that is enlarged, with its HUD over it at full size. This leads from a point in
// one view to where it is seen in another. What is drawn on no part of the screen, as a map on a texture is, counts as
// if it filled both.
Transform2D between_views(const Viewport *from, const Viewport *to);

// Each player of a split screen has a view of his own on the same world. So whoever asks about a thing, a marker or a
// machine, sees it through the camera of his own viewport, and through that of the thing where he has none for its
// world, as a HUD that lies over the game. Both are in the tree.

// Null where no camera shows it.
Camera3D *camera_on(const Node3D *thing, const Node *asker);

// Both in the pixels of whoever asks.
struct View {
	// The part of his screen that shows the thing's world.
	Rect2 screen;
	// From that world in 2D, and from the points that a camera tells.
	Transform2D to_screen;
};
View view_on(const CanvasItem *thing, const Node *asker);
View view_through(const Camera3D *camera, const Node *asker);

// Where what is seen at a point of its screen lies on flat ground at that height. Nil when it looks away from that.
Variant ground_under(const Camera3D &camera, const Vector2 &point, double height);

} // namespace godot
