/*
 * A 2D node that holds a curve. The curve is shared with whoever set it, and may be null.
 */
#pragma once

#include <godot_cpp/classes/curve2d.hpp>
#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class Path2D : public Node2D {
	GDCLASS(Path2D, Node2D)

	Ref<Curve2D> curve;

protected:
	static void _bind_methods();

public:
	void set_curve(const Ref<Curve2D> &p_curve) { curve = p_curve; }
	Ref<Curve2D> get_curve() const { return curve; }
};

} // namespace godot
