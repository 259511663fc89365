/*
 * Works out the way a node looks from its transform and, in 2D, from a mark on it or above it.
 */
#include "forward.hpp"

#include <godot_cpp/classes/window.hpp>

using namespace godot;

static bool faces_left(const Node *p_node) {
	constexpr int most_levels = 4;
	// Looks at the node and up to three parents. The nearest mark decides, even one that says
	// false.
	for (int level = 0; p_node && level < most_levels && !Object::cast_to<Window>(p_node); level++) {
		if (p_node->has_meta("tarnwick_faces_left")) {
			return p_node->get_meta("tarnwick_faces_left").booleanize();
		}
		p_node = p_node->get_parent();
	}
	return false;
}

// A mirrored node looks along its x axis turned round.
Vector2 forward_of(const Node2D *p_node) {
	Vector2 ahead = p_node->get_global_transform().columns[0];
	if (p_node->get_transform().determinant() < 0) {
		ahead = -ahead;
	}
	return faces_left(p_node) ? -ahead : ahead;
}

Vector3 forward_of(const Node3D *p_node) {
	// The length carries the node's scale, as nothing normalizes it.
	return -p_node->get_global_transform().basis.get_column(2);
}
