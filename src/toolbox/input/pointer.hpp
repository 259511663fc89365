#pragma once

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport.hpp>

namespace godot {

// The mouse, as the add-on knows it. A place is nil where there is none, as it is without the add-on.

// Pixels since the last tick, also while the pointer is held in the window. Asking uses nothing up.
Vector2 mouse_moved(SceneTree *tree);
// Notches in this tick, positive for up or away. Asking uses nothing up.
double wheel_turned(SceneTree *tree);
// It turns a view, but the player has taken it back with Esc.
bool is_mouse_freed();
// For who captures it again.
void forget_mouse_was_freed(SceneTree *tree);

// Which of the two worlds the pointer is in, for whoever works on this node.
bool is_2d_game(Node *node);

Variant pointer_on_screen(Viewport *viewport);
Variant pointer_in_2d(Viewport *viewport);
// On flat ground at that height. The camera may be null.
Variant pointer_on_ground(Camera3D *camera, double height);
// On whatever the layers hold there, and else on that ground.
Variant pointer_in_3d(Camera3D *camera, double height, uint32_t layers);
// The same with the layers that the add-on takes when it is told none.
Variant pointer_in_3d(Camera3D *camera, double height);

// Over its collision shape, its picture or its box, as far as that is to be seen.
bool is_pointer_over(Node *node);
bool is_point_over(Node *node, const Vector2 &on_screen);

// Whether a click is for a part of the user interface, or for a menu or a window that hangs over it, and not for the
// game that is drawn in this view. What controls only pass on reaches the game after all.
bool is_pointer_over_ui(Viewport *view);
// The same for a click on a node in the tree, which may be part of the interface itself.
bool is_press_taken_from(Node *node);

} // namespace godot
