/*
 * A countdown that SceneTree, as a friend, reads and changes directly; the flags have no setters.
 */
#pragma once

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/core/class_db.hpp>

namespace godot {

class SceneTreeTimer : public RefCounted {
	GDCLASS(SceneTreeTimer, RefCounted)

	friend class SceneTree;

	double time_left = 0.0;
	bool process_always = true;
	bool process_in_physics = false;
	bool ignore_time_scale = false;

protected:
	static void _bind_methods();

public:
	void set_time_left(double p_time) { time_left = p_time; }
	// The field may fall below zero when a step overshoots: -0.02 is reported as 0.
	double get_time_left() const { return time_left > 0.0 ? time_left : 0.0; }
};

} // namespace godot
