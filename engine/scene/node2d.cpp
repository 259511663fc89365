/*
 * Places a 2D node relative to the item above it, and gives and takes the same values in canvas
 * terms. The matrix in transform is what counts; rotation, skew and scale are parts read out of
 * it, and parts_stale says that they are behind. A setter for one part refreshes all three,
 * changes its own, writes them back together and ends in transform_changed. The global setters
 * take the parent's global transform out and then go through the local ones.
 */
#include <godot_cpp/classes/node2d.hpp>

#include <godot_cpp/core/math.hpp>

namespace godot {

// Const, so that the getters can call it: the matrix itself stays as it is. The rotation comes
// back within half a turn either way, so the matrix of 7 radians reads as about 0.717 (7 - 2π).
void Node2D::update_parts() const {
	if (parts_stale) {
		rotation = transform.get_rotation();
		skew = transform.get_skew();
		scale = transform.get_scale();
		parts_stale = false;
	}
}

// Writes the two axes and leaves the origin alone. All three parts must be fresh by now, or old
// ones would overwrite a newer matrix.
void Node2D::update_transform() {
	transform.set_rotation_scale_and_skew(rotation, scale, skew);
	transform_changed();
}

void Node2D::set_position(const Vector2 &p_position) {
	transform.set_origin(p_position);
	transform_changed();
}

void Node2D::set_rotation(double p_radians) {
	// Skew and scale must be fresh before they are written back with the new angle. The angle
	// itself is kept as given: 7 radians reads back as 7 until set_transform is called.
	update_parts();
	rotation = p_radians;
	update_transform();
}

real_t Node2D::get_rotation() const {
	update_parts();
	return rotation;
}

void Node2D::set_rotation_degrees(double p_degrees) {
	set_rotation(Math::deg_to_rad(p_degrees));
}

real_t Node2D::get_rotation_degrees() const {
	return Math::rad_to_deg(get_rotation());
}

void Node2D::set_skew(double p_radians) {
	update_parts();
	skew = p_radians;
	update_transform();
}

real_t Node2D::get_skew() const {
	update_parts();
	return skew;
}

// Each axis is kept off zero by itself: (0, 2) becomes (CMP_EPSILON, 2), and a tiny negative value
// turns into the positive CMP_EPSILON too. Children and to_local need a transform that has an
// inverse.
void Node2D::set_scale(const Vector2 &p_scale) {
	update_parts();
	// A scale of nothing can't be turned back into a place.
	scale.x = Math::is_zero_approx(p_scale.x) ? real_t(CMP_EPSILON) : p_scale.x;
	scale.y = Math::is_zero_approx(p_scale.y) ? real_t(CMP_EPSILON) : p_scale.y;
	update_transform();
}

Vector2 Node2D::get_scale() const {
	update_parts();
	return scale;
}

void Node2D::set_transform(const Transform2D &p_xform) {
	transform = p_xform;
	// The parts still describe the old matrix; the next update_parts reads them anew.
	parts_stale = true;
	transform_changed();
}

// Seen from the canvas.

void Node2D::set_global_transform(const Transform2D &p_xform) {
	const CanvasItem *above = get_parent_item();
	// The whole is parent * own, so the parent's inverse has to stand on the left.
	set_transform(above ? above->get_global_transform().affine_inverse() * p_xform : p_xform);
}

void Node2D::set_global_position(const Vector2 &p_position) {
	const CanvasItem *above = get_parent_item();
	set_position(above ? above->get_global_transform().affine_inverse().xform(p_position) : p_position);
}

Vector2 Node2D::get_global_position() const {
	return get_global_transform().get_origin();
}

// What the node's own part has to become, for its whole transform to have that part.
template <typename Change>
static Transform2D changed_globally(const CanvasItem *p_item, Change p_change) {
	const CanvasItem *above = p_item->get_parent_item();
	const Transform2D around = above ? above->get_global_transform() : Transform2D();
	Transform2D whole = around * p_item->get_transform();
	p_change(whole);
	// Takes the parent out again. With the parent at 30 degrees and the node at 20, the whole is
	// at 50; changed to 90, it gives 60 for the node. Callers use just one part of the result, so
	// the position stays.
	return around.affine_inverse() * whole;
}

void Node2D::set_global_rotation(double p_radians) {
	// With nothing above, the angle is stored as given; by way of a matrix, 7 radians would be
	// folded to about 0.717.
	if (!get_parent_item()) {
		set_rotation(p_radians);
		return;
	}
	set_rotation(changed_globally(this, [=](Transform2D &whole) { whole.set_rotation(p_radians); }).get_rotation());
}

real_t Node2D::get_global_rotation() const {
	return get_global_transform().get_rotation();
}

void Node2D::set_global_rotation_degrees(double p_degrees) {
	set_global_rotation(Math::deg_to_rad(p_degrees));
}

real_t Node2D::get_global_rotation_degrees() const {
	return Math::rad_to_deg(get_global_rotation());
}

void Node2D::set_global_skew(double p_radians) {
	set_skew(changed_globally(this, [=](Transform2D &whole) { whole.set_skew(p_radians); }).get_skew());
}

real_t Node2D::get_global_skew() const {
	return get_global_transform().get_skew();
}

void Node2D::set_global_scale(const Vector2 &p_scale) {
	set_scale(changed_globally(this, [=](Transform2D &whole) { whole.set_scale(p_scale); }).get_scale());
}

Vector2 Node2D::get_global_scale() const {
	return get_global_transform().get_scale();
}

void Node2D::reparent(Node *p_new_parent, bool p_keep_global_transform) {
	// Has to be read before the move, while the old parent still counts; set_global_transform then
	// works against the new one.
	const Transform2D was = get_global_transform();
	Node::reparent(p_new_parent, p_keep_global_transform);
	if (p_keep_global_transform) {
		set_global_transform(was);
	}
}

// Moves.

void Node2D::rotate(double p_radians) {
	set_rotation(get_rotation() + p_radians);
}

void Node2D::translate(const Vector2 &p_offset) {
	set_position(get_position() + p_offset);
}

// The offset is in canvas units: under an unturned parent scaled by 2, moving by (10, 0) adds 5 to
// position.x.
void Node2D::global_translate(const Vector2 &p_offset) {
	set_global_position(get_global_position() + p_offset);
}

void Node2D::apply_scale(const Vector2 &p_ratio) {
	set_scale(get_scale() * p_ratio);
}

void Node2D::look_at(const Vector2 &p_point) {
	rotate(get_angle_to(p_point));
}

real_t Node2D::get_angle_to(const Vector2 &p_point) const {
	// to_local divides by the node's own scale, which bends the angle, so the scale is multiplied
	// back in. For an unturned node at the canvas origin with scale (2, 1), the point (2, 2) is
	// (1, 2) locally and (2, 2) again here: 45 degrees, not about 63.
	return (to_local(p_point) * get_scale()).angle();
}

Vector2 Node2D::to_local(const Vector2 &p_global_point) const {
	return get_global_transform().affine_inverse().xform(p_global_point);
}

Vector2 Node2D::to_global(const Vector2 &p_local_point) const {
	return get_global_transform().xform(p_local_point);
}

void Node2D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("set_position", "position"), &Node2D::set_position);
	ClassDB::bind_method(D_METHOD("get_position"), &Node2D::get_position);
	ClassDB::bind_method(D_METHOD("set_rotation", "radians"), &Node2D::set_rotation);
	ClassDB::bind_method(D_METHOD("get_rotation"), &Node2D::get_rotation);
	ClassDB::bind_method(D_METHOD("set_rotation_degrees", "degrees"), &Node2D::set_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_rotation_degrees"), &Node2D::get_rotation_degrees);
	ClassDB::bind_method(D_METHOD("set_skew", "radians"), &Node2D::set_skew);
	ClassDB::bind_method(D_METHOD("get_skew"), &Node2D::get_skew);
	ClassDB::bind_method(D_METHOD("set_scale", "scale"), &Node2D::set_scale);
	ClassDB::bind_method(D_METHOD("get_scale"), &Node2D::get_scale);
	ClassDB::bind_method(D_METHOD("set_transform", "xform"), &Node2D::set_transform);
	ClassDB::bind_method(D_METHOD("set_global_position", "position"), &Node2D::set_global_position);
	ClassDB::bind_method(D_METHOD("get_global_position"), &Node2D::get_global_position);
	ClassDB::bind_method(D_METHOD("set_global_rotation", "radians"), &Node2D::set_global_rotation);
	ClassDB::bind_method(D_METHOD("get_global_rotation"), &Node2D::get_global_rotation);
	ClassDB::bind_method(D_METHOD("set_global_rotation_degrees", "degrees"), &Node2D::set_global_rotation_degrees);
	ClassDB::bind_method(D_METHOD("get_global_rotation_degrees"), &Node2D::get_global_rotation_degrees);
	ClassDB::bind_method(D_METHOD("set_global_skew", "radians"), &Node2D::set_global_skew);
	ClassDB::bind_method(D_METHOD("get_global_skew"), &Node2D::get_global_skew);
	ClassDB::bind_method(D_METHOD("set_global_scale", "scale"), &Node2D::set_global_scale);
	ClassDB::bind_method(D_METHOD("get_global_scale"), &Node2D::get_global_scale);
	ClassDB::bind_method(D_METHOD("set_global_transform", "xform"), &Node2D::set_global_transform);
	ClassDB::bind_method(D_METHOD("rotate", "radians"), &Node2D::rotate);
	ClassDB::bind_method(D_METHOD("translate", "offset"), &Node2D::translate);
	ClassDB::bind_method(D_METHOD("global_translate", "offset"), &Node2D::global_translate);
	ClassDB::bind_method(D_METHOD("apply_scale", "ratio"), &Node2D::apply_scale);
	ClassDB::bind_method(D_METHOD("look_at", "point"), &Node2D::look_at);
	ClassDB::bind_method(D_METHOD("get_angle_to", "point"), &Node2D::get_angle_to);
	ClassDB::bind_method(D_METHOD("to_local", "global_point"), &Node2D::to_local);
	ClassDB::bind_method(D_METHOD("to_global", "local_point"), &Node2D::to_global);

	ADD_GROUP("Transform", "");
	// Position, rotation, scale and skew have the default usage and are both saved and shown.
	// Those with PROPERTY_USAGE_NONE are other views of the same state, and are there for scripts.
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "position", PROPERTY_HINT_RANGE,
						 "-99999,99999,0.001,or_less,or_greater,hide_slider,suffix:px"),
			"set_position", "get_position");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "rotation", PROPERTY_HINT_RANGE,
						 "-360,360,0.1,or_less,or_greater,radians_as_degrees"),
			"set_rotation", "get_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "rotation_degrees", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_rotation_degrees", "get_rotation_degrees");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "scale", PROPERTY_HINT_LINK), "set_scale", "get_scale");
	// At 90 degrees the y axis would fall onto the x axis and leave no inverse, so the editor's
	// range ends just short of it. set_skew itself doesn't clamp.
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "skew", PROPERTY_HINT_RANGE, "-89.9,89.9,0.1,radians_as_degrees"),
			"set_skew", "get_skew");
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM2D, "transform", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_transform", "get_transform");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "global_position", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_position", "get_global_position");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "global_rotation", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_rotation", "get_global_rotation");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "global_rotation_degrees", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_rotation_degrees", "get_global_rotation_degrees");
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "global_scale", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_scale", "get_global_scale");
	ADD_PROPERTY(PropertyInfo(Variant::FLOAT, "global_skew", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_skew", "get_global_skew");
	ADD_PROPERTY(PropertyInfo(Variant::TRANSFORM2D, "global_transform", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE),
			"set_global_transform", "get_global_transform");
}

} // namespace godot
