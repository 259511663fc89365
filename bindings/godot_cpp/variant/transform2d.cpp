/*
 * Builds, takes apart and combines 2D transforms made of two axis columns and an origin. Methods
 * named in the past tense return a changed copy, while the others mostly change the object itself.
 * The main distinction is the side on which a change applies: the plain forms work in the outer
 * space, the local ones along the transform's own axes.
 */
#include <godot_cpp/variant/transform2d.hpp>

namespace godot {

// The y axis is the x axis turned by a quarter. At 90 degrees the columns are (0, 1) and (-1, 0).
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

Transform2D Transform2D::affine_inverse() const {
	const real_t size = determinant();
	if (size == 0) {
		return *this; // A flattened one can't be undone.
	}
	const real_t by = 1.0f / size;
	// Swaps the diagonal, negates the other two and divides by the determinant. The origin has to
	// wait, because it is the old one negated and sent through the new basis. A scale of 2 with
	// origin (4, 6) gives a scale of 0.5 and origin (-2, -3).
	Transform2D result(columns[1][1] * by, -columns[0][1] * by, -columns[1][0] * by, columns[0][0] * by, 0, 0);
	result.columns[2] = result.basis_xform(-columns[2]);
	return result;
}

real_t Transform2D::get_rotation() const {
	return Math::atan2(columns[0].y, columns[0].x);
}
// Lengths can't show mirroring, so the determinant's sign goes to y whichever axis was flipped.
// Mirroring x alone reads as scale (1, -1) with a rotation of 180 degrees.
Size2 Transform2D::get_scale() const {
	return Size2(columns[0].length(), SIGN(determinant()) * columns[1].length());
}
void Transform2D::set_scale(const Size2 &p_scale) {
	columns[0] = columns[0].normalized() * p_scale.x;
	columns[1] = columns[1].normalized() * p_scale.y;
}
// The skew turns only the y axis; at 0 the axes are at right angles. The origin is left alone.
void Transform2D::set_rotation_scale_and_skew(real_t p_rot, const Size2 &p_scale, real_t p_skew) {
	columns[0] = Vector2(Math::cos(p_rot), Math::sin(p_rot)) * p_scale.x;
	columns[1] = Vector2(-Math::sin(p_rot + p_skew), Math::cos(p_rot + p_skew)) * p_scale.y;
}

// Scales in the outer space, so the origin moves too.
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
// Stretches each axis along itself and keeps the origin. For an x axis of (0, 1) and a scale of
// (2, 1) this gives (0, 2), while scaled() leaves it at (0, 1).
Transform2D Transform2D::scaled_local(const Size2 &p_scale) const {
	return Transform2D(columns[0] * p_scale.x, columns[1] * p_scale.y, columns[2]);
}
Transform2D Transform2D::translated(const Vector2 &p_offset) const {
	return Transform2D(columns[0], columns[1], columns[2] + p_offset);
}
// The offset is measured along the transform's own axes, so rotation and scale apply to it.
Transform2D Transform2D::translated_local(const Vector2 &p_offset) const {
	return Transform2D(columns[0], columns[1], columns[2] + basis_xform(p_offset));
}
// The rotation stands on the left and acts last, which swings the origin around (0, 0) as well.
Transform2D Transform2D::rotated(real_t p_angle) const {
	return Transform2D(p_angle, Vector2()) * *this;
}

void Transform2D::orthonormalize() {
	const Vector2 x = columns[0].normalized();
	// Removes the part of y that lies along x. With x (2, 0) and y (1, 1), x becomes (1, 0) and y
	// (0, 1). Needs the normalized x.
	columns[1] = (columns[1] - x * x.dot(columns[1])).normalized();
	columns[0] = x;
}
Transform2D Transform2D::orthonormalized() const {
	Transform2D copy = *this;
	copy.orthonormalize();
	return copy;
}

bool Transform2D::is_equal_approx(const Transform2D &p_transform) const {
	return columns[0].is_equal_approx(p_transform.columns[0]) && columns[1].is_equal_approx(p_transform.columns[1]) &&
			columns[2].is_equal_approx(p_transform.columns[2]);
}

bool Transform2D::operator==(const Transform2D &p_transform) const {
	return columns[0] == p_transform.columns[0] && columns[1] == p_transform.columns[1] &&
			columns[2] == p_transform.columns[2];
}

// The right operand acts first. Its axes are directions and skip this origin, while its origin is
// a point and takes it.
Transform2D Transform2D::operator*(const Transform2D &p_transform) const {
	return Transform2D(
			basis_xform(p_transform.columns[0]), basis_xform(p_transform.columns[1]), xform(p_transform.columns[2]));
}

// The box around the four turned corners.
Rect2 Transform2D::xform(const Rect2 &p_rect) const {
	const Vector2 x(p_rect.size.x, 0);
	const Vector2 y(0, p_rect.size.y);
	// Starts at a real corner with no size; a default box would always take in (0, 0). Turning a
	// unit square at the origin by 90 degrees gives position (-1, 0) and size (1, 1).
	Rect2 box(xform(p_rect.position), Vector2());
	box.expand_to(xform(p_rect.position + x));
	box.expand_to(xform(p_rect.position + y));
	box.expand_to(xform(p_rect.position + x + y));
	return box;
}

} // namespace godot
