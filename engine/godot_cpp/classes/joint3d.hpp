/*
 * Holds two node paths as the base of 3D joints. The nodes are excluded from colliding with each
 * other unless that is switched off.
 */
#pragma once

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

class Joint3D : public Node3D {
	GDCLASS(Joint3D, Node3D)

	NodePath node_a;
	NodePath node_b;
	bool exclude_nodes_from_collision = true;

protected:
	static void _bind_methods();

public:
	void set_node_a(const NodePath &p_node) { node_a = p_node; }
	NodePath get_node_a() const { return node_a; }
	void set_node_b(const NodePath &p_node) { node_b = p_node; }
	NodePath get_node_b() const { return node_b; }
};

} // namespace godot
