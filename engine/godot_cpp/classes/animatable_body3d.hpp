/*
 * GDCLASS names StaticBody3D as parent, since the template between them is no class of the engine.
 */
#pragma once

#include <godot_cpp/classes/static_body3d.hpp>

namespace godot {

class AnimatableBody3D : public physics::AnimatableBody<physics::In3D, StaticBody3D> {
	GDCLASS(AnimatableBody3D, StaticBody3D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
