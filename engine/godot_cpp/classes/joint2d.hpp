/*
 * Names two nodes by path and holds the settings common to 2D joints; collision between the two is
 * disabled by default.
 */
#pragma once

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class Joint2D : public Node2D {
	GDCLASS(Joint2D, Node2D)

	NodePath node_a;
	NodePath node_b;
	float bias = 0;
	bool disable_collision = true;

protected:
	static void _bind_methods();

public:
	void set_node_a(const NodePath &p_node) { node_a = p_node; }
	NodePath get_node_a() const { return node_a; }
	void set_node_b(const NodePath &p_node) { node_b = p_node; }
	NodePath get_node_b() const { return node_b; }
};

} // namespace godot
