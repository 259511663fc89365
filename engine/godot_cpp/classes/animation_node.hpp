#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// A part of what an AnimationTree plays.
class AnimationNode : public Resource {
	GDCLASS(AnimationNode, Resource)

protected:
	static void _bind_methods();

public:
	struct Parameter {
		// Below "parameters/" of the tree.
		String name;
		Variant value;
	};

	// What the tree keeps for it, as it is at first. Everything that a tree changes stands there, since trees may
	// share this node.
	virtual void collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const {}
};

} // namespace godot
