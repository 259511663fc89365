/*
 * Chooses the camera or view through which an asker sees a thing, and converts points from one
 * viewport to another. view_on() and view_through() both end in view_in(), which gets its
 * transform from between_views(). That goes by way of the screen where both views reach it, and by
 * the ratio of their sizes where one doesn't.
 */
#include "cameras.hpp"

#include <godot_cpp/classes/sub_viewport.hpp>
#include <godot_cpp/classes/sub_viewport_container.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

using namespace godot;

Camera3D *godot::camera_on(const Node3D *thing, const Node *asker) {
	const Viewport *home = thing->get_viewport();
	const Viewport *own = asker->get_viewport();
	Camera3D *camera = own && own != home ? own->get_camera_3d() : nullptr;
	return camera && camera->get_world_3d() == thing->get_world_3d() ? camera : home->get_camera_3d();
}

// Climbs from view to view: a SubViewport is seen only as the child of a SubViewportContainer
// whose own viewport is seen too.
static bool is_on_screen(const Viewport *view) {
	if (!Object::cast_to<SubViewport>(view)) {
		return true;
	}
	const SubViewportContainer *frame = Object::cast_to<SubViewportContainer>(view->get_parent());
	return frame && is_on_screen(frame->get_viewport());
}

Transform2D godot::between_views(const Viewport *from, const Viewport *to) {
	if (!from || !to || from == to) {
		return Transform2D();
	}
	if (!is_on_screen(from) || !is_on_screen(to)) {
		const Vector2 size = from->get_visible_rect().size;
		// From 320x180 to 1280x720 this scales by 4. MAX keeps an empty view from dividing by
		// zero.
		return Transform2D(0, to->get_visible_rect().size / Vector2(MAX(size.x, 1), MAX(size.y, 1)), 0, Vector2());
	}
	const Transform2D screen = to->get_screen_transform();
	// A window that is minimized has no pixels.
	return screen.determinant() == 0 ? Transform2D() : screen.affine_inverse() * from->get_screen_transform();
}

static View view_in(const Viewport *drawn_in, const Transform2D &canvas, const Viewport *asker) {
	const Transform2D to_asker = between_views(drawn_in, asker);
	return { to_asker.xform(drawn_in->get_visible_rect()), to_asker * canvas };
}

View godot::view_on(const CanvasItem *thing, const Node *asker) {
	const Viewport *home = thing->get_viewport();
	const Viewport *own = asker->get_viewport();
	const bool has_own_view =
			own && own != home && own->get_camera_2d() && own->find_world_2d() == thing->get_world_2d();
	// The thing's canvas transform holds for its home viewport, so the asker's view has to bring
	// its own.
	return has_own_view ? view_in(own, own->get_canvas_transform(), own)
						: view_in(home, thing->get_canvas_transform(), own);
}

View godot::view_through(const Camera3D *camera, const Node *asker) {
	// No canvas transform is needed, as a camera already tells points in the pixels of its
	// viewport.
	return view_in(camera->get_viewport(), Transform2D(), asker->get_viewport());
}

Variant godot::ground_under(const Camera3D &camera, const Vector2 &point, double height) {
	const Plane ground(Vector3(0, 1, 0), real_t(height));
	Vector3 place;
	const bool is_met =
			ground.intersects_ray(camera.project_ray_origin(point), camera.project_ray_normal(point), &place);
	return is_met ? Variant(place) : Variant();
}
