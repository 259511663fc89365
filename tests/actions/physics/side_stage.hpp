/*
 * Builds small physical scenes that a test can play unchanged in 2D and in 3D. in_both() makes a
 * Stage for each, and the test places bodies with add() and reads results back through x() and
 * y(), in metres both times. The stage owns its nodes and frees those still in it at the end.
 */
#pragma once

#include "support/designs.hpp"

#include <functional>

namespace side_stage {

using namespace godot;

// Anything but a Vector2 gives a 3D node.
inline Node *body_of(const Variant &p_vector, const char *p_class = "CharacterBody") {
	const char *dimension = p_vector.get_type() == Variant::VECTOR2 ? "2D" : "3D";
	return test::node((String(p_class) + dimension).utf8().get_data(), "Body");
}

// Something to run into, measured in metres with y upwards, so that a case can be played in 2D and in 3D.
struct Stage {
	const int dimensions;
	Node *root = test::in_tree(memnew(Node));

	~Stage() { memdelete(root); }

	// A metre is 100 pixels and y is turned over: (0, 4) becomes (0, -400) in 2D.
	Variant vector(double p_x, double p_y) const {
		return dimensions == 2 ? Variant(Vector2(real_t(p_x), real_t(-p_y)) * 100)
							   : Variant(Vector3(real_t(p_x), real_t(p_y), 0));
	}
	double length(double p_metres) const { return dimensions == 2 ? p_metres * 100 : p_metres; }
	double x(const Variant &p_vector) const {
		return dimensions == 2 ? Vector2(p_vector).x / 100 : Vector3(p_vector).x;
	}
	double y(const Variant &p_vector) const {
		return dimensions == 2 ? -Vector2(p_vector).y / 100 : Vector3(p_vector).y;
	}
	Node *add(const char *p_class, double p_x, double p_y, double p_width, double p_height) {
		Node *body = body_of(vector(0, 0), p_class);
		const Variant size = dimensions == 2 ? Variant(Vector2(real_t(p_width), real_t(p_height)) * 100)
											 : Variant(Vector3(real_t(p_width), real_t(p_height), 4));
		body->add_child(test::node(dimensions == 2 ? "CollisionShape2D" : "CollisionShape3D", "Shape",
				{ { "shape",
						test::resource(dimensions == 2 ? "RectangleShape2D" : "BoxShape3D", { { "size", size } }) } }));
		// Placed before it enters the tree, so it doesn't appear at the origin first.
		body->set("position", vector(p_x, p_y));
		return test::in_tree(body, root);
	}
};

inline void in_both(const std::function<void(Stage &)> &p_play) {
	for (int dimensions : { 2, 3 }) {
		Stage stage{ dimensions };
		p_play(stage);
	}
}

} // namespace side_stage
