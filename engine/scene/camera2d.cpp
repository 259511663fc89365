/*
 * Settles which camera a viewport shows its 2D canvas through, and places the canvas to suit.
 * Cameras join a group on entering the tree; the viewport itself holds the current one. When that
 * one leaves or is disabled, step_back looks in the group for another. Moving, processing and most
 * setters lead to force_update_scroll, which works out the view from position, zoom, rotation,
 * limits and offset, and does nothing for a camera that is not current.
 */
#include <godot_cpp/classes/camera2d.hpp>

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/core/math.hpp>

namespace godot {

void Camera2D::_notification(int p_what) {
	switch (p_what) {
		case NOTIFICATION_ENTER_TREE:
			add_to_group(SNAME("_cameras_2d"));
			// Without this the node would not be told of NOTIFICATION_TRANSFORM_CHANGED.
			set_notify_transform(true);
			update_processing();
			// The first enabled camera takes the viewport; one that enters later leaves it in
			// place.
			if (enabled && !get_viewport()->get_camera_2d()) {
				make_current();
			}
			break;

		case NOTIFICATION_EXIT_TREE:
			// Needs the camera to count as inside the tree still, since is_current is false
			// outside it.
			step_back();
			break;

		case NOTIFICATION_TRANSFORM_CHANGED:
		case NOTIFICATION_INTERNAL_PROCESS:
		case NOTIFICATION_INTERNAL_PHYSICS_PROCESS:
			force_update_scroll();
			break;
	}
}

void Camera2D::update_processing() {
	// One callback at most is on, so switching the mode also turns the other one off.
	set_process_internal(process_callback == CAMERA2D_PROCESS_IDLE);
	set_physics_process_internal(process_callback == CAMERA2D_PROCESS_PHYSICS);
}

// What is seen.

// Limits that are closer together than the view is long lie in its middle.
static real_t within_limits(real_t p_start, real_t p_length, real_t p_first, real_t p_last) {
	const real_t latest = p_last - p_length;
	// With limits 0 and 1000 and a view 400 long, the latest start is 600, so a start of 800
	// becomes 600. With limits 0 and 300 the latest is -100, before the first; the start becomes
	// -50 and the view reaches from -50 to 350, around the middle 150.
	return latest < p_first ? (p_first + latest) / 2 : CLAMP(p_start, p_first, latest);
}

Rect2 Camera2D::get_seen_rect() const {
	// A zoom of 2 shows half as much: 500 units in a viewport 1000 wide.
	const Vector2 seen = get_viewport_rect().size / zoom;
	Vector2 corner = get_global_position();
	if (anchor_mode == ANCHOR_MODE_DRAG_CENTER) {
		// The node stands in the middle of the view, so the corner lies half a view back, turned
		// with the camera if its rotation counts.
		const Vector2 half = seen / 2;
		corner -= ignore_rotation ? half : half.rotated(get_global_rotation());
	}
	corner.x = within_limits(corner.x, seen.x, limits[SIDE_LEFT], limits[SIDE_RIGHT]);
	corner.y = within_limits(corner.y, seen.y, limits[SIDE_TOP], limits[SIDE_BOTTOM]);
	// The offset is added after the limits and can therefore move the view past them.
	return Rect2(corner + offset, seen);
}

void Camera2D::force_update_scroll() {
	if (!is_current()) {
		return;
	}
	// This transform leads from the screen into the world, so the canvas gets its inverse. A zoom
	// of 2 scales by 0.5 here and by 2 there. The scale comes before the rotation, which keeps it.
	Transform2D view;
	view.scale_basis(Vector2(1, 1) / zoom);
	if (!ignore_rotation) {
		view.set_rotation(get_global_rotation());
	}
	view.set_origin(get_seen_rect().position);
	// The world point in the middle of the screen. Limits and offset are in it, so it can differ
	// from the node's position.
	screen_center = view.xform(get_viewport_rect().size / 2);
	get_viewport()->set_canvas_transform(view.affine_inverse());
}

void Camera2D::set_zoom(const Vector2 &p_zoom) {
	// The size of the view is divided by the zoom, so neither part may be 0.
	ERR_FAIL_COND_MSG(Math::is_zero_approx(p_zoom.x) || Math::is_zero_approx(p_zoom.y),
			"Zoom level must be different from 0 (can be negative).");
	zoom = p_zoom;
	force_update_scroll();
}

void Camera2D::set_offset(const Vector2 &p_offset) {
	offset = p_offset;
	force_update_scroll();
}

void Camera2D::set_limit(Side p_margin, int32_t p_limit) {
	ERR_FAIL_INDEX(p_margin, 4);
	limits[p_margin] = p_limit;
	force_update_scroll();
}

int32_t Camera2D::get_limit(Side p_margin) const {
	ERR_FAIL_INDEX_V(p_margin, 4, 0);
	return limits[p_margin];
}

void Camera2D::set_anchor_mode(AnchorMode p_anchor_mode) {
	anchor_mode = p_anchor_mode;
	force_update_scroll();
}

void Camera2D::set_ignore_rotation(bool p_ignore) {
	ignore_rotation = p_ignore;
	force_update_scroll();
}

void Camera2D::set_process_callback(Camera2DProcessCallback p_mode) {
	process_callback = p_mode;
	// Outside the tree the mode is only stored; entering the tree applies it.
	if (is_inside_tree()) {
		update_processing();
	}
}

// Being the one that is looked through.

bool Camera2D::is_current() const {
	// The viewport alone decides. There is no flag here that could fall out of step with it.
	return is_inside_tree() && get_viewport()->get_camera_2d() == this;
}

void Camera2D::set_enabled(bool p_enabled) {
	enabled = p_enabled;
	if (!is_inside_tree()) {
		return;
	}
	// Enabling takes over only a viewport without a camera, while disabling gives up the place at
	// once.
	if (enabled && !get_viewport()->get_camera_2d()) {
		make_current();
	} else if (!enabled) {
		step_back();
	}
}

void Camera2D::make_current() {
	ERR_FAIL_COND(!enabled || !is_inside_tree());
	get_viewport()->set_camera_2d(this);
	force_update_scroll();
}

// The next one that can takes over; without one the canvas goes back to where it stands by itself.
void Camera2D::step_back() {
	if (!is_current()) {
		return;
	}
	Viewport *viewport = get_viewport();
	// Cleared before the search, so that the viewport is left without a camera if no other is
	// found.
	viewport->set_camera_2d(nullptr);
	viewport->set_canvas_transform(Transform2D());
	for (const Variant &node : get_tree()->get_nodes_in_group(SNAME("_cameras_2d"))) {
		Camera2D *camera = Object::cast_to<Camera2D>(node.get_validated_object());
		// The group holds the cameras of the whole tree, this one and disabled ones among them, so
		// the viewport has to be compared too.
		if (camera != this && camera->enabled && camera->get_viewport() == viewport) {
			camera->make_current();
			return;
		}
	}
}

void Camera2D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_zoom", "zoom"), &Camera2D::set_zoom);
	ClassDB::bind_method(D_METHOD("get_zoom"), &Camera2D::get_zoom);
	ClassDB::bind_method(D_METHOD("set_offset", "offset"), &Camera2D::set_offset);
	ClassDB::bind_method(D_METHOD("get_offset"), &Camera2D::get_offset);
	ClassDB::bind_method(D_METHOD("set_limit", "margin", "limit"), &Camera2D::set_limit);
	ClassDB::bind_method(D_METHOD("get_limit", "margin"), &Camera2D::get_limit);
	ClassDB::bind_method(D_METHOD("set_anchor_mode", "anchor_mode"), &Camera2D::set_anchor_mode);
	ClassDB::bind_method(D_METHOD("get_anchor_mode"), &Camera2D::get_anchor_mode);
	ClassDB::bind_method(D_METHOD("set_process_callback", "mode"), &Camera2D::set_process_callback);
	ClassDB::bind_method(D_METHOD("get_process_callback"), &Camera2D::get_process_callback);
	ClassDB::bind_method(D_METHOD("set_ignore_rotation", "ignore"), &Camera2D::set_ignore_rotation);
	ClassDB::bind_method(D_METHOD("is_ignoring_rotation"), &Camera2D::is_ignoring_rotation);
	ClassDB::bind_method(D_METHOD("set_enabled", "enabled"), &Camera2D::set_enabled);
	ClassDB::bind_method(D_METHOD("is_enabled"), &Camera2D::is_enabled);
	ClassDB::bind_method(D_METHOD("make_current"), &Camera2D::make_current);
	ClassDB::bind_method(D_METHOD("is_current"), &Camera2D::is_current);
	ClassDB::bind_method(D_METHOD("get_screen_center_position"), &Camera2D::get_screen_center_position);
	ClassDB::bind_method(D_METHOD("force_update_scroll"), &Camera2D::force_update_scroll);

	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "offset"), "set_offset", "get_offset");
	// The names in the hint stand for the values from 0 upwards and have to keep the order of the
	// enum.
	ADD_PROPERTY(PropertyInfo(Variant::INT, "anchor_mode", PROPERTY_HINT_ENUM, "Fixed Top Left,Drag Center"),
			"set_anchor_mode", "get_anchor_mode");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "ignore_rotation"), "set_ignore_rotation", "is_ignoring_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::BOOL, "enabled"), "set_enabled", "is_enabled");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "zoom", PROPERTY_HINT_LINK), "set_zoom", "get_zoom");
	ADD_PROPERTY(PropertyInfo(Variant::INT, "process_callback", PROPERTY_HINT_ENUM, "Physics,Idle"),
			"set_process_callback", "get_process_callback");
	ADD_GROUP("Limit", "limit_");
	// The four limits share one setter and getter, which get the side as their first argument.
	ADD_PROPERTYI(PropertyInfo(Variant::INT, "limit_left"), "set_limit", "get_limit", SIDE_LEFT);
	ADD_PROPERTYI(PropertyInfo(Variant::INT, "limit_top"), "set_limit", "get_limit", SIDE_TOP);
	ADD_PROPERTYI(PropertyInfo(Variant::INT, "limit_right"), "set_limit", "get_limit", SIDE_RIGHT);
	ADD_PROPERTYI(PropertyInfo(Variant::INT, "limit_bottom"), "set_limit", "get_limit", SIDE_BOTTOM);

	BIND_ENUM_CONSTANT(CAMERA2D_PROCESS_PHYSICS);
	BIND_ENUM_CONSTANT(CAMERA2D_PROCESS_IDLE);
	BIND_ENUM_CONSTANT(ANCHOR_MODE_FIXED_TOP_LEFT);
	BIND_ENUM_CONSTANT(ANCHOR_MODE_DRAG_CENTER);
}

} // namespace godot
