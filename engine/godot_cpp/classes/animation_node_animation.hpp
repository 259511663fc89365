/*
 * A leaf of the animation tree: it names a clip and overrides the play methods instead of passing
 * them to an input. Those are const, so the place in the clip has to be kept outside the node.
 */
#pragma once

#include <godot_cpp/classes/animation_root_node.hpp>

namespace godot {

class AnimationNodeAnimation : public AnimationRootNode {
	GDCLASS(AnimationNodeAnimation, AnimationRootNode)

	StringName animation;

	void tell(const TreePart &p_part, const StringName &p_signal) const;

protected:
	static void _bind_methods();

public:
	void set_animation(const StringName &p_name) { animation = p_name; }
	StringName get_animation() const { return animation; }

	void rewind(const TreePart &p_part) const override;
	void advance(const TreePart &p_part, double p_delta) const override;
	double get_time_left(const TreePart &p_part) const override;
	void collect(const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const override;
};

} // namespace godot
