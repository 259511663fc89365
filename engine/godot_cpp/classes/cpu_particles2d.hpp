/*
 * Puts Particles on a Node2D, which GDCLASS names as the registered parent.
 */
#pragma once

#include <drawing/particles.hpp>

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class CPUParticles2D : public Particles<Node2D> {
	GDCLASS(CPUParticles2D, Node2D)

protected:
	static void _bind_methods();
};

} // namespace godot
