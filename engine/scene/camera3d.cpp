/*
 * Settles which camera a viewport shows its 3D world through, and converts between points on the
 * screen and places in the world. Inside the tree the viewport holds the current camera; the flag
 * current remembers the choice for a camera outside it. The conversions rest on two helpers:
 * get_camera_transform gives the place and direction of the eye, and get_half_extents half the
 * size of the view at a distance. Camera space looks along -Z with Y up, while the screen counts y
 * downwards.
 */
#include <godot_cpp/classes/camera3d.hpp>

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

Camera3D::Camera3D() = default;

// Defaulted where Environment is fully known, as releasing a Ref to it needs the whole type.
Camera3D::~Camera3D() = default;

void Camera3D::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_WORLD:
			add_to_group(SNAME("_cameras_3d"));
			// A camera marked as current pushes out the one the viewport has; an unmarked one only
			// fills an empty place.
			if (current || !get_viewport()->get_camera_3d()) {
				make_current();
			}
			break;

		case NOTIFICATION_EXIT_WORLD:
			if (is_current()) {
				step_back();
				// It is the one again when it comes back.
				current = true;
			}
			break;
	}
}

// Being the one that is looked through.

bool Camera3D::is_current() const {
	// Outside the tree there is no viewport to ask, so the flag answers.
	return is_inside_tree() ? get_viewport()->get_camera_3d() == this : current;
}

void Camera3D::make_current() {
	current = true;
	if (is_inside_tree()) {
		if (Camera3D *earlier = get_viewport()->get_camera_3d()) {
			// The camera that is replaced loses its flag, or it would take over again on its next
			// entry. If it is this very camera, the flag stays true.
			earlier->current = earlier == this;
		}
		get_viewport()->set_camera_3d(this);
	}
}

void Camera3D::clear_current(bool p_enable_next) {
	if (is_inside_tree() && is_current()) {
		if (p_enable_next) {
			step_back();
		} else {
			get_viewport()->set_camera_3d(nullptr);
		}
	}
	// Cleared outside the tree as well, so that the camera does not claim the viewport when it
	// enters.
	current = false;
}

void Camera3D::set_current(bool p_enabled) {
	if (p_enabled) {
		make_current();
	} else {
		clear_current();
	}
}

void Camera3D::step_back() {
	Viewport *viewport = get_viewport();
	// Emptying the place first means that make_current of the next camera finds no earlier one and
	// leaves this camera's flag alone. The callers set that flag themselves: true on leaving the
	// world, false in clear_current.
	viewport->set_camera_3d(nullptr);
	for (const Variant &node : get_tree()->get_nodes_in_group(SNAME("_cameras_3d"))) {
		Camera3D *camera = Object::cast_to<Camera3D>(node.get_validated_object());
		// The group spans the whole tree, and this camera may still be in it, so both are checked.
		if (camera != this && camera->get_viewport() == viewport) {
			camera->make_current();
			return;
		}
	}
}

void Camera3D::set_fov(double p_fov) {
	// The view grows with the tangent of half the angle, which has no bound towards 180 degrees.
	ERR_FAIL_COND(p_fov < 1 || p_fov > 179);
	fov = p_fov;
}

void Camera3D::set_size(double p_size) {
	// unproject_position divides by extents that come from the size, so it has to be above 0.
	ERR_FAIL_COND(p_size <= CMP_EPSILON);
	size = p_size;
}

void Camera3D::set_environment(const Ref<Environment> &p_environment) {
	environment = p_environment;
}

Ref<Environment> Camera3D::get_environment() const {
	return environment;
}

// From the screen into the world and back.

Transform3D Camera3D::get_camera_transform() const {
	// Without the scale of the node, a length in camera space is the same length in the world. The
	// offsets go along the camera's own right and up axes.
	Transform3D view = get_global_transform().orthonormalized();
	view.origin += view.basis.get_column(0) * h_offset + view.basis.get_column(1) * v_offset;
	return view;
}

// Half the width and height of the view at a distance. With a fov of 90 at distance 2, half is
// tan(45 degrees) * 2 = 2. In a viewport of 800 by 400 that gives (4, 2) if the height is kept and
// (2, 1) if the width is. An orthogonal view of size 10 has half = 5 at any distance.
Vector2 Camera3D::get_half_extents(double p_distance) const {
	const Vector2 seen = get_viewport()->get_visible_rect().size;
	const real_t half =
			projection == PROJECTION_ORTHOGONAL ? size / 2 : Math::tan(Math::deg_to_rad(double(fov)) / 2) * p_distance;
	return keep_aspect == KEEP_HEIGHT ? Vector2(half * seen.x / seen.y, half) : Vector2(half, half * seen.y / seen.x);
}

// Maps the screen to -1 to 1 on both axes, with y turned to point up. In a viewport of 800 by 600
// the point (600, 150) has the shares 0.75 and 0.25 and comes out as (0.5, 0.5).
Vector2 Camera3D::get_place_in_view(const Vector2 &p_screen_point) const {
	const Vector2 share = p_screen_point / get_viewport()->get_visible_rect().size;
	return Vector2(share.x * 2 - 1, 1 - share.y * 2);
}

Vector3 Camera3D::project_ray_normal(const Vector2 &p_screen_point) const {
	ERR_FAIL_COND_V_MSG(!is_inside_tree(), Vector3(), "Camera is not inside scene.");
	// In an orthogonal view the rays are parallel, and this direction holds for any point on the
	// screen.
	Vector3 ray(0, 0, -1);
	if (projection == PROJECTION_PERSPECTIVE) {
		// The point is found on the plane at distance 1, so that x and y aside belong to a depth
		// of exactly -1.
		const Vector2 aside = get_place_in_view(p_screen_point) * get_half_extents(1.0);
		ray = Vector3(aside.x, aside.y, -1).normalized();
	}
	return get_camera_transform().basis.xform(ray).normalized();
}

Vector3 Camera3D::project_ray_origin(const Vector2 &p_screen_point) const {
	ERR_FAIL_COND_V_MSG(!is_inside_tree(), Vector3(), "Camera is not inside scene.");
	if (projection == PROJECTION_PERSPECTIVE) {
		// In perspective the rays start together in the eye; in an orthogonal view they start side
		// by side on the near plane.
		return get_camera_transform().origin;
	}
	// The distance 0 has no effect, because the orthogonal extents do not use it.
	const Vector2 aside = get_place_in_view(p_screen_point) * get_half_extents(0);
	return get_camera_transform().xform(Vector3(aside.x, aside.y, -near));
}

Vector3 Camera3D::project_position(const Vector2 &p_screen_point, double p_z_depth) const {
	ERR_FAIL_COND_V_MSG(!is_inside_tree(), Vector3(), "Camera is not inside scene.");
	// At depth 0 a perspective view has shrunk to a point, so the place is the same for any screen
	// point.
	if (p_z_depth == 0 && projection == PROJECTION_PERSPECTIVE) {
		return get_global_transform().origin;
	}
	const Vector2 aside = get_place_in_view(p_screen_point) * get_half_extents(p_z_depth);
	// The depth is measured along the view axis and not along the ray, so points of one depth lie
	// on a plane parallel to the screen.
	return get_camera_transform().xform(Vector3(aside.x, aside.y, -real_t(p_z_depth)));
}

// A point behind comes out mirrored.
Vector2 Camera3D::unproject_position(const Vector3 &p_world_point) const {
	ERR_FAIL_COND_V_MSG(!is_inside_tree(), Vector2(), "Camera is not inside scene.");
	const Vector3 point = get_camera_transform().affine_inverse().xform(p_world_point);
	// At depth 0 the perspective extents are 0 and the division below would have no result.
	// Orthogonal extents do not depend on depth.
	ERR_FAIL_COND_V_MSG(projection == PROJECTION_PERSPECTIVE && point.z == 0, Vector2(),
			"A point in the camera's own plane has no place on the screen.");
	// The way back from project_position. With a fov of 90, the height kept and a viewport of 800
	// by 400, the camera space point (1, 1, -2) has extents (4, 2) and shares (0.25, 0.5), which
	// lands at (500, 100).
	const Vector2 share = Vector2(point.x, point.y) / get_half_extents(-point.z);
	return Vector2(share.x + 1, 1 - share.y) / 2 * get_viewport()->get_visible_rect().size;
}

bool Camera3D::is_position_behind(const Vector3 &p_world_point) const {
	const Transform3D view = get_global_transform();
	// The distance ahead is compared with near, not with 0: with near at 0.05, a point 0.03 in
	// front counts as behind.
	return -view.basis.get_column(2).normalized().dot(p_world_point - view.origin) < near;
}

// Gives the planes in the order near, far, left, top, right, bottom, with normals pointing out of
// the view. is_position_in_frustum relies on that direction.
TypedArray<Plane> Camera3D::get_frustum() const {
	ERR_FAIL_COND_V(!is_inside_tree(), TypedArray<Plane>());
	const Transform3D view = get_camera_transform();
	const bool parallel = projection == PROJECTION_ORTHOGONAL;
	// At distance 1 the perspective extents are the slopes of the side planes, which pass through
	// the eye and so have distance 0. Orthogonal sides do not lean but stand half a view away from
	// the axis.
	const Vector2 half = get_half_extents(1.0);
	const real_t tilt_x = parallel ? 0 : half.x;
	const real_t tilt_y = parallel ? 0 : half.y;
	const real_t out_x = parallel ? half.x : 0;
	const real_t out_y = parallel ? half.y : 0;
	const struct {
		Vector3 normal;
		real_t distance;
	} sides[] = {
		{ { 0, 0, 1 }, -near },
		{ { 0, 0, -1 }, far },
		{ { -1, 0, tilt_x }, out_x },
		{ { 0, 1, tilt_y }, out_y },
		{ { 1, 0, tilt_x }, out_x },
		{ { 0, -1, tilt_y }, out_y },
	};
	TypedArray<Plane> planes;
	for (const auto &side : sides) {
		// Normalizing does not upset the distances: the normals that it shortens belong to planes
		// with distance 0, and the others have length 1 already.
		const Vector3 normal = view.basis.xform(side.normal.normalized());
		// The distance counts from the eye, and the dot product moves it to the world's origin.
		planes.push_back(Plane(normal, normal.dot(view.origin) + side.distance));
	}
	return planes;
}

bool Camera3D::is_position_in_frustum(const Vector3 &p_world_point) const {
	for (const Variant &side : get_frustum()) {
		// Being over one plane is enough to be outside. A point exactly on a plane is not over it
		// and counts as inside.
		if (Plane(side).is_point_over(p_world_point)) {
			return false;
		}
	}
	return true;
}

void Camera3D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_projection", "mode"), &Camera3D::set_projection);
	ClassDB::bind_method(D_METHOD("get_projection"), &Camera3D::get_projection);
	ClassDB::bind_method(D_METHOD("set_keep_aspect_mode", "mode"), &Camera3D::set_keep_aspect_mode);
	ClassDB::bind_method(D_METHOD("get_keep_aspect_mode"), &Camera3D::get_keep_aspect_mode);
	ClassDB::bind_method(D_METHOD("set_fov", "fov"), &Camera3D::set_fov);
	ClassDB::bind_method(D_METHOD("get_fov"), &Camera3D::get_fov);
	ClassDB::bind_method(D_METHOD("set_size", "size"), &Camera3D::set_size);
	ClassDB::bind_method(D_METHOD("get_size"), &Camera3D::get_size);
	ClassDB::bind_method(D_METHOD("set_near", "near"), &Camera3D::set_near);
	ClassDB::bind_method(D_METHOD("get_near"), &Camera3D::get_near);
	ClassDB::bind_method(D_METHOD("set_far", "far"), &Camera3D::set_far);
	ClassDB::bind_method(D_METHOD("get_far"), &Camera3D::get_far);
	ClassDB::bind_method(D_METHOD("set_h_offset", "offset"), &Camera3D::set_h_offset);
	ClassDB::bind_method(D_METHOD("get_h_offset"), &Camera3D::get_h_offset);
	ClassDB::bind_method(D_METHOD("set_v_offset", "offset"), &Camera3D::set_v_offset);
	ClassDB::bind_method(D_METHOD("get_v_offset"), &Camera3D::get_v_offset);
	ClassDB::bind_method(D_METHOD("set_environment", "env"), &Camera3D::set_environment);
	ClassDB::bind_method(D_METHOD("get_environment"), &Camera3D::get_environment);
	ClassDB::bind_method(D_METHOD("make_current"), &Camera3D::make_current);
	// A script that leaves out the argument lets another camera take over.
	ClassDB::bind_method(D_METHOD("clear_current", "enable_next"), &Camera3D::clear_current, DEFVAL(true));
	ClassDB::bind_method(D_METHOD("set_current", "enabled"), &Camera3D::set_current);
	ClassDB::bind_method(D_METHOD("is_current"), &Camera3D::is_current);
	ClassDB::bind_method(D_METHOD("get_camera_transform"), &Camera3D::get_camera_transform);
	ClassDB::bind_method(D_METHOD("project_ray_normal", "screen_point"), &Camera3D::project_ray_normal);
	ClassDB::bind_method(D_METHOD("project_ray_origin", "screen_point"), &Camera3D::project_ray_origin);
	ClassDB::bind_method(D_METHOD("project_position", "screen_point", "z_depth"), &Camera3D::project_position);
	ClassDB::bind_method(D_METHOD("unproject_position", "world_point"), &Camera3D::unproject_position);
	ClassDB::bind_method(D_METHOD("is_position_behind", "world_point"), &Camera3D::is_position_behind);
	ClassDB::bind_method(D_METHOD("is_position_in_frustum", "world_point"), &Camera3D::is_position_in_frustum);
	ClassDB::bind_method(D_METHOD("get_frustum"), &Camera3D::get_frustum);

	ADD_PROPERTY(PropertyInfo(Variant::INT, "keep_aspect", PROPERTY_HINT_ENUM, "Keep Width,Keep Height"),
			"set_keep_aspect_mode", "get_keep_aspect_mode");
	ADD_PROPERTY(PropertyInfo(Variant::OBJECT, "environment", PROPERTY_HINT_RESOURCE_TYPE, "Environment"),
			"set_environment", "get_environment");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "h_offset"), "set_h_offset", "get_h_offset");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "v_offset"), "set_v_offset", "get_v_offset");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "projection", PROPERTY_HINT_ENUM, "Perspective,Orthogonal"),
			"set_projection", "get_projection");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "current"), "set_current", "is_current");
	// The range in the editor is the one that set_fov accepts.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "fov", PROPERTY_HINT_RANGE, "1,179,0.1,degrees"), "set_fov", "get_fov");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "size", PROPERTY_HINT_RANGE, "0.001,100,0.001,or_greater,suffix:m"),
			"set_size", "get_size");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "near"), "set_near", "get_near");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "far"), "set_far", "get_far");

	BIND_ENUM_CONSTANT(PROJECTION_PERSPECTIVE);
	BIND_ENUM_CONSTANT(PROJECTION_ORTHOGONAL);
	BIND_ENUM_CONSTANT(KEEP_WIDTH);
	BIND_ENUM_CONSTANT(KEEP_HEIGHT);
}

} // namespace godot
