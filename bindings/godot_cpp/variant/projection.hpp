/*
 * Holds a 4 by 4 matrix as four column vectors, starting as the identity.
 */
#pragma once

#include <godot_cpp/variant/transform3d.hpp>
#include <godot_cpp/variant/vector4.hpp>

namespace godot {

struct Projection {
	Vector4 columns[4] = { { 1, 0, 0, 0 }, { 0, 1, 0, 0 }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } };

	constexpr Projection() = default;
	constexpr Projection(const Vector4 &p_x, const Vector4 &p_y, const Vector4 &p_z, const Vector4 &p_w) :
			columns{ p_x, p_y, p_z, p_w } {}

	// The first index picks the column and a second one the row within it. The range 0 to 3 isn't
	// checked.
	const Vector4 &operator[](int p_axis) const { return columns[p_axis]; }
	Vector4 &operator[](int p_axis) { return columns[p_axis]; }

	operator String() const;
};

} // namespace godot
