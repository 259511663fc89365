#include <godot_cpp/variant/packed_arrays.hpp>
#include <godot_cpp/variant/transform2d.hpp>

namespace godot {

Transform2D::Transform2D(real_t p_rot, const Vector2 &p_pos) {
	const real_t sine = Math::sin(p_rot);
	const real_t cosine = Math::cos(p_rot);
	columns[0] = Vector2(cosine, sine);
	columns[1] = Vector2(-sine, cosine);
	columns[2] = p_pos;
}

Transform2D::Transform2D(real_t p_rot, const Size2 &p_scale, real_t p_skew, const Vector2 &p_pos) {
	set_rotation_scale_and_skew(p_rot, p_scale, p_skew);
	columns[2] = p_pos;
}

void Transform2D::invert() {
	SWAP(columns[0][1], columns[1][0]);
	columns[2] = basis_xform(-columns[2]);
}
Transform2D Transform2D::inverse() const {
	Transform2D inverted = *this;
	inverted.invert();
	return inverted;
}

Transform2D Transform2D::affine_inverse() const {
	const real_t size = determinant();
	if (size == 0) {
		return *this; // A flattened one can't be undone.
	}
	const real_t by = 1.0f / size;
	Transform2D result(columns[1][1] * by, -columns[0][1] * by, -columns[1][0] * by, columns[0][0] * by, 0, 0);
	result.columns[2] = result.basis_xform(-columns[2]);
	return result;
}

real_t Transform2D::get_rotation() const {
	return Math::atan2(columns[0].y, columns[0].x);
}
void Transform2D::set_rotation(real_t p_rot) {
	set_rotation_scale_and_skew(p_rot, get_scale(), get_skew());
}
real_t Transform2D::get_skew() const {
	const real_t mirrored = SIGN(determinant());
	return Math::acos(columns[0].normalized().dot(mirrored * columns[1].normalized())) - real_t(Math::PI) * 0.5f;
}
void Transform2D::set_skew(real_t p_angle) {
	set_rotation_scale_and_skew(get_rotation(), get_scale(), p_angle);
}
Size2 Transform2D::get_scale() const {
	return Size2(columns[0].length(), SIGN(determinant()) * columns[1].length());
}
void Transform2D::set_scale(const Size2 &p_scale) {
	columns[0] = columns[0].normalized() * p_scale.x;
	columns[1] = columns[1].normalized() * p_scale.y;
}
void Transform2D::set_rotation_scale_and_skew(real_t p_rot, const Size2 &p_scale, real_t p_skew) {
	columns[0] = Vector2(Math::cos(p_rot), Math::sin(p_rot)) * p_scale.x;
	columns[1] = Vector2(-Math::sin(p_rot + p_skew), Math::cos(p_rot + p_skew)) * p_scale.y;
}

void Transform2D::scale(const Size2 &p_scale) {
	scale_basis(p_scale);
	columns[2] *= p_scale;
}
void Transform2D::scale_basis(const Size2 &p_scale) {
	columns[0] *= p_scale;
	columns[1] *= p_scale;
}
Transform2D Transform2D::scaled(const Size2 &p_scale) const {
	Transform2D copy = *this;
	copy.scale(p_scale);
	return copy;
}
Transform2D Transform2D::scaled_local(const Size2 &p_scale) const {
	return Transform2D(columns[0] * p_scale.x, columns[1] * p_scale.y, columns[2]);
}
Transform2D Transform2D::translated(const Vector2 &p_offset) const {
	return Transform2D(columns[0], columns[1], columns[2] + p_offset);
}
Transform2D Transform2D::translated_local(const Vector2 &p_offset) const {
	return Transform2D(columns[0], columns[1], columns[2] + basis_xform(p_offset));
}
Transform2D Transform2D::rotated(real_t p_angle) const {
	return Transform2D(p_angle, Vector2()) * *this;
}
Transform2D Transform2D::rotated_local(real_t p_angle) const {
	return *this * Transform2D(p_angle, Vector2());
}

void Transform2D::orthonormalize() {
	const Vector2 x = columns[0].normalized();
	columns[1] = (columns[1] - x * x.dot(columns[1])).normalized();
	columns[0] = x;
}
Transform2D Transform2D::orthonormalized() const {
	Transform2D copy = *this;
	copy.orthonormalize();
	return copy;
}

bool Transform2D::is_conformal() const {
	// The axes are as long as each other and square to each other, mirrored or not.
	return (Math::is_equal_approx(columns[0][0], columns[1][1]) &&
				   Math::is_equal_approx(columns[0][1], -columns[1][0])) ||
			(Math::is_equal_approx(columns[0][0], -columns[1][1]) &&
					Math::is_equal_approx(columns[0][1], columns[1][0]));
}
bool Transform2D::is_equal_approx(const Transform2D &p_transform) const {
	return columns[0].is_equal_approx(p_transform.columns[0]) && columns[1].is_equal_approx(p_transform.columns[1]) &&
			columns[2].is_equal_approx(p_transform.columns[2]);
}
bool Transform2D::is_finite() const {
	return columns[0].is_finite() && columns[1].is_finite() && columns[2].is_finite();
}

Transform2D Transform2D::looking_at(const Vector2 &p_target) const {
	Transform2D turned(get_rotation(), get_origin());
	const Vector2 target = affine_inverse().xform(p_target);
	turned.set_rotation(turned.get_rotation() + (target * get_scale()).angle());
	return turned;
}

bool Transform2D::operator==(const Transform2D &p_transform) const {
	return columns[0] == p_transform.columns[0] && columns[1] == p_transform.columns[1] &&
			columns[2] == p_transform.columns[2];
}

Transform2D Transform2D::operator*(const Transform2D &p_transform) const {
	return Transform2D(
			basis_xform(p_transform.columns[0]), basis_xform(p_transform.columns[1]), xform(p_transform.columns[2]));
}
void Transform2D::operator*=(const Transform2D &p_transform) {
	*this = *this * p_transform;
}
Transform2D Transform2D::operator*(real_t p_val) const {
	return Transform2D(columns[0] * p_val, columns[1] * p_val, columns[2] * p_val);
}
void Transform2D::operator*=(real_t p_val) {
	*this = *this * p_val;
}

Transform2D Transform2D::interpolate_with(const Transform2D &p_transform, real_t p_c) const {
	return Transform2D(Math::lerp_angle(get_rotation(), p_transform.get_rotation(), p_c),
			get_scale().lerp(p_transform.get_scale(), p_c), Math::lerp_angle(get_skew(), p_transform.get_skew(), p_c),
			get_origin().lerp(p_transform.get_origin(), p_c));
}

// The box around the four turned corners.
static Rect2 box_around(
		const Rect2 &p_rect, const Transform2D &p_transform, Vector2 (Transform2D::*p_turn)(const Vector2 &) const) {
	const Vector2 x(p_rect.size.x, 0);
	const Vector2 y(0, p_rect.size.y);
	Rect2 box((p_transform.*p_turn)(p_rect.position), Vector2());
	box.expand_to((p_transform.*p_turn)(p_rect.position + x));
	box.expand_to((p_transform.*p_turn)(p_rect.position + y));
	box.expand_to((p_transform.*p_turn)(p_rect.position + x + y));
	return box;
}
Rect2 Transform2D::xform(const Rect2 &p_rect) const {
	return box_around(p_rect, *this, &Transform2D::xform);
}
Rect2 Transform2D::xform_inv(const Rect2 &p_rect) const {
	return box_around(p_rect, *this, &Transform2D::xform_inv);
}
PackedVector2Array Transform2D::xform(const PackedVector2Array &p_array) const {
	PackedVector2Array result = p_array;
	for (Vector2 &point : result) {
		point = xform(point);
	}
	return result;
}
PackedVector2Array Transform2D::xform_inv(const PackedVector2Array &p_array) const {
	PackedVector2Array result = p_array;
	for (Vector2 &point : result) {
		point = xform_inv(point);
	}
	return result;
}

} // namespace godot
