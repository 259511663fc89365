#pragma once

#include <godot_cpp/classes/static_body3d.hpp>

namespace godot {

class AnimatableBody3D : public StaticBody3D {
	GDCLASS(AnimatableBody3D, StaticBody3D)

public:
	AnimatableBody3D();
};

} // namespace godot
