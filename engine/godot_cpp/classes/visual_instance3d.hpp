#pragma once

#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/variant/aabb.hpp>

namespace godot {

// Something to be seen in the world.
class VisualInstance3D : public Node3D {
	GDCLASS(VisualInstance3D, Node3D)

protected:
	static void _bind_methods();

public:
	// In its own frame. Empty for what has no size of its own.
	virtual AABB get_aabb() const { return AABB(); }
};

} // namespace godot
