#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/string.hpp>

namespace godot {

real_t Basis::determinant() const {
	return rows[0].dot(rows[1].cross(rows[2]));
}

Basis Basis::transposed() const {
	return Basis(rows[0], rows[1], rows[2]);
}

Basis Basis::inverse() const {
	const real_t size = determinant();
	ERR_FAIL_COND_V(size == 0, Basis());
	const real_t by = 1.0f / size;
	return Basis(rows[1].cross(rows[2]) * by, rows[2].cross(rows[0]) * by, rows[0].cross(rows[1]) * by);
}

Basis Basis::operator*(const Basis &p_matrix) const {
	return Basis(xform(p_matrix.get_column(0)), xform(p_matrix.get_column(1)), xform(p_matrix.get_column(2)));
}
bool Basis::operator==(const Basis &p_matrix) const {
	return rows[0] == p_matrix.rows[0] && rows[1] == p_matrix.rows[1] && rows[2] == p_matrix.rows[2];
}
bool Basis::is_equal_approx(const Basis &p_basis) const {
	return rows[0].is_equal_approx(p_basis.rows[0]) && rows[1].is_equal_approx(p_basis.rows[1]) &&
			rows[2].is_equal_approx(p_basis.rows[2]);
}

Basis Basis::rotated(const Vector3 &p_axis, real_t p_angle) const {
	return Basis(p_axis, p_angle) * *this;
}

Basis Basis::scaled(const Vector3 &p_scale) const {
	Basis copy = *this;
	for (int i = 0; i < 3; i++) {
		copy.rows[i] *= p_scale[i];
	}
	return copy;
}
Vector3 Basis::get_scale_abs() const {
	return Vector3(get_column(0).length(), get_column(1).length(), get_column(2).length());
}
// A mirrored basis counts as scaled by minus one along every axis, so that what is left is a turn.
Vector3 Basis::get_scale() const {
	return get_scale_abs() * SIGN(determinant());
}

void Basis::orthonormalize() {
	const Vector3 x = get_column(0).normalized();
	const Vector3 y = (get_column(1) - x * x.dot(get_column(1))).normalized();
	const Vector3 z = (get_column(2) - x * x.dot(get_column(2)) - y * y.dot(get_column(2))).normalized();
	set_columns(x, y, z);
}
Basis Basis::orthonormalized() const {
	Basis copy = *this;
	copy.orthonormalize();
	return copy;
}

void Basis::set_axis_angle(const Vector3 &p_axis, real_t p_angle) {
	const real_t cosine = Math::cos(p_angle);
	const real_t sine = Math::sin(p_angle);
	const real_t rest = 1.0f - cosine;
	const Vector3 &a = p_axis;
	rows[0] = Vector3(
			a.x * a.x + cosine * (1.0f - a.x * a.x), a.x * a.y * rest - a.z * sine, a.x * a.z * rest + a.y * sine);
	rows[1] = Vector3(
			a.x * a.y * rest + a.z * sine, a.y * a.y + cosine * (1.0f - a.y * a.y), a.y * a.z * rest - a.x * sine);
	rows[2] = Vector3(
			a.x * a.z * rest - a.y * sine, a.y * a.z * rest + a.x * sine, a.z * a.z + cosine * (1.0f - a.z * a.z));
}

namespace {
// The axes that each order turns about, the first one outermost, and whether they follow each other x, y, z.
struct EulerAxes {
	int first, second, third;
	real_t sign;
};
const EulerAxes EULER_AXES[] = {
	{ 0, 1, 2, 1 },
	{ 0, 2, 1, -1 },
	{ 1, 0, 2, -1 },
	{ 1, 2, 0, 1 },
	{ 2, 0, 1, 1 },
	{ 2, 1, 0, -1 },
};
} // namespace

void Basis::set_euler(const Vector3 &p_euler, EulerOrder p_order) {
	ERR_FAIL_INDEX(p_order, 6);
	const EulerAxes &axes = EULER_AXES[p_order];
	Basis result;
	for (int axis : { axes.first, axes.second, axes.third }) {
		Vector3 about;
		about[axis] = 1;
		result = result * Basis(about, p_euler[axis]);
	}
	*this = result;
}

Vector3 Basis::get_euler(EulerOrder p_order) const {
	ERR_FAIL_INDEX_V(p_order, 6, Vector3());
	const auto [a, b, c, sign] = EULER_AXES[p_order];
	// Of turns about a, b and c, the entry (a, c) holds the sine of the middle one alone.
	const real_t sine = sign * rows[a][c];
	const bool is_upright = sine < 1.0f - real_t(CMP_EPSILON) && sine > -(1.0f - real_t(CMP_EPSILON));
	Vector3 euler;
	// A turn about the middle axis alone stays one, also beyond a right angle, in the two orders that people read.
	const bool plain_order = p_order == EULER_ORDER_XYZ || p_order == EULER_ORDER_YXZ;
	if (plain_order && is_upright && rows[b][b] == 1 && rows[a][b] == 0 && rows[b][a] == 0 && rows[b][c] == 0 &&
			rows[c][b] == 0) {
		euler[b] = Math::atan2(sine, rows[a][a]);
	} else if (is_upright) {
		euler[b] = Math::asin(sine);
		euler[a] = Math::atan2(-sign * rows[b][c], rows[c][c]);
		euler[c] = Math::atan2(-sign * rows[a][b], rows[a][a]);
	} else {
		// Straight up or down the outer axes turn about the same line: all of it counts as the first's.
		euler[b] = sine > 0 ? real_t(Math::PI) / 2 : -real_t(Math::PI) / 2;
		euler[a] = Math::atan2(sign * rows[c][b], rows[b][b]);
	}
	return euler;
}

} // namespace godot
