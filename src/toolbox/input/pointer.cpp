#include "pointer.hpp"

#include "watcher.hpp"

#include "base/places.hpp"

using namespace godot;

Vector2 godot::mouse_moved(SceneTree *tree) {
	if (!tree) {
		return Vector2();
	}
	const Node *watcher = watcher_of(addon::mouse, tree);
	return as_vector2(watcher ? gathered_by(watcher, TW_NAME("_moved_this_frame"), TW_NAME("_moved_this_physics"))
							  : addon::mouse.call(TW_NAME("moved"), tree));
}

double godot::wheel_turned(SceneTree *tree) {
	const Node *watcher = watcher_of(addon::mouse, tree);
	return as_number(watcher ? gathered_by(watcher, TW_NAME("_wheel_this_frame"), TW_NAME("_wheel_this_physics"))
							 : addon::mouse.call(TW_NAME("wheel"), tree));
}

bool godot::is_2d_game(Node *node) {
	return as_truth(addon::mouse.call(TW_NAME("is_2d_game"), node));
}

Variant godot::pointer_on_screen(Viewport *viewport) {
	return addon::mouse.call(TW_NAME("on_screen"), viewport);
}

Variant godot::pointer_in_2d(Viewport *viewport) {
	return addon::mouse.call(TW_NAME("in_2d"), viewport);
}

Variant godot::pointer_on_ground(Camera3D *camera, double height) {
	return addon::mouse.call(TW_NAME("on_ground"), camera, height);
}

Variant godot::pointer_in_3d(Camera3D *camera, double height, uint32_t layers) {
	return addon::mouse.call(TW_NAME("in_3d"), camera, height, int64_t(layers));
}

Variant godot::pointer_in_3d(Camera3D *camera, double height) {
	return addon::mouse.call(TW_NAME("in_3d"), camera, height);
}

bool godot::is_pointer_over(Node *node) {
	return as_truth(addon::mouse.call(TW_NAME("is_over"), node));
}

bool godot::is_point_over(Node *node, const Vector2 &on_screen) {
	return as_truth(addon::mouse.call(TW_NAME("is_over"), node, on_screen));
}
