/*
 * Decides which control of a viewport gets an input event, and tells controls when the pointer or
 * the focus comes and goes. input() sorts the events: those with a position go to the control that
 * find_at() finds, or to the one that holds the mouse, and climb from there through its parents in
 * send(); the rest go to the focus owner. Focus, hovered and pressed controls are kept as instance
 * ids, so one that was freed turns up as null. control_left() has to be called while a leaving
 * control is still alive, as it may be notified.
 */
#include "viewport_gui.hpp"

#include <godot_cpp/classes/canvas_layer.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/input_event_mouse_button.hpp>
#include <godot_cpp/classes/input_event_mouse_motion.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/core/math.hpp>

#include <algorithm>

namespace godot {

// The cast isn't checked, so pass ids that came from id_of(). A freed control gives null.
static Control *control_of(const ObjectID &p_id) {
	return static_cast<Control *>(ObjectDB::get_instance(p_id));
}

static ObjectID id_of(const Control *p_control) {
	return ObjectID(p_control ? p_control->get_instance_id() : 0);
}

ViewportGui::ViewportGui(Viewport &p_viewport) : viewport(p_viewport), roots(&is_below) {}

// Which control is where.

bool ViewportGui::is_below(const Node *p_a, const Node *p_b) {
	const auto layer = [](const Node *root) {
		const CanvasLayer *node = static_cast<const Control *>(root)->get_canvas_layer_node();
		return node ? node->get_layer() : 0;
	};
	// A lower layer lies below. Within one layer the order in the tree decides, and a control
	// without a canvas layer counts as being on layer 0.
	return layer(p_a) == layer(p_b) ? p_b->is_greater_than(const_cast<Node *>(p_a)) : layer(p_a) < layer(p_b);
}

void ViewportGui::add_root(Control *p_control) {
	// The place is kept in the control itself, and control_left() hands it back to take the
	// control out of the list.
	roots.add(p_control, p_control->place_among_roots);
}

void ViewportGui::control_left(Control *p_control) {
	roots.remove(p_control->place_among_roots);
	const ObjectID id = id_of(p_control);
	if (focus == id) {
		set_focus_owner(nullptr);
	}
	if (pressed == id) {
		pressed = ObjectID();
		// Without this, buttons would stay set for a control that is gone, and mouse_button()
		// would choose no new one at the next press.
		buttons = 0;
	}
	// Dropped without NOTIFICATION_MOUSE_EXIT, unlike in hover().
	hovered.erase(std::remove(hovered.begin(), hovered.end(), id), hovered.end());
}

// What is drawn later lies on top, a child on its parent.
Control *ViewportGui::find_in(CanvasItem *p_item, const Vector2 &p_point, const Transform2D &p_above) const {
	if (!p_item->is_visible()) {
		return nullptr;
	}
	const Transform2D place = p_above * p_item->get_transform();
	// A scale of 0 on some axis can't be inverted, and nothing of that size can be touched.
	if (place.determinant() == 0) {
		return nullptr;
	}
	Control *control = Object::cast_to<Control>(p_item);
	const bool touched = control && control->has_point(place.affine_inverse().xform(p_point));
	// Children may reach beyond a parent that doesn't clip, so they are searched even where the
	// parent itself is missed. Outside a clipping one they can't be seen, so the branch is
	// skipped.
	if (!control || !control->is_clipping_contents() || touched) {
		for (int32_t i = p_item->get_child_count(true) - 1; i >= 0; i--) {
			CanvasItem *child = Object::cast_to<CanvasItem>(p_item->get_child(i, true));
			// A top-level child doesn't follow its parent's transform, so place would be wrong for
			// it.
			Control *found = child && !child->is_set_as_top_level() ? find_in(child, p_point, place) : nullptr;
			if (found) {
				return found;
			}
		}
	}
	// Comes after the children, so they win over their parent. A control that ignores the mouse
	// can still have children that are found.
	return touched && control->get_mouse_filter_with_override() != Control::MOUSE_FILTER_IGNORE ? control : nullptr;
}

Control *ViewportGui::find_at(const Vector2 &p_point) {
	// Layers and branches may have moved since.
	roots.reorder();
	const std::vector<Node *> controls = roots.snapshot();
	for (size_t i = controls.size(); i-- > 0;) {
		Control *root = static_cast<Control *>(controls[i]);
		if (!root->is_visible_in_tree()) {
			// find_in() checks visibility from the root downwards. A hidden item above the root,
			// one that is no Control, is noticed just here.
			continue;
		}
		const CanvasItem *above = root->get_parent_item();
		// The root's own transform is left out, since find_in() multiplies it in.
		const Transform2D around =
				root->get_canvas_transform() * (above ? above->get_global_transform() : Transform2D());
		if (Control *found = find_in(root, p_point, around)) {
			return found;
		}
	}
	return nullptr;
}

// The pointer is over a control and over those around it that let it through.
void ViewportGui::hover(Control *p_control) {
	// Built from the inside out, so the front is the innermost control. A null control leaves the
	// list empty, and everything hovered before gets its exit.
	std::vector<ObjectID> now;
	for (CanvasItem *item = p_control; item; item = item->get_parent_item()) {
		const Control *control = Object::cast_to<Control>(item);
		const Control::MouseFilter filter =
				control ? control->get_mouse_filter_with_override() : Control::MOUSE_FILTER_IGNORE;
		if (filter != Control::MOUSE_FILTER_IGNORE) {
			now.push_back(id_of(control));
		}
		if (control && filter == Control::MOUSE_FILTER_STOP) {
			break;
		}
	}
	if (now == hovered) {
		return;
	}
	const std::vector<ObjectID> before = std::move(hovered);
	// Set before anybody is notified, so a handler that asks sees the new state. The loops below
	// run over local lists, which stay whole even if a handler makes control_left() change
	// hovered.
	hovered = now;
	for (const ObjectID &id : before) {
		Control *control = std::find(now.begin(), now.end(), id) == now.end() ? control_of(id) : nullptr;
		if (control) {
			control->notification(Control::NOTIFICATION_MOUSE_EXIT);
		}
	}
	// Entering is told from the outermost inwards, the reverse of leaving.
	for (size_t i = now.size(); i-- > 0;) {
		Control *control =
				std::find(before.begin(), before.end(), now[i]) == before.end() ? control_of(now[i]) : nullptr;
		if (control) {
			control->notification(Control::NOTIFICATION_MOUSE_ENTER);
		}
	}
}

Control *ViewportGui::get_hovered() const {
	return hovered.empty() ? nullptr : control_of(hovered.front());
}

// The focus.

Control *ViewportGui::get_focus_owner() const {
	return control_of(focus);
}

void ViewportGui::set_focus_owner(Control *p_control) {
	Control *before = get_focus_owner();
	if (before == p_control) {
		return;
	}
	// Changed before the notifications, so the old owner already finds the new one in place when
	// it hears of its loss.
	focus = id_of(p_control);
	if (before) {
		before->notification(Control::NOTIFICATION_FOCUS_EXIT, true);
	}
	// Whoever heard of it may have given the focus to somebody else.
	if (p_control && focus == id_of(p_control)) {
		viewport.emit_signal(SNAME("gui_focus_changed"), p_control);
		p_control->notification(Control::NOTIFICATION_FOCUS_ENTER);
	}
}

// Gives the focus to the nearest control, going upwards, that takes any. FOCUS_CLICK is enough
// here, while keys need FOCUS_ALL. A control that stops the mouse and takes no focus ends the
// search, and the focus stays where it was.
void ViewportGui::focus_pressed(Control *p_control) {
	for (CanvasItem *item = p_control; item; item = item->get_parent_item()) {
		Control *control = Object::cast_to<Control>(item);
		if (control && control->get_focus_mode_with_override() != Control::FOCUS_NONE) {
			control->grab_focus();
			return;
		}
		if (control && control->get_mouse_filter() == Control::MOUSE_FILTER_STOP) {
			return;
		}
	}
}

// Goes through the tree with parents before their children, which makes the order that
// next_in_order() steps through.
static void collect_focusable(Node *p_node, std::vector<Control *> &r_found) {
	Control *control = Object::cast_to<Control>(p_node);
	if (control && control->is_visible_in_tree() && control->get_focus_mode_with_override() == Control::FOCUS_ALL) {
		r_found.push_back(control);
	}
	for (int32_t i = 0; i < p_node->get_child_count(true); i++) {
		collect_focusable(p_node->get_child(i, true), r_found);
	}
}

Control *ViewportGui::next_in_order(bool p_backwards) const {
	std::vector<Control *> controls;
	collect_focusable(&viewport, controls);
	if (p_backwards) {
		std::reverse(controls.begin(), controls.end());
	}
	const auto at = std::find(controls.begin(), controls.end(), get_focus_owner());
	if (controls.empty()) {
		return nullptr;
	}
	// Goes round at the end: of A, B and C, the one after C is A. Without a focus owner it is the
	// first, or going backwards the last.
	return at == controls.end() || at + 1 == controls.end() ? controls.front() : *(at + 1);
}

// The nearest that lies that way, measured between the middles.
Control *ViewportGui::next_towards(const Vector2 &p_direction) const {
	// Needs a focus owner, which input() makes sure of before it calls move_focus().
	const Control *from = get_focus_owner();
	std::vector<Control *> controls;
	collect_focusable(&viewport, controls);
	Control *nearest = nullptr;
	real_t least = 0;
	for (Control *control : controls) {
		const Vector2 way = control->get_global_rect().get_center() - from->get_global_rect().get_center();
		const real_t ahead = way.dot(p_direction);
		// Whatever lies aside counts as further away.
		const real_t distance = ahead + 2 * Math::abs(way.dot(p_direction.orthogonal()));
		// To the right, 100 ahead and 10 aside makes 120 and beats 60 ahead and 40 aside, which
		// makes 140. What lies level or behind is left out, and on a tie the first one found
		// stays.
		if (control != from && ahead > 0 && (!nearest || distance < least)) {
			nearest = control;
			least = distance;
		}
	}
	return nearest;
}

void ViewportGui::move_focus(const Ref<InputEvent> &p_event) {
	Control *next = nullptr;
	// The two flags let a held key go on moving the focus and ask for an exact match. Without the
	// latter, Shift+Tab could pass for plain Tab.
	if (p_event->is_action_pressed("ui_focus_next", true, true)) {
		next = next_in_order(false);
	} else if (p_event->is_action_pressed("ui_focus_prev", true, true)) {
		next = next_in_order(true);
	} else if (p_event->is_action_pressed("ui_up", true, true)) {
		next = next_towards(Vector2(0, -1));
	} else if (p_event->is_action_pressed("ui_down", true, true)) {
		next = next_towards(Vector2(0, 1));
	} else if (p_event->is_action_pressed("ui_left", true, true)) {
		next = next_towards(Vector2(-1, 0));
	} else if (p_event->is_action_pressed("ui_right", true, true)) {
		next = next_towards(Vector2(1, 0));
	}
	if (next) {
		next->grab_focus();
		viewport.set_input_as_handled();
	}
}

// Events.

// From the control upwards until one stops it. True when one did.
bool ViewportGui::send(Control *p_control, const Ref<InputEvent> &p_event) {
	Ref<InputEvent> event = p_event;
	for (CanvasItem *item = p_control; item;) {
		// Remembered because receive() may free the control, after which its pointer can't be used
		// to find out.
		const ObjectID id(item->get_instance_id());
		Control *control = Object::cast_to<Control>(item);
		if (control && control->get_mouse_filter_with_override() != Control::MOUSE_FILTER_IGNORE) {
			control->receive(event);
			if (!ObjectDB::get_instance(id) || !control->is_inside_tree()) {
				// Gone from memory or from the tree, so there are no parents left to climb to. The
				// event counts as used.
				return true;
			}
			if (control->get_mouse_filter_with_override() == Control::MOUSE_FILTER_STOP) {
				return true;
			}
		}
		if (viewport.is_input_handled()) {
			return true;
		}
		// From the item's own coordinates into its parent's: (5, 5) in a control moved by (100,
		// 20) becomes (105, 25).
		event = event->xformed_by(item->get_transform());
		item = item->get_parent_item();
	}
	return false;
}

static Ref<InputEvent> as_seen_by(const Control *p_control, const Ref<InputEvent> &p_event) {
	// From the viewport's coordinates into the control's own, which is what send() starts from.
	return p_event->xformed_by(p_control->get_global_transform_with_canvas().affine_inverse());
}

void ViewportGui::mouse_button(const Ref<InputEvent> &p_event) {
	const InputEventMouseButton *button = static_cast<const InputEventMouseButton *>(p_event.ptr());
	const uint32_t bit = 1u << button->get_button_index();
	if (button->is_pressed()) {
		// The first button down picks the control. Further buttons go to the same one, wherever
		// the pointer is by then.
		if (buttons == 0) {
			hover(find_at(button->get_position()));
			pressed = hovered.empty() ? ObjectID() : hovered.front();
		}
		Control *control = control_of(pressed);
		// Pressed where no control is: buttons stays 0, so the next press searches again.
		if (!control) {
			return;
		}
		buttons |= bit;
		focus_pressed(control);
	} else {
		buttons &= ~bit;
	}
	Control *control = control_of(pressed);
	if (!control) {
		return;
	}
	if (buttons == 0) {
		// Forgotten before the last release is sent, so a handler finds no press going on any
		// more.
		pressed = ObjectID();
	}
	if (control->can_process() && send(control, as_seen_by(control, p_event))) {
		viewport.set_input_as_handled();
	}
	// While a button was down hover() stood still, so it catches up here.
	if (buttons == 0 && !button->is_pressed()) {
		hover(find_at(button->get_position()));
	}
}

void ViewportGui::input(const Ref<InputEvent> &p_event) {
	Control *control = nullptr;
	if (Object::cast_to<InputEventMouseButton>(p_event.ptr())) {
		mouse_button(p_event);
		return;
	}
	if (const InputEventMouseMotion *motion = Object::cast_to<InputEventMouseMotion>(p_event.ptr())) {
		Control *under = find_at(motion->get_position());
		if (buttons == 0) {
			hover(under);
		}
		control = buttons ? control_of(pressed) : under;
	} else if (const InputEventScreenTouch *touch = Object::cast_to<InputEventScreenTouch>(p_event.ptr())) {
		control = find_at(touch->get_position());
	} else if (const InputEventScreenDrag *drag = Object::cast_to<InputEventScreenDrag>(p_event.ptr())) {
		control = find_at(drag->get_position());
	} else {
		// Hiding a control doesn't take its focus from it at once; that happens here, at the next
		// key.
		if (get_focus_owner() && !get_focus_owner()->is_visible_in_tree()) {
			set_focus_owner(nullptr);
		}
		control = get_focus_owner();
		if (control && control->can_process()) {
			control->receive(p_event);
		}
		// Asked again, because the receiver may have given up the focus, and next_towards() can't
		// do without an owner.
		if (get_focus_owner() && !viewport.is_input_handled() && p_event->is_pressed()) {
			move_focus(p_event);
		}
		return;
	}
	if (control && control->can_process() && send(control, as_seen_by(control, p_event))) {
		viewport.set_input_as_handled();
	}
}

} // namespace godot
