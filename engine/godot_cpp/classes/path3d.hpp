/*
 * A 3D node that holds a curve. The curve is shared with whoever set it, and may be null.
 */
#pragma once

#include <godot_cpp/classes/curve3d.hpp>
#include <godot_cpp/classes/node3d.hpp>

namespace godot {

class Path3D : public Node3D {
	GDCLASS(Path3D, Node3D)

	Ref<Curve3D> curve;

protected:
	static void _bind_methods();

public:
	void set_curve(const Ref<Curve3D> &p_curve) { curve = p_curve; }
	Ref<Curve3D> get_curve() const { return curve; }
};

} // namespace godot
