#pragma once

#include <godot_cpp/variant/transform3d.hpp>
#include <godot_cpp/variant/vector4.hpp>

namespace godot {

struct Projection {
	Vector4 columns[4] = { { 1, 0, 0, 0 }, { 0, 1, 0, 0 }, { 0, 0, 1, 0 }, { 0, 0, 0, 1 } };

	constexpr Projection() = default;
	constexpr Projection(const Vector4 &p_x, const Vector4 &p_y, const Vector4 &p_z, const Vector4 &p_w) :
			columns{ p_x, p_y, p_z, p_w } {}
	Projection(const Transform3D &p_transform);

	const Vector4 &operator[](int p_axis) const { return columns[p_axis]; }
	Vector4 &operator[](int p_axis) { return columns[p_axis]; }

	real_t determinant() const;
	Projection inverse() const;
	Projection operator*(const Projection &p_matrix) const;
	Vector4 xform(const Vector4 &p_vec4) const;
	Vector4 xform_inv(const Vector4 &p_vec4) const;
	// With the perspective divide.
	Vector3 xform(const Vector3 &p_vector) const;

	bool operator==(const Projection &p_cam) const;
	bool operator!=(const Projection &p_cam) const { return !(*this == p_cam); }

	operator String() const;
	operator Transform3D() const;
};

} // namespace godot
