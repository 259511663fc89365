#include <godot_cpp/variant/packed_arrays.hpp>
#include <godot_cpp/variant/projection.hpp>
#include <godot_cpp/variant/transform3d.hpp>

namespace godot {

Transform3D Transform3D::inverse() const {
	const Basis turned = basis.transposed();
	return Transform3D(turned, turned.xform(-origin));
}
Transform3D Transform3D::affine_inverse() const {
	const Basis inverted = basis.inverse();
	return Transform3D(inverted, inverted.xform(-origin));
}
Transform3D Transform3D::rotated(const Vector3 &p_axis, real_t p_angle) const {
	const Basis turn(p_axis, p_angle);
	return Transform3D(turn * basis, turn.xform(origin));
}
Transform3D Transform3D::rotated_local(const Vector3 &p_axis, real_t p_angle) const {
	return Transform3D(basis * Basis(p_axis, p_angle), origin);
}
void Transform3D::set_look_at(
		const Vector3 &p_eye, const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) {
	basis = Basis::looking_at(p_target - p_eye, p_up, p_use_model_front);
	origin = p_eye;
}
Transform3D Transform3D::looking_at(const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) const {
	Transform3D turned = *this;
	turned.set_look_at(origin, p_target, p_up, p_use_model_front);
	return turned;
}
Transform3D Transform3D::scaled(const Vector3 &p_scale) const {
	return Transform3D(basis.scaled(p_scale), origin * p_scale);
}
Transform3D Transform3D::scaled_local(const Vector3 &p_scale) const {
	return Transform3D(basis.scaled_local(p_scale), origin);
}

template <typename F>
static AABB box_around(const AABB &p_aabb, F p_turn) {
	AABB box(p_turn(p_aabb.get_endpoint(0)), Vector3());
	for (int i = 1; i < 8; i++) {
		box.expand_to(p_turn(p_aabb.get_endpoint(i)));
	}
	return box;
}
AABB Transform3D::xform(const AABB &p_aabb) const {
	return box_around(p_aabb, [this](const Vector3 &p_point) { return xform(p_point); });
}
AABB Transform3D::xform_inv(const AABB &p_aabb) const {
	return box_around(p_aabb, [this](const Vector3 &p_point) { return xform_inv(p_point); });
}
PackedVector3Array Transform3D::xform(const PackedVector3Array &p_array) const {
	PackedVector3Array result = p_array;
	for (Vector3 &point : result) {
		point = xform(point);
	}
	return result;
}
PackedVector3Array Transform3D::xform_inv(const PackedVector3Array &p_array) const {
	PackedVector3Array result = p_array;
	for (Vector3 &point : result) {
		point = xform_inv(point);
	}
	return result;
}
Plane Transform3D::xform(const Plane &p_plane) const {
	// A normal turns with the inverse's columns, so that it stays square to the plane when the basis is scaled.
	const Vector3 normal = basis.inverse().transposed().xform(p_plane.normal).normalized();
	return Plane(normal, normal.dot(xform(p_plane.normal * p_plane.d)));
}
Plane Transform3D::xform_inv(const Plane &p_plane) const {
	const Vector3 normal = basis.transposed().xform(p_plane.normal).normalized();
	return Plane(normal, normal.dot(affine_inverse().xform(p_plane.normal * p_plane.d)));
}

Transform3D Transform3D::interpolate_with(const Transform3D &p_transform, real_t p_c) const {
	const Quaternion turn = basis.get_rotation_quaternion().slerp(p_transform.basis.get_rotation_quaternion(), p_c);
	return Transform3D(Basis(turn.normalized(), basis.get_scale().lerp(p_transform.basis.get_scale(), p_c)),
			origin.lerp(p_transform.origin, p_c));
}

Projection::Projection(const Transform3D &p_transform) {
	for (int i = 0; i < 3; i++) {
		const Vector3 axis = p_transform.basis.get_column(i);
		columns[i] = Vector4(axis.x, axis.y, axis.z, 0);
	}
	columns[3] = Vector4(p_transform.origin.x, p_transform.origin.y, p_transform.origin.z, 1);
}

Projection::operator Transform3D() const {
	Transform3D result;
	for (int i = 0; i < 3; i++) {
		result.basis.set_column(i, Vector3(columns[i].x, columns[i].y, columns[i].z));
	}
	result.origin = Vector3(columns[3].x, columns[3].y, columns[3].z);
	return result;
}

// Gauss and Jordan's way, the largest number of the column first. Gives the determinant.
static real_t invert_matrix(Projection &r_matrix) {
	double rows[4][8] = {};
	for (int i = 0; i < 4; i++) {
		for (int j = 0; j < 4; j++) {
			rows[i][j] = r_matrix.columns[j][i];
		}
		rows[i][4 + i] = 1;
	}
	double determinant = 1;
	for (int i = 0; i < 4; i++) {
		int pivot = i;
		for (int k = i + 1; k < 4; k++) {
			pivot = Math::abs(rows[k][i]) > Math::abs(rows[pivot][i]) ? k : pivot;
		}
		if (rows[pivot][i] == 0) {
			return 0;
		}
		if (pivot != i) {
			std::swap(rows[pivot], rows[i]);
			determinant = -determinant;
		}
		determinant *= rows[i][i];
		const double by = 1 / rows[i][i];
		for (double &number : rows[i]) {
			number *= by;
		}
		for (int k = 0; k < 4; k++) {
			const double factor = rows[k][i];
			for (int j = 0; k != i && j < 8; j++) {
				rows[k][j] -= factor * rows[i][j];
			}
		}
	}
	for (int i = 0; i < 4; i++) {
		for (int j = 0; j < 4; j++) {
			r_matrix.columns[j][i] = real_t(rows[i][4 + j]);
		}
	}
	return real_t(determinant);
}

real_t Projection::determinant() const {
	Projection copy = *this;
	return invert_matrix(copy);
}
Projection Projection::inverse() const {
	Projection copy = *this;
	invert_matrix(copy);
	return copy;
}

Projection Projection::operator*(const Projection &p_matrix) const {
	return Projection(xform(p_matrix.columns[0]), xform(p_matrix.columns[1]), xform(p_matrix.columns[2]),
			xform(p_matrix.columns[3]));
}
Vector4 Projection::xform(const Vector4 &p_vec4) const {
	return columns[0] * p_vec4.x + columns[1] * p_vec4.y + columns[2] * p_vec4.z + columns[3] * p_vec4.w;
}
Vector4 Projection::xform_inv(const Vector4 &p_vec4) const {
	return Vector4(columns[0].dot(p_vec4), columns[1].dot(p_vec4), columns[2].dot(p_vec4), columns[3].dot(p_vec4));
}
Vector3 Projection::xform(const Vector3 &p_vector) const {
	const Vector4 result = xform(Vector4(p_vector.x, p_vector.y, p_vector.z, 1));
	return Vector3(result.x, result.y, result.z) / result.w;
}
bool Projection::operator==(const Projection &p_cam) const {
	return columns[0] == p_cam.columns[0] && columns[1] == p_cam.columns[1] && columns[2] == p_cam.columns[2] &&
			columns[3] == p_cam.columns[3];
}

} // namespace godot
