/*
 * Declares the 2D transform and defines its small operations inline. A point goes through
 * basis_xform, which applies the two axes, and then has the origin added by xform; directions use
 * basis_xform alone. The inverse forms take the reverse order and rely on the axes being
 * orthonormal. For other transforms, go through affine_inverse().
 */
#pragma once

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/rect2.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

class String;

// Two axes and an origin. M[column][row]: x' = axis_x * x + axis_y * y + origin.
struct Transform2D {
	Vector2 columns[3];

	constexpr Transform2D() : columns{ { 1, 0 }, { 0, 1 }, { 0, 0 } } {}
	// Takes the numbers column by column: x axis, y axis, origin.
	constexpr Transform2D(real_t p_xx, real_t p_xy, real_t p_yx, real_t p_yy, real_t p_ox, real_t p_oy) :
			columns{ { p_xx, p_xy }, { p_yx, p_yy }, { p_ox, p_oy } } {}
	constexpr Transform2D(const Vector2 &p_x, const Vector2 &p_y, const Vector2 &p_origin) :
			columns{ p_x, p_y, p_origin } {}
	Transform2D(real_t p_rot, const Vector2 &p_pos);
	Transform2D(real_t p_rot, const Size2 &p_scale, real_t p_skew, const Vector2 &p_pos);

	// Multiplies by a row of the matrix, taking the x part of both axes; tdoty takes the y parts.
	real_t tdotx(const Vector2 &p_v) const { return columns[0][0] * p_v.x + columns[1][0] * p_v.y; }
	real_t tdoty(const Vector2 &p_v) const { return columns[0][1] * p_v.x + columns[1][1] * p_v.y; }

	const Vector2 &operator[](int p_idx) const { return columns[p_idx]; }
	Vector2 &operator[](int p_idx) { return columns[p_idx]; }

	Transform2D affine_inverse() const;

	real_t get_rotation() const;
	void set_rotation_scale_and_skew(real_t p_rot, const Size2 &p_scale, real_t p_skew);
	void rotate(real_t p_angle) { *this = rotated(p_angle); }
	void scale(const Size2 &p_scale);
	void scale_basis(const Size2 &p_scale);

	Size2 get_scale() const;
	void set_scale(const Size2 &p_scale);
	const Vector2 &get_origin() const { return columns[2]; }
	void set_origin(const Vector2 &p_origin) { columns[2] = p_origin; }

	Transform2D scaled(const Size2 &p_scale) const;
	Transform2D scaled_local(const Size2 &p_scale) const;
	Transform2D translated(const Vector2 &p_offset) const;
	Transform2D translated_local(const Vector2 &p_offset) const;
	Transform2D rotated(real_t p_angle) const;

	void orthonormalize();
	Transform2D orthonormalized() const;
	// The signed area of the parallelogram between the axes: negative when mirrored, 0 when
	// flattened onto a line or point.
	real_t determinant() const { return columns[0].x * columns[1].y - columns[0].y * columns[1].x; }
	bool is_equal_approx(const Transform2D &p_transform) const;

	bool operator==(const Transform2D &p_transform) const;
	bool operator!=(const Transform2D &p_transform) const { return !(*this == p_transform); }

	Transform2D operator*(const Transform2D &p_transform) const;

	Vector2 basis_xform(const Vector2 &p_vec) const { return Vector2(tdotx(p_vec), tdoty(p_vec)); }
	// Multiplies by the transposed basis, which undoes it only if the axes have length 1 and are
	// at right angles. With a scale of 2, (1, 0) becomes (2, 0) and comes back as (4, 0).
	Vector2 basis_xform_inv(const Vector2 &p_vec) const {
		return Vector2(columns[0].dot(p_vec), columns[1].dot(p_vec));
	}
	Vector2 xform(const Vector2 &p_vec) const { return basis_xform(p_vec) + columns[2]; }
	// The origin was added last, so it is taken off first.
	Vector2 xform_inv(const Vector2 &p_vec) const { return basis_xform_inv(p_vec - columns[2]); }
	Rect2 xform(const Rect2 &p_rect) const;

	operator String() const;

private: // The binding layer that games ship with lacks it.
	// Private, so outside callers can't write a product with a point or rectangle and have to call
	// xform.
	Vector2 operator*(const Vector2 &p_vec) const { return xform(p_vec); }
	Rect2 operator*(const Rect2 &p_rect) const { return xform(p_rect); }
};

} // namespace godot
