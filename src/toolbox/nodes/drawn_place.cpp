/*
 * Works out where a 2D node is drawn between two physics frames, by going back from its current
 * place along its last measured step.
 */
#include "drawn_place.hpp"

#include "base/nodes.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/node2d.hpp>

using namespace godot;

Vector2 DrawnPlace::of(const CanvasItem &item) {
	if (const uint64_t id = item.get_instance_id(); id != whose) {
		*this = {};
		whose = id;
	}
	const Engine &engine = *Engine::get_singleton();
	const Vector2 now = item.get_global_transform().get_origin();
	if (!as_class<Node2D>(&item) || !item.is_physics_interpolated_and_enabled() || engine.is_in_physics_frame()) {
		return now;
	}
	const uint64_t frame_now = engine.get_physics_frames();
	if (frame && frame_now > *frame) {
		step = (now - place) / real_t(frame_now - *frame);
	}
	frame = frame_now;
	place = now;
	// With a step of 8 pixels and a fraction of 0.25 this lies 6 pixels behind the current place.
	return now - step * real_t(1 - engine.get_physics_interpolation_fraction());
}
