/*
 * A rectangle as a collision shape, kept as its full size and given to the physics code through
 * get_form.
 */
#pragma once

#include <godot_cpp/classes/shape2d.hpp>

namespace godot {

class RectangleShape2D : public Shape2D {
	GDCLASS(RectangleShape2D, Shape2D)

	Vector2 size = Vector2(20, 20);

protected:
	static void _bind_methods();

public:
	physics::Form get_form() const override;

	void set_size(const Vector2 &p_size);
	Vector2 get_size() const { return size; }
};

} // namespace godot
