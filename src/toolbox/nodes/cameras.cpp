#include "cameras.hpp"

#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

using namespace godot;

Camera3D *godot::camera_on(const Node3D *thing, const Node *asker) {
	const Viewport *home = thing->get_viewport();
	const Viewport *own = asker->get_viewport();
	Camera3D *camera = own && own != home ? own->get_camera_3d() : nullptr;
	return camera && camera->get_world_3d() == thing->get_world_3d() ? camera : home->get_camera_3d();
}

CanvasView godot::view_on(const CanvasItem *thing, const Node *asker) {
	const Viewport *home = thing->get_viewport();
	const Viewport *own = asker->get_viewport();
	if (own && own != home && own->get_camera_2d() && own->find_world_2d() == thing->get_world_2d()) {
		return { own->get_visible_rect(), own->get_canvas_transform() };
	}
	return { home->get_visible_rect(), thing->get_canvas_transform() };
}

Variant godot::ground_under(const Camera3D &camera, const Vector2 &point, double height) {
	const Plane ground(Vector3(0, 1, 0), real_t(height));
	Vector3 place;
	const bool is_met =
			ground.intersects_ray(camera.project_ray_origin(point), camera.project_ray_normal(point), &place);
	return is_met ? Variant(place) : Variant();
}
