/*
 * A collision box, one unit long on each axis until resized, given to the physics code as a Form.
 */
#pragma once

#include <godot_cpp/classes/shape3d.hpp>

namespace godot {

class BoxShape3D : public Shape3D {
	GDCLASS(BoxShape3D, Shape3D)

	Vector3 size = Vector3(1, 1, 1);

protected:
	static void _bind_methods();

public:
	physics::Form get_form() const override;

	void set_size(const Vector3 &p_size);
	Vector3 get_size() const { return size; }
};

} // namespace godot
