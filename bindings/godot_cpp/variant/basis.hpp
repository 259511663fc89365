/*
 * Turns, scales and skews vectors with a 3 by 3 matrix. xform() takes the dot product of each row
 * with the vector, so the columns are where the x, y and z axes end up. In a product the
 * right-hand matrix acts first; rotate() and scale() put their change on the left, so it acts
 * after what the basis already does.
 */
#pragma once

#include <godot_cpp/classes/global_constants.hpp>
#include <godot_cpp/variant/quaternion.hpp>
#include <godot_cpp/variant/vector3.hpp>

namespace godot {

// Stored by rows; the axes are the columns.
struct Basis {
	Vector3 rows[3] = { Vector3(1, 0, 0), Vector3(0, 1, 0), Vector3(0, 0, 1) };

	constexpr Basis() = default;
	// Takes the numbers row by row, so the x axis is p_xx, p_yx, p_zx.
	constexpr Basis(real_t p_xx, real_t p_xy, real_t p_xz, real_t p_yx, real_t p_yy, real_t p_yz, real_t p_zx,
			real_t p_zy, real_t p_zz) :
			rows{ { p_xx, p_xy, p_xz }, { p_yx, p_yy, p_yz }, { p_zx, p_zy, p_zz } } {}
	// Takes columns, unlike the constructor above. transposed() relies on this by passing its rows
	// here.
	Basis(const Vector3 &p_x_axis, const Vector3 &p_y_axis, const Vector3 &p_z_axis) {
		set_columns(p_x_axis, p_y_axis, p_z_axis);
	}
	// The axis must have length 1, because set_axis_angle() uses it without normalizing it. The
	// angle is in radians.
	Basis(const Vector3 &p_axis, real_t p_angle) { set_axis_angle(p_axis, p_angle); }

	const Vector3 &operator[](int p_row) const { return rows[p_row]; }
	Vector3 &operator[](int p_row) { return rows[p_row]; }

	// A determinant of exactly 0 reports an error and gives the identity.
	Basis inverse() const;
	Basis transposed() const;
	real_t determinant() const;

	void rotate(const Vector3 &p_axis, real_t p_angle) { *this = rotated(p_axis, p_angle); }
	Basis rotated(const Vector3 &p_axis, real_t p_angle) const;

	// Near a right angle in the middle turn the outer two can't be told apart, so the first takes
	// all of it and the third stays 0.
	Vector3 get_euler(EulerOrder p_order = EULER_ORDER_YXZ) const;
	// Angles are stored by axis, whatever the order. YXZ multiplies Y * X * Z, so a vector is
	// turned about z first.
	void set_euler(const Vector3 &p_euler, EulerOrder p_order = EULER_ORDER_YXZ);
	static Basis from_euler(const Vector3 &p_euler, EulerOrder p_order = EULER_ORDER_YXZ) {
		Basis b;
		b.set_euler(p_euler, p_order);
		return b;
	}

	void set_axis_angle(const Vector3 &p_axis, real_t p_angle);

	void scale(const Vector3 &p_scale) { *this = scaled(p_scale); }
	Basis scaled(const Vector3 &p_scale) const;
	Vector3 get_scale() const;
	Vector3 get_scale_abs() const;

	real_t tdotx(const Vector3 &p_v) const { return rows[0][0] * p_v[0] + rows[1][0] * p_v[1] + rows[2][0] * p_v[2]; }
	real_t tdoty(const Vector3 &p_v) const { return rows[0][1] * p_v[0] + rows[1][1] * p_v[1] + rows[2][1] * p_v[2]; }
	real_t tdotz(const Vector3 &p_v) const { return rows[0][2] * p_v[0] + rows[1][2] * p_v[1] + rows[2][2] * p_v[2]; }

	bool is_equal_approx(const Basis &p_basis) const;
	bool operator==(const Basis &p_matrix) const;
	bool operator!=(const Basis &p_matrix) const { return !(*this == p_matrix); }

	Vector3 xform(const Vector3 &p_vector) const {
		return Vector3(rows[0].dot(p_vector), rows[1].dot(p_vector), rows[2].dot(p_vector));
	}
	// Multiplies by the transpose, which undoes xform() just when the axes are perpendicular and
	// of length 1. With a scale of 2 along x, (1, 0, 0) becomes (2, 0, 0) and comes back as (4, 0,
	// 0); use inverse() there.
	Vector3 xform_inv(const Vector3 &p_vector) const {
		return Vector3(tdotx(p_vector), tdoty(p_vector), tdotz(p_vector));
	}
	void operator*=(const Basis &p_matrix) { *this = *this * p_matrix; }
	Basis operator*(const Basis &p_matrix) const;

	operator String() const;

	void set_columns(const Vector3 &p_x, const Vector3 &p_y, const Vector3 &p_z) {
		set_column(0, p_x);
		set_column(1, p_y);
		set_column(2, p_z);
	}
	Vector3 get_column(int p_index) const { return Vector3(rows[0][p_index], rows[1][p_index], rows[2][p_index]); }
	void set_column(int p_index, const Vector3 &p_value) {
		rows[0][p_index] = p_value.x;
		rows[1][p_index] = p_value.y;
		rows[2][p_index] = p_value.z;
	}

	// The x axis keeps its direction, y loses its part along x, and z its parts along both. Any
	// scale is lost.
	void orthonormalize();
	Basis orthonormalized() const;

	static Basis from_scale(const Vector3 &p_scale) { return Basis(p_scale.x, 0, 0, 0, p_scale.y, 0, 0, 0, p_scale.z); }

private: // The binding layer that games ship with lacks it.
	Vector3 operator*(const Vector3 &p_vector) const { return xform(p_vector); }
};

} // namespace godot
