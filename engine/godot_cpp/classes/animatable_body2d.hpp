/*
 * GDCLASS names StaticBody2D as parent, since the template between them is no class of the engine.
 */
#pragma once

#include <godot_cpp/classes/static_body2d.hpp>

namespace godot {

class AnimatableBody2D : public physics::AnimatableBody<physics::In2D, StaticBody2D> {
	GDCLASS(AnimatableBody2D, StaticBody2D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
