/*
 * Ties a part of the scene to its worlds, cameras, controls and input. Worlds are looked for
 * upwards through the enclosing viewports, and cameras are kept by ID. An event enters through
 * push_input(), which offers it to the nodes, the controls and last the physics objects, until
 * input_handled is set. Physics objects get theirs later, when pick() empties the queue that
 * push_input() filled.
 */
#include <godot_cpp/classes/viewport.hpp>

#include <gui/viewport_gui.hpp>
#include <scene/viewport_picking.hpp>

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_joypad_button.hpp>
#include <godot_cpp/classes/input_event_key.hpp>
#include <godot_cpp/classes/input_event_mouse.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

namespace godot {

// The viewport owns both helpers, and they are handed a reference back to it.
Viewport::Viewport() : gui(std::make_unique<ViewportGui>(*this)), picking(std::make_unique<ViewportPicking>(*this)) {}

// Defined here because unique_ptr needs the full helper types to destroy them.
Viewport::~Viewport() = default;

// Worlds and cameras.

void Viewport::set_world_2d(const Ref<World2D> &p_world) {
	world_2d = p_world;
}

void Viewport::set_world_3d(const Ref<World3D> &p_world) {
	world_3d = p_world;
}

// A viewport without a world of its own uses that of the nearest viewport above that has one. The
// search starts at the parent so that it moves upwards, and gives null if no viewport on the way
// has a world.
Ref<World2D> Viewport::find_world_2d() const {
	const Viewport *above = world_2d.is_null() && get_parent() ? get_parent()->get_viewport() : nullptr;
	return above ? above->find_world_2d() : world_2d;
}

// Searched apart from the 2D world, so a viewport can have its own of one kind and share the
// other.
Ref<World3D> Viewport::find_world_3d() const {
	const Viewport *above = world_3d.is_null() && get_parent() ? get_parent()->get_viewport() : nullptr;
	return above ? above->find_world_3d() : world_3d;
}

// Null when no camera is set or when the camera has been freed since.
Camera2D *Viewport::get_camera_2d() const {
	return Object::cast_to<Camera2D>(ObjectDB::get_instance(camera_2d));
}

Camera3D *Viewport::get_camera_3d() const {
	return Object::cast_to<Camera3D>(ObjectDB::get_instance(camera_3d));
}

// A null camera is stored as ID 0, which the lookup turns back into null.
void Viewport::set_camera_2d(Camera2D *p_camera) {
	camera_2d = ObjectID(p_camera ? p_camera->get_instance_id() : 0);
}

void Viewport::set_camera_3d(Camera3D *p_camera) {
	camera_3d = ObjectID(p_camera ? p_camera->get_instance_id() : 0);
}

// Values out of range are clamped without an error: 5 becomes 2.
void Viewport::set_scaling_3d_scale(double p_scale) {
	// The engine draws nothing smaller than a tenth or larger than twice the size.
	scaling_3d_scale = float(CLAMP(p_scale, 0.1, 2.0));
}

// Made on the first call and then kept, so later callers get the same texture.
Ref<ViewportTexture> Viewport::get_texture() const {
	if (texture.is_null()) {
		texture.instantiate();
		texture->show(this);
	}
	return texture;
}

// Events: whoever takes one keeps it from those who come later.

void Viewport::offer(Turn p_turn, const Ref<InputEvent> &p_event) {
	// Checked before each turn, so one taker ends the round for the turns that follow.
	if (!input_handled) {
		get_tree()->offer_input(p_turn, p_event, this);
	}
}

// The order is the contract here: input, controls, shortcuts, unhandled keys, unhandled input,
// then picking. Moving a turn changes who can take an event away from whom.
void Viewport::push_input(const Ref<InputEvent> &p_event, bool p_in_local_coords) {
	ERR_FAIL_COND(!is_inside_tree());
	ERR_FAIL_COND(p_event.is_null());
	// Events come in window coordinates unless the caller says otherwise. If the final transform
	// scales by 2 with no offset, a click at 200 becomes one at 100.
	const Ref<InputEvent> event =
			p_in_local_coords ? p_event : p_event->xformed_by(get_final_transform().affine_inverse());
	// Cleared for each event, or one that was taken earlier would block this one.
	input_handled = false;
	offer(TURN_INPUT, event);
	if (!input_handled) {
		gui->input(event);
	}
	const bool is_key = Object::cast_to<InputEventKey>(event.ptr());
	// Shortcuts can come from keys and joypad buttons, while the unhandled key turn below is for
	// keys alone.
	if (is_key || Object::cast_to<InputEventJoypadButton>(event.ptr())) {
		offer(TURN_SHORTCUT_INPUT, event);
	}
	if (is_key) {
		offer(TURN_UNHANDLED_KEY_INPUT, event);
	}
	offer(TURN_UNHANDLED_INPUT, event);

	// Only events with a position can be matched to a place in the world.
	const bool points = Object::cast_to<InputEventMouse>(event.ptr()) ||
			Object::cast_to<InputEventScreenTouch>(event.ptr()) || Object::cast_to<InputEventScreenDrag>(event.ptr());
	// Bodies and areas come last, and not while the mouse is captured.
	if (points && physics_object_picking && !input_handled &&
			Input::get_singleton()->get_mouse_mode() != Input::MOUSE_MODE_CAPTURED) {
		picking->queue(event);
		// Marked as handled on queueing, before it is known whether anything lies under the point.
		set_input_as_handled();
	}
}

void Viewport::pick() {
	if (physics_object_picking) {
		picking->deliver();
	}
}

// Turns the window position into this viewport's coordinates; warp_mouse() applies the same
// transform the other way.
Vector2 Viewport::get_mouse_position() const {
	return get_final_transform().affine_inverse().xform(Input::get_singleton()->get_mouse_position());
}

void Viewport::warp_mouse(const Vector2 &p_position) {
	Input::get_singleton()->warp_mouse(get_final_transform().xform(p_position));
}

// Controls.

Control *Viewport::gui_get_focus_owner() const {
	return gui->get_focus_owner();
}

void Viewport::gui_release_focus() {
	gui->set_focus_owner(nullptr);
}

Control *Viewport::gui_get_hovered_control() const {
	return gui->get_hovered();
}

void Viewport::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_visible_rect"), &Viewport::get_visible_rect);
	ClassDB::bind_method(D_METHOD("get_final_transform"), &Viewport::get_final_transform);
	ClassDB::bind_method(D_METHOD("get_world_2d"), &Viewport::get_world_2d);
	ClassDB::bind_method(D_METHOD("find_world_2d"), &Viewport::find_world_2d);
	ClassDB::bind_method(D_METHOD("get_world_3d"), &Viewport::get_world_3d);
	ClassDB::bind_method(D_METHOD("find_world_3d"), &Viewport::find_world_3d);
	ClassDB::bind_method(D_METHOD("get_camera_2d"), &Viewport::get_camera_2d);
	ClassDB::bind_method(D_METHOD("get_camera_3d"), &Viewport::get_camera_3d);
	ClassDB::bind_method(D_METHOD("set_canvas_transform", "xform"), &Viewport::set_canvas_transform);
	ClassDB::bind_method(D_METHOD("get_canvas_transform"), &Viewport::get_canvas_transform);
	ClassDB::bind_method(D_METHOD("set_scaling_3d_scale", "scale"), &Viewport::set_scaling_3d_scale);
	ClassDB::bind_method(D_METHOD("get_scaling_3d_scale"), &Viewport::get_scaling_3d_scale);
	ClassDB::bind_method(D_METHOD("get_texture"), &Viewport::get_texture);
	// By default the event is taken to be in window coordinates and is converted.
	ClassDB::bind_method(D_METHOD("push_input", "event", "in_local_coords"), &Viewport::push_input, DEFVAL(false));
	ClassDB::bind_method(D_METHOD("set_input_as_handled"), &Viewport::set_input_as_handled);
	ClassDB::bind_method(D_METHOD("is_input_handled"), &Viewport::is_input_handled);
	ClassDB::bind_method(D_METHOD("get_mouse_position"), &Viewport::get_mouse_position);
	ClassDB::bind_method(D_METHOD("warp_mouse", "position"), &Viewport::warp_mouse);
	ClassDB::bind_method(D_METHOD("set_physics_object_picking", "enable"), &Viewport::set_physics_object_picking);
	ClassDB::bind_method(D_METHOD("get_physics_object_picking"), &Viewport::get_physics_object_picking);
	ClassDB::bind_method(D_METHOD("gui_get_focus_owner"), &Viewport::gui_get_focus_owner);
	ClassDB::bind_method(D_METHOD("gui_release_focus"), &Viewport::gui_release_focus);
	ClassDB::bind_method(D_METHOD("gui_get_hovered_control"), &Viewport::gui_get_hovered_control);

	// With this usage the property can be reached from scripts but is neither saved nor shown in
	// the editor.
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM2D, "canvas_transform", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_canvas_transform", "get_canvas_transform");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "scaling_3d_scale", PROPERTY_HINT_RANGE, "0.25,2.0,0.01"),
			"set_scaling_3d_scale", "get_scaling_3d_scale");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "physics_object_picking"), "set_physics_object_picking",
			"get_physics_object_picking");

	ADD_SIGNAL(MethodInfo("size_changed"));
	ADD_SIGNAL(MethodInfo(
			"gui_focus_changed", PropertyInfo(Variant::OBJECT, "node", PROPERTY_HINT_RESOURCE_TYPE, "Control")));
}

} // namespace godot
