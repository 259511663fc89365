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
void Basis::invert() {
	*this = inverse();
}

Basis Basis::operator*(const Basis &p_matrix) const {
	return Basis(xform(p_matrix.get_column(0)), xform(p_matrix.get_column(1)), xform(p_matrix.get_column(2)));
}
Basis Basis::operator+(const Basis &p_matrix) const {
	Basis sum = *this;
	for (int i = 0; i < 3; i++) {
		sum.rows[i] += p_matrix.rows[i];
	}
	return sum;
}
Basis Basis::operator-(const Basis &p_matrix) const {
	return *this + p_matrix * -1;
}
Basis Basis::operator*(real_t p_val) const {
	Basis product = *this;
	for (Vector3 &row : product.rows) {
		row *= p_val;
	}
	return product;
}
bool Basis::operator==(const Basis &p_matrix) const {
	return rows[0] == p_matrix.rows[0] && rows[1] == p_matrix.rows[1] && rows[2] == p_matrix.rows[2];
}
bool Basis::is_equal_approx(const Basis &p_basis) const {
	return rows[0].is_equal_approx(p_basis.rows[0]) && rows[1].is_equal_approx(p_basis.rows[1]) &&
			rows[2].is_equal_approx(p_basis.rows[2]);
}
bool Basis::is_finite() const {
	return rows[0].is_finite() && rows[1].is_finite() && rows[2].is_finite();
}

Basis Basis::rotated(const Vector3 &p_axis, real_t p_angle) const {
	return Basis(p_axis, p_angle) * *this;
}
Basis Basis::rotated_local(const Vector3 &p_axis, real_t p_angle) const {
	return *this * Basis(p_axis, p_angle);
}
Basis Basis::rotated(const Vector3 &p_euler, EulerOrder p_order) const {
	return from_euler(p_euler, p_order) * *this;
}
Basis Basis::rotated(const Quaternion &p_quaternion) const {
	return Basis(p_quaternion) * *this;
}

Basis Basis::scaled(const Vector3 &p_scale) const {
	Basis copy = *this;
	for (int i = 0; i < 3; i++) {
		copy.rows[i] *= p_scale[i];
	}
	return copy;
}
Basis Basis::scaled_local(const Vector3 &p_scale) const {
	Basis copy = *this;
	for (Vector3 &row : copy.rows) {
		row *= p_scale;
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
void Basis::orthogonalize() {
	const Vector3 scale = get_scale();
	orthonormalize();
	*this = scaled_local(scale);
}
Basis Basis::orthogonalized() const {
	Basis copy = *this;
	copy.orthogonalize();
	return copy;
}

bool Basis::is_conformal() const {
	const Vector3 x = get_column(0);
	const Vector3 y = get_column(1);
	const Vector3 z = get_column(2);
	const real_t squared = x.length_squared();
	return Math::is_equal_approx(squared, y.length_squared()) && Math::is_equal_approx(squared, z.length_squared()) &&
			is_orthogonal();
}
bool Basis::is_orthogonal() const {
	const Vector3 x = get_column(0);
	const Vector3 y = get_column(1);
	const Vector3 z = get_column(2);
	return Math::is_zero_approx(x.dot(y)) && Math::is_zero_approx(x.dot(z)) && Math::is_zero_approx(y.dot(z));
}
bool Basis::is_rotation() const {
	return is_conformal() && Math::is_equal_approx(determinant(), real_t(1), real_t(UNIT_EPSILON));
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
void Basis::set_axis_angle_scale(const Vector3 &p_axis, real_t p_angle, const Vector3 &p_scale) {
	*this = Basis(p_axis, p_angle) * from_scale(p_scale);
}
void Basis::set_euler_scale(const Vector3 &p_euler, const Vector3 &p_scale, EulerOrder p_order) {
	*this = from_euler(p_euler, p_order) * from_scale(p_scale);
}
void Basis::set_quaternion_scale(const Quaternion &p_quaternion, const Vector3 &p_scale) {
	*this = Basis(p_quaternion) * from_scale(p_scale);
}

void Basis::set_quaternion(const Quaternion &p_quaternion) {
	const Quaternion &q = p_quaternion;
	const real_t by = 2.0f / q.length_squared();
	const real_t xs = q.x * by, ys = q.y * by, zs = q.z * by;
	const real_t wx = q.w * xs, wy = q.w * ys, wz = q.w * zs;
	const real_t xx = q.x * xs, xy = q.x * ys, xz = q.x * zs;
	const real_t yy = q.y * ys, yz = q.y * zs, zz = q.z * zs;
	*this = Basis(
			1.0f - (yy + zz), xy - wz, xz + wy, xy + wz, 1.0f - (xx + zz), yz - wx, xz - wy, yz + wx, 1.0f - (xx + yy));
}

Quaternion Basis::get_quaternion() const {
	// From the largest of the four numbers, since the others are divided by it.
	const real_t trace = rows[0][0] + rows[1][1] + rows[2][2];
	real_t parts[4];
	if (trace > 0.0f) {
		real_t s = Math::sqrt(trace + 1.0f);
		parts[3] = s * 0.5f;
		s = 0.5f / s;
		parts[0] = (rows[2][1] - rows[1][2]) * s;
		parts[1] = (rows[0][2] - rows[2][0]) * s;
		parts[2] = (rows[1][0] - rows[0][1]) * s;
	} else {
		const int i = rows[0][0] < rows[1][1] ? (rows[1][1] < rows[2][2] ? 2 : 1) : (rows[0][0] < rows[2][2] ? 2 : 0);
		const int j = (i + 1) % 3;
		const int k = (i + 2) % 3;
		real_t s = Math::sqrt(rows[i][i] - rows[j][j] - rows[k][k] + 1.0f);
		parts[i] = s * 0.5f;
		s = 0.5f / s;
		parts[3] = (rows[k][j] - rows[j][k]) * s;
		parts[j] = (rows[j][i] + rows[i][j]) * s;
		parts[k] = (rows[k][i] + rows[i][k]) * s;
	}
	return Quaternion(parts[0], parts[1], parts[2], parts[3]);
}

Quaternion Basis::get_rotation_quaternion() const {
	Basis turn = orthonormalized();
	if (turn.determinant() < 0) {
		turn = turn.scaled(Vector3(-1, -1, -1));
	}
	return turn.get_quaternion();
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

Vector3 Basis::get_euler_normalized(EulerOrder p_order) const {
	Basis turn = orthonormalized();
	if (turn.determinant() < 0) {
		turn = turn.scaled(Vector3(-1, -1, -1));
	}
	return turn.get_euler(p_order);
}

Basis Basis::lerp(const Basis &p_to, real_t p_weight) const {
	return *this + (p_to - *this) * p_weight;
}

Basis Basis::slerp(const Basis &p_to, real_t p_weight) const {
	Basis b(get_rotation_quaternion().slerp(p_to.get_rotation_quaternion(), p_weight));
	for (int i = 0; i < 3; i++) {
		b.rows[i] *= Math::lerp(rows[i].length(), p_to.rows[i].length(), p_weight);
	}
	return b;
}

Basis Basis::looking_at(const Vector3 &p_target, const Vector3 &p_up, bool p_use_model_front) {
	ERR_FAIL_COND_V_MSG(p_target.is_zero_approx(), Basis(), "The target vector can't be zero.");
	ERR_FAIL_COND_V_MSG(p_up.is_zero_approx(), Basis(), "The up vector can't be zero.");
	const Vector3 z = p_use_model_front ? p_target.normalized() : -p_target.normalized();
	Vector3 x = p_up.cross(z);
	if (x.is_zero_approx()) {
		WARN_PRINT("Target and up vectors are colinear. This is not advised as it may cause unwanted rotation around "
				   "local Z axis.");
		const Vector3 size = p_up.abs();
		x = p_up.cross(size.x <= size.y && size.x <= size.z ? Vector3(1, 0, 0) : Vector3(0, 1, 0));
	}
	x.normalize();
	return Basis(x, z.cross(x), z);
}

Quaternion::Quaternion(const Vector3 &p_axis, real_t p_angle) : Quaternion() {
	const real_t length = p_axis.length();
	if (length == 0) {
		x = y = z = w = 0;
		return;
	}
	const real_t s = Math::sin(p_angle * 0.5f) / length;
	*this = Quaternion(p_axis.x * s, p_axis.y * s, p_axis.z * s, Math::cos(p_angle * 0.5f));
}

Quaternion::Quaternion(const Vector3 &p_v0, const Vector3 &p_v1) : Quaternion() {
	const Vector3 from = p_v0.normalized();
	const Vector3 to = p_v1.normalized();
	const real_t along = from.dot(to);
	if (along < -1.0f + real_t(CMP_EPSILON)) {
		// Half a turn, about anything square to it.
		Vector3 other;
		other[from.abs().min_axis_index()] = 1;
		const Vector3 axis = from.cross(other).normalized();
		*this = Quaternion(axis.x, axis.y, axis.z, 0);
		return;
	}
	const Vector3 across = from.cross(to);
	const real_t s = Math::sqrt((1.0f + along) * 2.0f);
	*this = Quaternion(across.x / s, across.y / s, across.z / s, s * 0.5f).normalized();
}

Quaternion Quaternion::from_euler(const Vector3 &p_euler) {
	return Quaternion(Vector3(0, 1, 0), p_euler.y) * Quaternion(Vector3(1, 0, 0), p_euler.x) *
			Quaternion(Vector3(0, 0, 1), p_euler.z);
}

Quaternion Quaternion::operator*(const Quaternion &p_q) const {
	return Quaternion(w * p_q.x + x * p_q.w + y * p_q.z - z * p_q.y, w * p_q.y + y * p_q.w + z * p_q.x - x * p_q.z,
			w * p_q.z + z * p_q.w + x * p_q.y - y * p_q.x, w * p_q.w - x * p_q.x - y * p_q.y - z * p_q.z);
}

Vector3 Quaternion::xform(const Vector3 &p_v) const {
	const Vector3 u(x, y, z);
	const Vector3 uv = u.cross(p_v);
	return p_v + ((uv * w) + u.cross(uv)) * real_t(2);
}

real_t Quaternion::angle_to(const Quaternion &p_to) const {
	const real_t d = dot(p_to);
	return Math::acos(d * d * 2 - 1);
}
Vector3 Quaternion::get_euler(EulerOrder p_order) const {
	return Basis(*this).get_euler(p_order);
}
Vector3 Quaternion::get_axis() const {
	if (Math::abs(w) > 1 - real_t(CMP_EPSILON)) {
		return Vector3(x, y, z);
	}
	return Vector3(x, y, z) / Math::sqrt(1 - w * w);
}
real_t Quaternion::get_angle() const {
	return 2 * Math::acos(w);
}

Quaternion Quaternion::log() const {
	const Vector3 v = get_axis() * get_angle();
	return Quaternion(v.x, v.y, v.z, 0);
}
Quaternion Quaternion::exp() const {
	const Vector3 v(x, y, z);
	const real_t angle = v.length();
	const Vector3 axis = v.normalized();
	return angle < real_t(CMP_EPSILON) || !axis.is_normalized() ? Quaternion() : Quaternion(axis, angle);
}

Quaternion Quaternion::slerp(const Quaternion &p_to, real_t p_weight) const {
	// The other of the two that mean the same turn, when it is nearer.
	const real_t cosine = dot(p_to);
	const Quaternion to = cosine < 0 ? -p_to : p_to;
	const real_t nearness = Math::abs(cosine);
	if (1.0f - nearness <= real_t(CMP_EPSILON)) {
		return *this * (1.0f - p_weight) + to * p_weight;
	}
	const real_t omega = Math::acos(nearness);
	const real_t sine = Math::sin(omega);
	return *this * (Math::sin((1.0f - p_weight) * omega) / sine) + to * (Math::sin(p_weight * omega) / sine);
}
Quaternion Quaternion::slerpni(const Quaternion &p_to, real_t p_weight) const {
	const real_t cosine = dot(p_to);
	if (Math::abs(cosine) > 0.9999f) {
		return *this;
	}
	const real_t theta = Math::acos(cosine);
	const real_t by = 1.0f / Math::sin(theta);
	return *this * (Math::sin((1.0f - p_weight) * theta) * by) + p_to * (Math::sin(p_weight * theta) * by);
}
Quaternion Quaternion::spherical_cubic_interpolate(
		const Quaternion &p_b, const Quaternion &p_pre_a, const Quaternion &p_post_b, real_t p_weight) const {
	// Cubic in the tangent space at either end, then between the two.
	const auto near_side = [](const Quaternion &p_to, const Quaternion &p_q) { return p_to.dot(p_q) < 0 ? -p_q : p_q; };
	const Quaternion pre = near_side(*this, p_pre_a);
	const Quaternion to = near_side(*this, p_b);
	const Quaternion post = near_side(to, p_post_b);
	const auto from_side = [&](const Quaternion &p_base) {
		const Quaternion back = p_base.inverse();
		const Quaternion a = (back * *this).log();
		const Quaternion b = (back * to).log();
		const Quaternion before = (back * pre).log();
		const Quaternion after = (back * post).log();
		Quaternion sum(0, 0, 0, 0);
		for (int i = 0; i < 3; i++) {
			sum[i] = Math::cubic_interpolate(a[i], b[i], before[i], after[i], p_weight);
		}
		return p_base * sum.exp();
	};
	return from_side(*this).slerp(from_side(to), p_weight);
}

} // namespace godot
