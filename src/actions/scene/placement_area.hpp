#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/random_number_generator.hpp>

#include <optional>

namespace godot {

// The ground that a collision shape marks out: flat on the screen in 2D, level through the shape's middle in 3D. Its
// points are in the shape's own units, from its middle.
class PlacementArea {
public:
	// Of the node if it is a shape, else of the first one under it. None for a shape that is neither a box nor round.
	static std::optional<PlacementArea> of(Node *p_node);

	// Only good until something is called that may free it.
	Node *shape_node = nullptr;

	// A Vector2 or a Vector3.
	Variant in_the_world(const Vector2 &p_point) const;
	bool has(const Vector2 &p_point) const;
	Vector2 any_point(RandomNumberGenerator &r_chance) const;

	// How many cells lie along one axis, and how large each is in the shape's units. As doubles: for cells that are
	// small enough, no int holds their number.
	struct Cells {
		double count;
		double size;

		float middle_of(int64_t p_index) const { return float(size / 2 - count * size / 2) + float(p_index * size); }
	};
	// The size is the world's, however the shape is scaled. At least one cell, though it sticks out.
	Cells cells_along(Vector2::Axis p_axis, double p_size) const;

private:
	Vector2 half;
	bool is_disc = false;
	bool is_2d = false;
	Transform2D flat_frame;
	Transform3D frame;
	Vector2 scale;
};

} // namespace godot
