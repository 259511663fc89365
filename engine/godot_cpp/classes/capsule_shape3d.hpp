/*
 * A 3D capsule on the shared template, starting with radius 0.5 and height 2.
 */
#pragma once

#include <godot_cpp/classes/shape3d.hpp>

namespace godot {

class CapsuleShape3D : public physics::Capsule<Shape3D> {
	GDCLASS(CapsuleShape3D, Shape3D)

protected:
	static void _bind_methods();

public:
	CapsuleShape3D() : Capsule(0.5f, 2) {}
};

} // namespace godot
