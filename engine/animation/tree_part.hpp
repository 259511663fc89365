#pragma once

#include "playhead.hpp"

#include <vector>

namespace godot {

class AnimationNode;
class AnimationTree;

// A node where it stands in one tree. Trees share their nodes, so all that changes is kept by the tree, under the path.
struct TreePart {
	AnimationTree &tree;
	// Null for Start and End, and for an input that nothing is connected to.
	const AnimationNode *node;
	// "parameters/Locomotion/"
	String path;
	const TreePart *outer = nullptr;
	StringName name = StringName();

	TreePart inner(const StringName &p_name, const AnimationNode *p_node) const;
	// What the blend tree around it connects to it.
	TreePart input(int p_index) const;
	Variant &parameter(const char *p_name) const;

	void rewind() const;
	void advance(double p_delta) const;
	double get_time_left() const;
	void collect(float p_weight, std::vector<AnimationMoment> &r_moments) const;
};

} // namespace godot
