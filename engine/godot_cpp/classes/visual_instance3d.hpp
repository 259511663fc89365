#pragma once

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

// Something to be seen in the world.
class VisualInstance3D : public Node3D {
	GDCLASS(VisualInstance3D, Node3D)

protected:
	static void _bind_methods();
};

} // namespace godot
