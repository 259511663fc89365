/*
 * The common base of 2D shapes; scripts see Resource as its parent, not ShapeResource.
 */
#pragma once

#include <physics/shape.hpp>

#include <godot_cpp/variant/rect2.hpp>

namespace godot {

class Shape2D : public physics::ShapeResource {
	GDCLASS(Shape2D, Resource)

protected:
	static void _bind_methods();

public:
	Rect2 get_rect() const;
};

} // namespace godot
