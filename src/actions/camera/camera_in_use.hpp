#pragma once

#include "kind/work.hpp"

#include "base/places.hpp"
#include "base/words.hpp"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>
#include <godot_cpp/classes/viewport.hpp>

namespace godot {

inline bool is_camera(const Object *node) {
	return Object::cast_to<Camera2D>(node) || Object::cast_to<Camera3D>(node);
}

// A viewport may have a current camera of either kind. The one that suits the machine's target comes first.
template <typename T>
Node *camera_in_use(const Work<T> &work) {
	const Viewport *viewport = work.tree() ? work.machine->get_viewport() : nullptr;
	if (!viewport) {
		return nullptr;
	}
	Node *flat = viewport->get_camera_2d();
	Node *solid = viewport->get_camera_3d();
	return flat && (!solid || is_2d(work.target())) ? flat : solid;
}

// What `camera_path` names, and the camera in use when that is no camera.
template <typename T>
Node *camera_meant(const Work<T> &work) {
	Node *named = work.node(work->camera_path);
	return is_camera(named) ? named : camera_in_use(work);
}

// What `camera_path` names in place of a camera, if anything.
template <typename T>
Node *mistaken_for_camera(const Work<T> &work) {
	Node *named = work->camera_path.is_empty() ? nullptr : work.node(work->camera_path);
	return is_camera(named) ? nullptr : named;
}

} // namespace godot
