#pragma once

#include <godot_cpp/classes/static_body2d.hpp>

namespace godot {

class AnimatableBody2D : public StaticBody2D {
	GDCLASS(AnimatableBody2D, StaticBody2D)

public:
	AnimatableBody2D();
};

} // namespace godot
