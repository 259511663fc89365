#pragma once

#include "design/stored.hpp"

#include <godot_cpp/classes/immediate_mesh.hpp>
#include <godot_cpp/classes/mesh_instance3d.hpp>
#include <godot_cpp/classes/node2d.hpp>

namespace godot {

// The nodes that show what Draw Debug draws, over everything else. Each canvas and each viewport gets one when
// something is first drawn there. It sleeps while there is nothing to show, and outlives the scene.
//
// A drawing is a list: points taken in pairs, colour, seconds left, and the number of the frame it was made in, with
// whether that was a physics frame. One without time to live is there for that frame only.

class TWDebugDrawings2D : public Node2D {
	GDCLASS(TWDebugDrawings2D, Node2D)

	TW_STORED(Array, drawn)

protected:
	static void _bind_methods();

public:
	void add(const PackedVector2Array &p_lines, const Color &p_color, double p_seconds);

	void _process(double p_delta) override;
	void _draw() override;

	// Null for a node that stands nowhere.
	static TWDebugDrawings2D *around(Node *p_node);

	TWDebugDrawings2D();
};

class TWDebugDrawings3D : public MeshInstance3D {
	GDCLASS(TWDebugDrawings3D, MeshInstance3D)

	TW_STORED(Array, drawn)

private:
	Ref<ImmediateMesh> lines;
	bool is_stale = false;

	void redraw_later();
	void redraw();

protected:
	static void _bind_methods();

public:
	void add(const PackedVector3Array &p_lines, const Color &p_color, double p_seconds);

	void _process(double p_delta) override;

	static TWDebugDrawings3D *around(Node *p_node);

	TWDebugDrawings3D();
};

} // namespace godot
