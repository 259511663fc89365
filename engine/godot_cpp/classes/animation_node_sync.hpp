#pragma once

#include <godot_cpp/classes/animation_node.hpp>

namespace godot {

class AnimationNodeSync : public AnimationNode {
	GDCLASS(AnimationNodeSync, AnimationNode)

protected:
	// The first input plays on while it counts for nothing.
	bool sync = false;

	static void _bind_methods();
};

} // namespace godot
