/*
 * A 2D capsule on the shared template, starting with radius 10 and height 30.
 */
#pragma once

#include <godot_cpp/classes/shape2d.hpp>

namespace godot {

class CapsuleShape2D : public physics::Capsule<Shape2D> {
	GDCLASS(CapsuleShape2D, Shape2D)

protected:
	static void _bind_methods();

public:
	CapsuleShape2D() : Capsule(10, 30) {}
};

} // namespace godot
