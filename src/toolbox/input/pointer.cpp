/*
 * Tells where the mouse is, how far it moved, and whether a click goes to the game or to something
 * over it. Movement and wheel are read from a watcher node once it stands in the tree, while
 * places are asked of the add-on's script. For clicks, taking_clicks looks for a window, then for
 * a control, then climbs from a view to the one around it. is_pointer_over_ui also goes down into
 * frames that pass clicks on, and is_press_taken_from compares what was found with one node.
 */
#include "pointer.hpp"

#include "fingers.hpp"
#include "watcher.hpp"

#include "base/places.hpp"
#include "machine/game_clock.hpp"
#include "toolbox/nodes/draw_order.hpp"
#include "toolbox/nodes/find_node.hpp"

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>
#include <godot_cpp/classes/window.hpp>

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
	// While the mouse is captured the flag isn't looked at, so one that is still set then counts
	// for nothing.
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
	// Widened first, so that the topmost layer alone, 2147483648, stays a positive number.
	return addon::mouse.call(TW_NAME("in_3d"), camera, height, int64_t(layers));
}

Variant godot::pointer_in_3d(Camera3D *camera, double height) {
	return addon::mouse.call(TW_NAME("in_3d"), camera, height);
}

// The point is brought into the control's own coordinates, so that its scale and rotation count.
// With a clipping control at (100, 50), scaled by 2 and 40 by 20 in size, (170, 80) becomes (35,
// 15) and is seen, but (190, 80) becomes (45, 15) and is cut off.
static bool cuts_off_at(Control *control, const Vector2 &point) {
	if (!control->is_clipping_contents() && control->get_clip_children_mode() == CanvasItem::CLIP_CHILDREN_DISABLED) {
		return false;
	}
	const Vector2 within = control->get_global_transform_with_canvas().affine_inverse().xform(point);
	return !Rect2(Vector2(), control->get_size()).has_point(within);
}

// Not what is hidden or scrolled out of a list, nor what lies beyond the small view in which the game is drawn.
static bool is_seen_at(Node *node, const Vector2 &point) {
	const Node3D *solid = as_class<Node3D>(node);
	CanvasItem *item = as_class<CanvasItem>(node);
	if ((solid && !solid->is_visible_in_tree()) || (item && !item->is_visible_in_tree())) {
		return false;
	}
	// Starts with the node itself, so one that clips is held to its own box, too. A top-level item
	// ends the climb, as its parents neither move nor clip it.
	while (item) {
		if (Control *control = as_class<Control>(item); control && cuts_off_at(control, point)) {
			return false;
		}
		item = item->is_set_as_top_level() ? nullptr : as_class<CanvasItem>(item->get_parent());
	}
	const SubViewport *small_view = as_class<SubViewport>(node->get_viewport());
	return !small_view || small_view->get_visible_rect().has_point(point);
}

bool godot::is_pointer_over(Node *node) {
	return is_seen_at(node, as_vector2(pointer_on_screen(node->get_viewport()))) &&
			as_truth(addon::mouse.call(TW_NAME("is_over"), node));
}

bool godot::is_point_over(Node *node, const Vector2 &on_screen) {
	// The point is turned into the coordinates of the node's own view for this test only. The
	// script gets it as it came.
	return is_seen_at(node, from_screen_to(node->get_viewport()).xform(on_screen)) &&
			as_truth(addon::mouse.call(TW_NAME("is_over"), node, on_screen));
}

// The nearest control further up that stops clicks, or null. Clicks aren't passed on beyond a
// top-level item, so the climb ends there.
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

// What controls only pass on reaches the game after all. A frame that does so passes clicks to the game drawn in it.
static Control *control_taking_clicks(const Viewport *view) {
	Control *control = view->gui_get_hovered_control();
	if (!control || !control->is_visible_in_tree() || control->get_mouse_filter() == Control::MOUSE_FILTER_IGNORE) {
		return nullptr;
	}
	// A VBoxContainer that passes clicks on is only layout: what counts is a panel above it that
	// stops them, or nothing. A button set to pass still takes the click itself, and so does a
	// frame with a game in it. The class is compared by name because each control is a Control to
	// a cast.
	const bool only_lays_out = control->get_mouse_filter() == Control::MOUSE_FILTER_PASS &&
			!Object::cast_to<SubViewportContainer>(control) &&
			(Object::cast_to<Container>(control) || control->get_class() == "Control");
	return only_lays_out ? stops_above(control) : control;
}

// A question takes all clicks until it is answered, and a tooltip none.
static Window *embedded_window_over(const Viewport *view) {
	const Array windows = view->get_embedded_subwindows();
	// From the end of the list, so that the last of several windows that match is the one
	// returned.
	for (int64_t i = windows.size(); i-- > 0;) {
		Window *window = Object::cast_to<Window>(object_in(windows[i]));
		if (!window || window->get_flag(Window::FLAG_MOUSE_PASSTHROUGH)) {
			continue;
		}
		// The position is that of the content, and the title bar lies above it: a window at y 100
		// with a title 30 high takes clicks from y 70 on.
		Rect2 frame(window->get_position(), window->get_size());
		if (!window->get_flag(Window::FLAG_BORDERLESS)) {
			frame = frame.grow_side(SIDE_TOP, window->get_theme_constant("title_height"));
		}
		if (window->is_exclusive() || frame.has_point(view->get_mouse_position())) {
			return window;
		}
	}
	return nullptr;
}

// A project may give its dialogs and menus windows of their own on the desktop.
static Window *window_over(const Viewport *view) {
	const Window *window = Object::cast_to<Window>(view);
	if (!window || window->is_embedded() || window->is_embedding_subwindows()) {
		return embedded_window_over(view);
	}
	// The desktop takes its time to answer.
	static running::OnceAFrame<uint64_t> under_pointer;
	// The answer doesn't depend on the view, so one serves all that ask. It is kept as an id
	// because the window may be freed before the next one asks; the lookup then gives null.
	const uint64_t id = under_pointer.get([] {
		const DisplayServer *desktop = DisplayServer::get_singleton();
		for (const int32_t number : desktop->get_window_list()) {
			const uint64_t id = desktop->window_get_attached_instance_id(number);
			const Window *question = Object::cast_to<Window>(ObjectDB::get_instance(id));
			if (question && question->is_exclusive()) {
				return id;
			}
		}
		// An open popup goes before whatever window lies under the pointer. A negative number
		// stands for none, and ends as id 0, which finds no object.
		const int32_t popup = desktop->window_get_active_popup();
		const int32_t number =
				popup < 0 ? desktop->get_window_at_screen_position(desktop->mouse_get_position()) : popup;
		return number < 0 ? 0 : desktop->window_get_attached_instance_id(number);
	});
	Window *other = Object::cast_to<Window>(ObjectDB::get_instance(id));
	// The view's own window under the pointer is nothing that hangs over it.
	return other != view ? other : nullptr;
}

// Draw order is only compared within one viewport. A taker from another one counts as lying over
// the node.
static bool lies_over(Node *taker, Node *node) {
	return taker->get_viewport() != node->get_viewport() || is_in_front_of(taker, node);
}

// Null where a click reaches the game that is drawn in this view.
static Node *taking_clicks(Viewport *view) {
	if (Window *window = window_over(view)) {
		return window;
	}
	if (Control *control = control_taking_clicks(view)) {
		return control;
	}
	// Around a frame in which a game is drawn, and around a window within the other, is more of the interface. An empty
	// Control over it only holds a HUD.
	const Window *window = Object::cast_to<Window>(view);
	// An embedded window is its own frame, and a SubViewport has its container as one. Any other
	// view has nothing around it that could take the click, which ends the climb at the main
	// window, too.
	Node *frame = window && window->is_embedded() ? view : view->get_parent();
	if (frame != view && !Object::cast_to<SubViewportContainer>(frame)) {
		return nullptr;
	}
	Node *taker = taking_clicks(view->get_parent()->get_viewport());
	// Finding the frame itself only means that the click goes on into this view.
	const bool lets_through = !taker || taker == frame || taker->get_class() == "Control";
	// Beside the view, what was found takes the click even if it is drawn behind the frame. In a
	// view of 320 by 180 with the pointer at (-5, 40), a button out there counts without a look at
	// the draw order.
	const bool is_beside = !view->get_visible_rect().has_point(view->get_mouse_position());
	return !lets_through && (is_beside || lies_over(taker, frame)) ? taker : nullptr;
}

bool godot::is_pointer_over_ui(Viewport *view) {
	Node *taker = view && view->is_inside_tree() ? taking_clicks(view) : nullptr;
	const SubViewportContainer *frame = Object::cast_to<SubViewportContainer>(taker);
	if (!frame || frame->get_mouse_filter() == Control::MOUSE_FILTER_STOP) {
		return taker;
	}
	// A frame that doesn't stop clicks is no answer yet, so the views in it are asked. Their climb
	// comes back to this frame and ends there, so the two don't call each other forever. Children
	// that are no viewports become null and count as no.
	return first_child(taker, [](Node *inner) { return is_pointer_over_ui(Object::cast_to<Viewport>(inner)); });
}

bool godot::is_press_taken_from(Node *node) {
	Node *taker = taking_clicks(node->get_viewport());
	// A taker within the node is the node's own, and one drawn behind it in the same view takes
	// nothing from it.
	return taker && !is_or_holds(node, taker) && lies_over(taker, node);
}
