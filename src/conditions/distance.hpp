#pragma once

#include "kind/kind.hpp"

namespace godot {

// Whether something is near the node that the machine works on.
class TWDistanceCondition : public TWMachineCondition {
	TW_KIND(TWDistanceCondition, TWMachineCondition,
			"True when another node, or the nearest member of a group, is within a distance of the node the Machine works on.")

	NodePath to_node_path;
	StringName group = "player";
	double distance = 5.0;
	bool ignore_height = false;
	StringName store_in;

	String summary_default() const override;

	TW_WARNING(_warn_distance, TWMachineBase *m, int32_t _which, Node *origin);
};

} // namespace godot
