/*
 * Works out which bodies and areas lie under queued pointer events and sends them signals.
 * deliver() takes the waiting events in order and tries each in the 2D and then the 3D world.
 * Mouse events also update what the mouse is over, from which mouse_entered and mouse_exited
 * follow; touch events leave that alone. Signal handlers may free objects or change the tree, so
 * colliders are remembered by ID and looked up again.
 */
#include "viewport_picking.hpp"

#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/input_event_mouse.hpp>
#include <godot_cpp/classes/input_event_screen_drag.hpp>
#include <godot_cpp/classes/input_event_screen_touch.hpp>
#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>
#include <godot_cpp/classes/physics_ray_query_parameters3d.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

#include <algorithm>

namespace godot {

void ViewportPicking::deliver() {
	// The queue is emptied before anything is sent, so events queued by a handler wait for the
	// next call. clear() gives the moved-from vector a known state.
	const std::vector<Ref<InputEvent>> events = std::move(waiting);
	waiting.clear();
	for (const Ref<InputEvent> &event : events) {
		// A handler of the previous event may have taken the viewport out of the tree; the rest is
		// then dropped.
		if (!viewport.is_inside_tree()) {
			return;
		}
		const InputEventMouse *mouse = Object::cast_to<InputEventMouse>(event.ptr());
		Vector2 point;
		if (mouse) {
			point = mouse->get_position();
		} else if (const InputEventScreenTouch *touch = Object::cast_to<InputEventScreenTouch>(event.ptr())) {
			point = touch->get_position();
		} else if (const InputEventScreenDrag *drag = Object::cast_to<InputEventScreenDrag>(event.ptr())) {
			point = drag->get_position();
		}
		pick_2d(event, point, mouse != nullptr);
		pick_3d(event, point, mouse != nullptr);
	}
}

// Does nothing for a freed object or for ID 0, so callers needn't check.
static void tell(const ObjectID &p_collider, const StringName &p_signal) {
	if (Object *collider = ObjectDB::get_instance(p_collider)) {
		collider->emit_signal(p_signal);
	}
}

void ViewportPicking::pick_2d(const Ref<InputEvent> &p_event, const Vector2 &p_point, bool p_is_mouse) {
	const Ref<World2D> world = viewport.find_world_2d();
	if (world.is_null()) {
		return;
	}
	Ref<PhysicsPointQueryParameters2D> query;
	query.instantiate();
	// Undoes the canvas transform to get from a viewport point to a place in the 2D world.
	query->set_position(viewport.get_canvas_transform().affine_inverse().xform(p_point));
	query->set_collide_with_areas(true);

	std::vector<ObjectID> found;
	// Takes at most 64 hits. An object with several shapes under the point can turn up once per
	// shape.
	for (const Variant &entry : world->get_direct_space_state()->intersect_point(query, 64)) {
		const Dictionary hit = entry;
		CollisionObject2D *collider = Object::cast_to<CollisionObject2D>(hit["collider"].get_validated_object());
		if (!collider || !collider->is_pickable() || !collider->can_process()) {
			continue;
		}
		const ObjectID id(collider->get_instance_id());
		found.push_back(id);
		// Being added to the list at once keeps a second shape of the same object from sending
		// mouse_entered again.
		if (p_is_mouse && std::find(under_mouse_2d.begin(), under_mouse_2d.end(), id) == under_mouse_2d.end()) {
			under_mouse_2d.push_back(id);
			collider->emit_signal(SNAME("mouse_entered"));
		}
		// The mouse_entered handler may have freed the object.
		if (ObjectDB::get_instance(id)) {
			collider->emit_signal(SNAME("input_event"), &viewport, p_event, hit["shape"]);
		}
	}
	if (!p_is_mouse) {
		return;
	}
	// The list now holds the old objects and the new ones. If A and B were under the mouse and B
	// and C are found, it is A, B and C, and only A gets mouse_exited.
	const std::vector<ObjectID> before = std::move(under_mouse_2d);
	under_mouse_2d = found;
	for (const ObjectID &id : before) {
		if (std::find(found.begin(), found.end(), id) == found.end()) {
			tell(id, SNAME("mouse_exited"));
		}
	}
}

void ViewportPicking::pick_3d(const Ref<InputEvent> &p_event, const Vector2 &p_point, bool p_is_mouse) {
	Camera3D *camera = viewport.get_camera_3d();
	const Ref<World3D> world = viewport.find_world_3d();
	if (!camera || world.is_null()) {
		return;
	}
	const Vector3 from = camera->project_ray_origin(p_point);
	// The ray ends at the camera's far distance, so what lies beyond it can't be picked.
	const Vector3 to = from + camera->project_ray_normal(p_point) * camera->get_far();
	Ref<PhysicsRayQueryParameters3D> query = PhysicsRayQueryParameters3D::create(from, to);
	query->set_collide_with_areas(true);

	// What can't be picked doesn't hide what stands behind it.
	CollisionObject3D *collider = nullptr;
	Dictionary hit;
	TypedArray<RID> passed;
	// Each hit that doesn't count is excluded and the ray is cast again. The loop ends at the
	// first pickable object or when nothing is left to hit.
	while (!collider) {
		query->set_exclude(passed);
		hit = world->get_direct_space_state()->intersect_ray(query);
		if (hit.is_empty()) {
			break;
		}
		collider = Object::cast_to<CollisionObject3D>(hit["collider"].get_validated_object());
		if (collider && !collider->is_pickable()) {
			collider = nullptr;
		}
		passed.push_back(hit["rid"]);
	}
	// An object that is pickable but can't process still stops the ray, yet counts as nothing
	// found.
	const ObjectID found(collider && collider->can_process() ? collider->get_instance_id() : 0);
	if (found.is_valid()) {
		collider->emit_signal(SNAME("input_event"), camera, p_event, hit["position"], hit["normal"], hit["shape"]);
	}
	if (p_is_mouse && found != under_mouse_3d) {
		// The new state is stored before either signal. The object left behind is told first, and
		// an ID of 0 on either side is skipped by tell().
		const ObjectID before = under_mouse_3d;
		under_mouse_3d = found;
		tell(before, SNAME("mouse_exited"));
		tell(found, SNAME("mouse_entered"));
	}
}

} // namespace godot
