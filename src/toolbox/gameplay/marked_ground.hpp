#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/core/math.hpp>

#include <cmath>
#include <optional>

namespace godot {

// The collision shape that a node is or has under it. Null for none.
Node *shape_of(Node *node);

// The ground that a collision shape marks out: flat on the screen in 2D, level through the shape's middle in 3D. Its
// points are in the shape's own units, from its middle.
class MarkedGround {
public:
	// None for a shape that is neither a box nor round, and outside the tree.
	static std::optional<MarkedGround> of(Node *p_node);

	// Only good until something is called that may free it.
	Node *shape_node = nullptr;

	// A Vector2 or a Vector3.
	Variant in_the_world(const Vector2 &p_point) const;
	bool has(const Vector2 &p_point) const;

	// Drawn by whoever has randf() and randf_range(). A seed stands for the places that they give, so neither their
	// number nor their order may change.
	template <typename Dice>
	Vector2 any_point(Dice &r_dice) const {
		if (is_disc) {
			const real_t angle = r_dice.randf() * Math::TAU;
			// There is more ground far from the middle than near it.
			const real_t radius = std::sqrt(r_dice.randf());
			return Vector2(std::cos(angle), std::sin(angle)) * radius * half;
		}
		const real_t across = r_dice.randf_range(-half.x, half.x);
		return Vector2(across, r_dice.randf_range(-half.y, half.y));
	}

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
