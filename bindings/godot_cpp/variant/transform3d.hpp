/*
 * Moves points, boxes and other transforms out of a local frame: the basis turns and scales a
 * point first, then the origin is added. Composition follows the same rule, so applying a * b to a
 * point gives what a makes of b's result. Methods named as a past participle return a changed
 * copy, while the verbs beside them change this one in place. The members are public, and nothing
 * here checks what is put into them.
 */
#pragma once

#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/aabb.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/plane.hpp>

namespace godot {

struct Transform3D {
	Basis basis;
	Vector3 origin;

	constexpr Transform3D() = default;
	constexpr Transform3D(const Basis &p_basis, const Vector3 &p_origin = Vector3()) :
			basis(p_basis), origin(p_origin) {}
	Transform3D(const Vector3 &p_x, const Vector3 &p_y, const Vector3 &p_z, const Vector3 &p_origin) :
			basis(p_x, p_y, p_z), origin(p_origin) {}
	constexpr Transform3D(real_t p_xx, real_t p_xy, real_t p_xz, real_t p_yx, real_t p_yy, real_t p_yz, real_t p_zx,
			real_t p_zy, real_t p_zz, real_t p_ox, real_t p_oy, real_t p_oz) :
			basis(p_xx, p_xy, p_xz, p_yx, p_yy, p_yz, p_zx, p_zy, p_zz), origin(p_ox, p_oy, p_oz) {}

	// Works on a finished copy, so basis and origin are replaced together and none of the old
	// numbers are read after a change.
	void invert() { *this = inverse(); }
	Transform3D inverse() const;
	Transform3D affine_inverse() const;

	// Leaves the origin where it is.
	void scale_basis(const Vector3 &p_scale) { basis.scale(p_scale); }
	Transform3D translated(const Vector3 &p_translation) const { return Transform3D(basis, origin + p_translation); }
	// Turns the offset by the basis first, where translated() adds it as given. With a basis that
	// doubles and origin (1, 0, 0), the offset (1, 0, 0) gives origin (3, 0, 0) here and (2, 0, 0)
	// there.
	Transform3D translated_local(const Vector3 &p_translation) const {
		return Transform3D(basis, origin + basis.xform(p_translation));
	}

	const Basis &get_basis() const { return basis; }
	void set_basis(const Basis &p_basis) { basis = p_basis; }
	const Vector3 &get_origin() const { return origin; }
	void set_origin(const Vector3 &p_origin) { origin = p_origin; }

	void orthonormalize() { basis.orthonormalize(); }
	Transform3D orthonormalized() const { return Transform3D(basis.orthonormalized(), origin); }
	bool is_equal_approx(const Transform3D &p_transform) const {
		return basis.is_equal_approx(p_transform.basis) && origin.is_equal_approx(p_transform.origin);
	}

	bool operator==(const Transform3D &p_transform) const {
		return basis == p_transform.basis && origin == p_transform.origin;
	}
	bool operator!=(const Transform3D &p_transform) const { return !(*this == p_transform); }

	Vector3 xform(const Vector3 &p_vector) const { return basis.xform(p_vector) + origin; }
	AABB xform(const AABB &p_aabb) const;
	// Right only while the basis is orthonormal.
	Vector3 xform_inv(const Vector3 &p_vector) const { return basis.xform_inv(p_vector - origin); }

	void operator*=(const Transform3D &p_transform) { *this = *this * p_transform; }
	Transform3D operator*(const Transform3D &p_transform) const {
		// The other origin is a point in this frame, so it needs the whole xform(), not the basis
		// alone.
		return Transform3D(basis * p_transform.basis, xform(p_transform.origin));
	}

	operator String() const;

private: // The binding layer that games ship with lacks it.
	Vector3 operator*(const Vector3 &p_vector) const { return xform(p_vector); }
	AABB operator*(const AABB &p_aabb) const { return xform(p_aabb); }
};

} // namespace godot
