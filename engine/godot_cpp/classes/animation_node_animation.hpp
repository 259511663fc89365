#pragma once

#include <godot_cpp/classes/animation_root_node.hpp>

namespace godot {

class AnimationNodeAnimation : public AnimationRootNode {
	GDCLASS(AnimationNodeAnimation, AnimationRootNode)

	StringName animation;

protected:
	static void _bind_methods();

public:
	void set_animation(const StringName &p_name) { animation = p_name; }
	StringName get_animation() const { return animation; }
};

} // namespace godot
