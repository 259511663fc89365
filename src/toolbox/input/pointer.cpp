#include "pointer.hpp"

#include "watcher.hpp"

#include "base/places.hpp"
#include "machine/game_clock.hpp"

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/node2d.hpp>

using namespace godot;

static Watcher mouse(addon::mouse);

Vector2 godot::mouse_moved(SceneTree *tree) {
	if (!tree) {
		return Vector2();
	}
	const Node *watcher = mouse.in(tree);
	return as_vector2(watcher ? gathered_by(watcher, TW_NAME("_moved_this_frame"), TW_NAME("_moved_this_physics"))
							  : addon::mouse.call(TW_NAME("moved"), tree));
}

double godot::wheel_turned(SceneTree *tree) {
	const Node *watcher = mouse.in(tree);
	return as_number(watcher ? gathered_by(watcher, TW_NAME("_wheel_this_frame"), TW_NAME("_wheel_this_physics"))
							 : addon::mouse.call(TW_NAME("wheel"), tree));
}

bool godot::is_mouse_freed() {
	const bool is_captured = Input::get_singleton()->get_mouse_mode() == Input::MOUSE_MODE_CAPTURED;
	const Object *script = is_captured ? nullptr : addon::mouse.loaded();
	return script && as_truth(script->get(TW_NAME("_freed_by_escape")));
}

void godot::forget_mouse_was_freed(SceneTree *tree) {
	if (is_mouse_freed()) {
		// Only a view that takes the mouse anew makes the add-on forget it.
		addon::mouse.call(TW_NAME("hold_for_looking"), tree, false);
		addon::mouse.call(TW_NAME("hold_for_looking"), tree, true);
	}
}

bool godot::is_2d_game(Node *node) {
	// Where a node has a place there is nothing to find out.
	return as_class<Node2D>(node) ||
			(!as_class<Node3D>(node) && as_truth(addon::mouse.call(TW_NAME("is_2d_game"), node)));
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

static Control *stops_above(CanvasItem *item) {
	while (!item->is_set_as_top_level()) {
		item = Object::cast_to<CanvasItem>(item->get_parent());
		if (!item) {
			return nullptr;
		}
		Control *control = Object::cast_to<Control>(item);
		if (control && control->get_mouse_filter() == Control::MOUSE_FILTER_STOP) {
			return control;
		}
	}
	return nullptr;
}

Control *godot::control_taking_clicks(const Viewport *viewport) {
	Control *control = viewport ? viewport->gui_get_hovered_control() : nullptr;
	if (!control || !control->is_visible_in_tree() || control->get_mouse_filter() == Control::MOUSE_FILTER_IGNORE) {
		return nullptr;
	}
	const bool only_lays_out = control->get_mouse_filter() == Control::MOUSE_FILTER_PASS &&
			(Object::cast_to<Container>(control) || control->get_class() == "Control");
	return only_lays_out ? stops_above(control) : control;
}
