/*
 * A node that ties together what is seen and touched in one view: its 2D and 3D worlds, the
 * current cameras, the canvas transform, the GUI state and picking. Input enters through
 * push_input, and a flag records that somebody has handled it. Subclasses supply the visible area
 * and the final transform, which are empty and identity here.
 */
#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/transform2d.hpp>
#include <godot_cpp/variant/vector2.hpp>

#include <memory>

namespace godot {

class Camera2D;
class Camera3D;
class Control;
class ViewportGui;
class ViewportPicking;
class ViewportTexture;
class World2D;
class World3D;

class Viewport : public Node {
	GDCLASS(Viewport, Node)

	Ref<World2D> world_2d;
	Ref<World3D> world_3d;
	// Cameras are kept by id, so one that has been freed is found missing and leaves no dangling
	// pointer.
	ObjectID camera_2d;
	ObjectID camera_3d;
	Transform2D canvas_transform;
	double scaling_3d_scale = 1.0;
	bool physics_object_picking = false;
	bool input_handled = false;
	// Mutable so that the const getter can still make or change it.
	mutable Ref<ViewportTexture> texture;
	std::unique_ptr<ViewportGui> gui;
	std::unique_ptr<ViewportPicking> picking;

	void offer(Turn p_turn, const Ref<InputEvent> &p_event);

protected:
	static void _bind_methods();

public:
	// In the game's own pixels, whatever the window does to them.
	virtual Rect2 get_visible_rect() const { return Rect2(); }
	// From there to the window's pixels.
	virtual Transform2D get_final_transform() const { return Transform2D(); }
	// The same as the final transform here, so an override of that one changes both.
	Transform2D get_screen_transform() const { return get_final_transform(); }

	Ref<World2D> get_world_2d() const { return world_2d; }
	void set_world_2d(const Ref<World2D> &p_world);
	// Its own or the nearest viewport's above it.
	Ref<World2D> find_world_2d() const;
	// Null when the viewport has no world of its own. Use find_world_3d to get the one that
	// applies.
	Ref<World3D> get_world_3d() const { return world_3d; }
	void set_world_3d(const Ref<World3D> &p_world);
	Ref<World3D> find_world_3d() const;

	Camera2D *get_camera_2d() const;
	Camera3D *get_camera_3d() const;
	// For the cameras, which step forward and back by themselves.
	void set_camera_2d(Camera2D *p_camera);
	void set_camera_3d(Camera3D *p_camera);
	// Leads from the canvas to the viewport's pixels. A canvas point needs this one first and then
	// the final transform to reach the window.
	void set_canvas_transform(const Transform2D &p_xform) { canvas_transform = p_xform; }
	Transform2D get_canvas_transform() const { return canvas_transform; }
	void set_scaling_3d_scale(double p_scale);
	double get_scaling_3d_scale() const { return scaling_3d_scale; }
	Ref<ViewportTexture> get_texture() const;

	// Without local coordinates the event's positions are in the window's pixels and have to be
	// taken back through the final transform.
	void push_input(const Ref<InputEvent> &p_event, bool p_in_local_coords = false);
	void set_input_as_handled() { input_handled = true; }
	bool is_input_handled() const { return input_handled; }
	Vector2 get_mouse_position() const;
	void warp_mouse(const Vector2 &p_position);
	void set_physics_object_picking(bool p_enable) { physics_object_picking = p_enable; }
	bool get_physics_object_picking() const { return physics_object_picking; }

	Control *gui_get_focus_owner() const;
	void gui_release_focus();
	Control *gui_get_hovered_control() const;

	// For the engine's own nodes.
	ViewportGui &get_gui() const { return *gui; }
	void pick();

	// ViewportGui and ViewportPicking are only declared here, so this and the destructor must be
	// defined where both are complete, or their unique_ptrs do not compile.
	Viewport();
	~Viewport() override;
};

} // namespace godot
