#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/basis.hpp>
#include <godot_cpp/variant/vector2.hpp>
#include <godot_cpp/variant/vector2i.hpp>
#include <godot_cpp/variant/vector3.hpp>
#include <godot_cpp/variant/vector3i.hpp>
#include <godot_cpp/variant/vector4.hpp>
#include <godot_cpp/variant/vector4i.hpp>

namespace godot {

// What is the same in two, three and four dimensions.
namespace {

template <typename V>
V normalized_vector(const V &p_v) {
	const real_t squared = p_v.length_squared();
	return squared == 0 ? V() : p_v / Math::sqrt(squared);
}

template <typename V>
V limited(const V &p_v, real_t p_length) {
	const real_t length = p_v.length();
	return length > 0 && p_length < length ? p_v / length * p_length : p_v;
}

template <typename V>
V moved_toward(const V &p_from, const V &p_to, real_t p_delta) {
	const V way = p_to - p_from;
	const real_t length = way.length();
	return length <= p_delta || length < real_t(CMP_EPSILON) ? p_to : p_from + way / length * p_delta;
}

template <typename V, typename F>
V by_axis(F p_function) {
	V result;
	for (int i = 0; i < V::AXIS_COUNT; i++) {
		result[i] = p_function(i);
	}
	return result;
}

template <typename V>
V cubic(const V &p_a, const V &p_b, const V &p_pre, const V &p_post, real_t p_weight) {
	return by_axis<V>([&](int i) { return Math::cubic_interpolate(p_a[i], p_b[i], p_pre[i], p_post[i], p_weight); });
}

template <typename V>
V cubic_in_time(const V &p_a, const V &p_b, const V &p_pre, const V &p_post, real_t p_weight, real_t p_b_t,
		real_t p_pre_t, real_t p_post_t) {
	return by_axis<V>([&](int i) {
		return Math::cubic_interpolate_in_time(p_a[i], p_b[i], p_pre[i], p_post[i], p_weight, p_b_t, p_pre_t, p_post_t);
	});
}

template <typename V>
V bezier(const V &p_start, const V &p_1, const V &p_2, const V &p_end, real_t p_t) {
	return by_axis<V>([&](int i) { return Math::bezier_interpolate(p_start[i], p_1[i], p_2[i], p_end[i], p_t); });
}

template <typename V>
V bezier_slope(const V &p_start, const V &p_1, const V &p_2, const V &p_end, real_t p_t) {
	return by_axis<V>([&](int i) { return Math::bezier_derivative(p_start[i], p_1[i], p_2[i], p_end[i], p_t); });
}

template <typename V>
bool is_less(const V &p_a, const V &p_b) {
	for (int i = 0; i < V::AXIS_COUNT; i++) {
		if (p_a[i] != p_b[i]) {
			return p_a[i] < p_b[i];
		}
	}
	return false;
}

template <typename I, typename V>
I whole_vector(const V &p_v) {
	return by_axis<I>([&](int i) { return int32_t(p_v[i]); });
}

} // namespace

Vector2 Vector2::normalized() const {
	return normalized_vector(*this);
}
Vector3 Vector3::normalized() const {
	const real_t squared = length_squared();
	return squared > 0 && Math::is_finite(squared) ? *this / Math::sqrt(squared) : Vector3();
}
Vector4 Vector4::normalized() const {
	return normalized_vector(*this);
}

Vector2 Vector2::limit_length(real_t p_len) const {
	return limited(*this, p_len);
}
Vector3 Vector3::limit_length(real_t p_len) const {
	return limited(*this, p_len);
}

Vector2 Vector2::move_toward(const Vector2 &p_to, real_t p_delta) const {
	return moved_toward(*this, p_to, p_delta);
}
Vector3 Vector3::move_toward(const Vector3 &p_to, real_t p_delta) const {
	return moved_toward(*this, p_to, p_delta);
}

Vector2 Vector2::cubic_interpolate(
		const Vector2 &p_b, const Vector2 &p_pre_a, const Vector2 &p_post_b, real_t p_weight) const {
	return cubic(*this, p_b, p_pre_a, p_post_b, p_weight);
}
Vector3 Vector3::cubic_interpolate(
		const Vector3 &p_b, const Vector3 &p_pre_a, const Vector3 &p_post_b, real_t p_weight) const {
	return cubic(*this, p_b, p_pre_a, p_post_b, p_weight);
}
Vector4 Vector4::cubic_interpolate(
		const Vector4 &p_b, const Vector4 &p_pre_a, const Vector4 &p_post_b, real_t p_weight) const {
	return cubic(*this, p_b, p_pre_a, p_post_b, p_weight);
}
Vector2 Vector2::cubic_interpolate_in_time(const Vector2 &p_b, const Vector2 &p_pre_a, const Vector2 &p_post_b,
		real_t p_weight, real_t p_b_t, real_t p_pre_a_t, real_t p_post_b_t) const {
	return cubic_in_time(*this, p_b, p_pre_a, p_post_b, p_weight, p_b_t, p_pre_a_t, p_post_b_t);
}
Vector3 Vector3::cubic_interpolate_in_time(const Vector3 &p_b, const Vector3 &p_pre_a, const Vector3 &p_post_b,
		real_t p_weight, real_t p_b_t, real_t p_pre_a_t, real_t p_post_b_t) const {
	return cubic_in_time(*this, p_b, p_pre_a, p_post_b, p_weight, p_b_t, p_pre_a_t, p_post_b_t);
}
Vector4 Vector4::cubic_interpolate_in_time(const Vector4 &p_b, const Vector4 &p_pre_a, const Vector4 &p_post_b,
		real_t p_weight, real_t p_b_t, real_t p_pre_a_t, real_t p_post_b_t) const {
	return cubic_in_time(*this, p_b, p_pre_a, p_post_b, p_weight, p_b_t, p_pre_a_t, p_post_b_t);
}
Vector2 Vector2::bezier_interpolate(
		const Vector2 &p_control_1, const Vector2 &p_control_2, const Vector2 &p_end, real_t p_t) const {
	return bezier(*this, p_control_1, p_control_2, p_end, p_t);
}
Vector3 Vector3::bezier_interpolate(
		const Vector3 &p_control_1, const Vector3 &p_control_2, const Vector3 &p_end, real_t p_t) const {
	return bezier(*this, p_control_1, p_control_2, p_end, p_t);
}
Vector2 Vector2::bezier_derivative(
		const Vector2 &p_control_1, const Vector2 &p_control_2, const Vector2 &p_end, real_t p_t) const {
	return bezier_slope(*this, p_control_1, p_control_2, p_end, p_t);
}
Vector3 Vector3::bezier_derivative(
		const Vector3 &p_control_1, const Vector3 &p_control_2, const Vector3 &p_end, real_t p_t) const {
	return bezier_slope(*this, p_control_1, p_control_2, p_end, p_t);
}

Vector2 Vector2::rotated(real_t p_by) const {
	const real_t sine = Math::sin(p_by);
	const real_t cosine = Math::cos(p_by);
	return Vector2(x * cosine - y * sine, x * sine + y * cosine);
}

Vector2 Vector2::slerp(const Vector2 &p_to, real_t p_weight) const {
	const real_t start_squared = length_squared();
	const real_t end_squared = p_to.length_squared();
	if (start_squared == 0 || end_squared == 0) {
		return lerp(p_to, p_weight); // Zero points nowhere.
	}
	const real_t start_length = Math::sqrt(start_squared);
	const real_t length = Math::lerp(start_length, Math::sqrt(end_squared), p_weight);
	return rotated(angle_to(p_to) * p_weight) * (length / start_length);
}

Vector3 Vector3::rotated(const Vector3 &p_axis, real_t p_angle) const {
	return Basis(p_axis, p_angle).xform(*this);
}

Vector3 Vector3::slerp(const Vector3 &p_to, real_t p_weight) const {
	const real_t start_squared = length_squared();
	const real_t end_squared = p_to.length_squared();
	if (start_squared == 0 || end_squared == 0) {
		return lerp(p_to, p_weight);
	}
	Vector3 axis = cross(p_to);
	const real_t axis_squared = axis.length_squared();
	if (axis_squared == 0) {
		return lerp(p_to, p_weight); // Along one line there is no single way round.
	}
	axis /= Math::sqrt(axis_squared);
	const real_t start_length = Math::sqrt(start_squared);
	const real_t length = Math::lerp(start_length, Math::sqrt(end_squared), p_weight);
	return rotated(axis, angle_to(p_to) * p_weight) * (length / start_length);
}

real_t Vector3::signed_angle_to(const Vector3 &p_to, const Vector3 &p_axis) const {
	const Vector3 across = cross(p_to);
	const real_t angle = Math::atan2(across.length(), dot(p_to));
	return across.dot(p_axis) < 0 ? -angle : angle;
}

Vector2 Vector3::octahedron_encode() const {
	Vector3 n = *this / (Math::abs(x) + Math::abs(y) + Math::abs(z));
	Vector2 o(n.x, n.y);
	if (n.z < 0) {
		o.x = (1.0f - Math::abs(n.y)) * (n.x >= 0 ? 1.0f : -1.0f);
		o.y = (1.0f - Math::abs(n.x)) * (n.y >= 0 ? 1.0f : -1.0f);
	}
	return o * 0.5f + Vector2(0.5f, 0.5f);
}

Basis Vector3::outer(const Vector3 &p_with) const {
	Basis basis;
	basis.rows[0] = p_with * x;
	basis.rows[1] = p_with * y;
	basis.rows[2] = p_with * z;
	return basis;
}

Vector4::Axis Vector4::min_axis_index() const {
	int index = 0;
	for (int i = 1; i < 4; i++) {
		index = coord[i] <= coord[index] ? i : index;
	}
	return Axis(index);
}
Vector4::Axis Vector4::max_axis_index() const {
	int index = 0;
	for (int i = 1; i < 4; i++) {
		index = coord[i] > coord[index] ? i : index;
	}
	return Axis(index);
}
Vector4i::Axis Vector4i::min_axis_index() const {
	int index = 0;
	for (int i = 1; i < 4; i++) {
		index = coord[i] <= coord[index] ? i : index;
	}
	return Axis(index);
}
Vector4i::Axis Vector4i::max_axis_index() const {
	int index = 0;
	for (int i = 1; i < 4; i++) {
		index = coord[i] > coord[index] ? i : index;
	}
	return Axis(index);
}

bool Vector4::operator<(const Vector4 &p_v) const {
	return is_less(*this, p_v);
}
bool Vector4i::operator<(const Vector4i &p_v) const {
	return is_less(*this, p_v);
}

Vector2::operator Vector2i() const {
	return whole_vector<Vector2i>(*this);
}
Vector3::operator Vector3i() const {
	return whole_vector<Vector3i>(*this);
}
Vector4::operator Vector4i() const {
	return whole_vector<Vector4i>(*this);
}

} // namespace godot
