/*
 * Maps between the screen and 3D space. Projection, field of view or size, kept axis and offsets
 * shape the view; the project methods lead from a screen point into the world, and
 * unproject_position leads back.
 */
#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/plane.hpp>
#include <godot_cpp/variant/typed_array.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

// Naming the class is enough to declare the Ref below without including its header.
class Environment;

class Camera3D : public Node3D {
	GDCLASS(Camera3D, Node3D)

public:
	enum ProjectionType : int {
		PROJECTION_PERSPECTIVE = 0,
		PROJECTION_ORTHOGONAL = 1,
	};

	// Tells which extent fov or size measures; the other follows from the viewport's shape. With
	// KEEP_HEIGHT and size 10, a 16:9 orthogonal view is 10 high and about 17.8 wide.
	enum KeepAspect : int {
		KEEP_WIDTH = 0,
		KEEP_HEIGHT = 1,
	};

private:
	ProjectionType projection = PROJECTION_PERSPECTIVE;
	KeepAspect keep_aspect = KEEP_HEIGHT;
	float fov = 75.0;
	float size = 1.0;
	float near = 0.05;
	float far = 4000.0;
	float h_offset = 0.0;
	float v_offset = 0.0;
	bool current = false;
	Ref<Environment> environment;

	// Half of what is seen, sideways and up, so far in front of the camera.
	Vector2 get_half_extents(double p_distance) const;
	// -1 to 1 from the left to the right and from the bottom to the top.
	Vector2 get_place_in_view(const Vector2 &p_screen_point) const;
	void step_back();

protected:
	static void _bind_methods();
	void _notification(int p_what);

public:
	void set_projection(ProjectionType p_mode) { projection = p_mode; }
	ProjectionType get_projection() const { return projection; }
	void set_keep_aspect_mode(KeepAspect p_mode) { keep_aspect = p_mode; }
	KeepAspect get_keep_aspect_mode() const { return keep_aspect; }
	void set_fov(double p_fov);
	float get_fov() const { return fov; }
	void set_size(double p_size);
	float get_size() const { return size; }
	void set_near(double p_near) { near = p_near; }
	float get_near() const { return near; }
	void set_far(double p_far) { far = p_far; }
	float get_far() const { return far; }
	void set_h_offset(double p_offset) { h_offset = p_offset; }
	float get_h_offset() const { return h_offset; }
	void set_v_offset(double p_offset) { v_offset = p_offset; }
	float get_v_offset() const { return v_offset; }
	void set_environment(const Ref<Environment> &p_environment);
	Ref<Environment> get_environment() const;

	void make_current();
	// With p_enable_next, another camera of the viewport may take over; false leaves that to the
	// caller.
	void clear_current(bool p_enable_next = true);
	void set_current(bool p_enabled);
	bool is_current() const;

	Transform3D get_camera_transform() const;
	// A ray needs both this and project_ray_origin: perspective rays share an origin and differ in
	// direction, while orthogonal ones are parallel and differ in origin.
	Vector3 project_ray_normal(const Vector2 &p_screen_point) const;
	Vector3 project_ray_origin(const Vector2 &p_screen_point) const;
	Vector3 project_position(const Vector2 &p_screen_point, double p_z_depth) const;
	// A point behind the camera has no meaningful place on the screen, so ask is_position_behind
	// first.
	Vector2 unproject_position(const Vector3 &p_world_point) const;
	bool is_position_behind(const Vector3 &p_world_point) const;
	bool is_position_in_frustum(const Vector3 &p_world_point) const;
	// Near, far, left, top, right, bottom, each facing out of the view.
	TypedArray<Plane> get_frustum() const;

	// Constructor and destructor are defined elsewhere because handling the Ref needs Environment
	// as a complete type.
	Camera3D();
	~Camera3D() override;
};

} // namespace godot

VARIANT_ENUM_CAST(Camera3D::ProjectionType);
VARIANT_ENUM_CAST(Camera3D::KeepAspect);
