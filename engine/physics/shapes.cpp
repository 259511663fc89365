/*
 * Describes each shape resource to the kernel as a Form and passes on every change. The setters
 * store their value, after refusing negative measures where there are any, and then call
 * form_changed, which reaches the colliders first and the signal's listeners second. get_form
 * builds a new Form from the fields at each call, so no copy here can go stale. Shape2D::get_rect
 * works from that same Form and so needs no code in the single flat shapes.
 */
#include <core/bind.hpp>
#include <physics/kernel/collider.hpp>

#include <godot_cpp/classes/array_mesh.hpp>
#include <godot_cpp/classes/box_shape3d.hpp>
#include <godot_cpp/classes/capsule_shape2d.hpp>
#include <godot_cpp/classes/capsule_shape3d.hpp>
#include <godot_cpp/classes/circle_shape2d.hpp>
#include <godot_cpp/classes/convex_polygon_shape2d.hpp>
#include <godot_cpp/classes/convex_polygon_shape3d.hpp>
#include <godot_cpp/classes/cylinder_shape3d.hpp>
#include <godot_cpp/classes/rectangle_shape2d.hpp>
#include <godot_cpp/classes/segment_shape2d.hpp>
#include <godot_cpp/classes/sphere_shape3d.hpp>

#include <algorithm>

namespace godot {

using physics::Form;

void physics::ShapeResource::remove_user(Collider *p_user) {
	// Fills the gap with the last entry instead of shifting the rest, so order is not kept: taking
	// A out of A, B, C leaves C, B. p_user must be in the list. One entry goes per call, so a
	// collider that joined twice stays in once.
	const auto found = std::find(users.begin(), users.end(), p_user);
	*found = users.back();
	users.pop_back();
}

void physics::ShapeResource::form_changed() {
	// A collider that holds the shape twice is told twice. What it does in answer must not add or
	// remove users, since that would upset the loop over the vector.
	for (Collider *user : users) {
		user->form_changed();
	}
	// Comes last, so that listeners run when the colliders have already been told.
	emit_changed();
}

// Flat ones.

static Vector3 flat(const Vector2 &p_point) {
	return Vector3(p_point.x, p_point.y, 0);
}

Rect2 Shape2D::get_rect() const {
	const Form form = get_form();
	// Right as it stands for a box. A NOTHING form also keeps this value, which is zero, and so
	// ends as an empty rectangle at the origin.
	Vector2 half(form.half_size.x, form.half_size.y);
	if (form.kind == Form::ROUND) {
		half = Vector2(form.radius, form.radius);
	} else if (form.kind == Form::CAPSULE) {
		// The height runs from end to end with the caps included, so half of it is the full reach
		// along y: radius 10 and height 30 give a rectangle from (-10, -15) with size (20, 30).
		half = Vector2(form.radius, form.height / 2);
	} else if (form.kind == Form::HULL) {
		// Starts at the first point rather than at the origin, which need not lie within the hull.
		// Points (2, 3) and (5, 1) give position (2, 1) and size (3, 2). Reading points[0] relies
		// on get_form never naming a HULL without points.
		Rect2 rect(form.points[0].x, form.points[0].y, 0, 0);
		for (const Vector3 &point : form.points) {
			rect.expand_to(Vector2(point.x, point.y));
		}
		return rect;
	}
	return Rect2(-half, half * 2);
}

void Shape2D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_rect"), &Shape2D::get_rect);
}

void RectangleShape2D::set_size(const Vector2 &p_size) {
	// A refused size leaves the old one in place and tells nobody. Zero is let through.
	ERR_FAIL_COND_MSG(p_size.x < 0 || p_size.y < 0, "RectangleShape2D size cannot be negative.");
	size = p_size;
	form_changed();
}

Form RectangleShape2D::get_form() const {
	Form form;
	form.kind = Form::BOX;
	// A Form measures a box from its centre, so a size of (20, 10) becomes (10, 5, 0).
	form.half_size = flat(size / 2);
	return form;
}

void RectangleShape2D::_bind_methods() {
	Binder<RectangleShape2D>().property("size", &RectangleShape2D::set_size, &RectangleShape2D::get_size);
}

void CircleShape2D::set_radius(float p_radius) {
	ERR_FAIL_COND_MSG(p_radius < 0, "CircleShape2D radius cannot be negative.");
	radius = p_radius;
	form_changed();
}

Form CircleShape2D::get_form() const {
	Form form;
	form.kind = Form::ROUND;
	form.radius = radius;
	return form;
}

void CircleShape2D::_bind_methods() {
	Binder<CircleShape2D>().property("radius", &CircleShape2D::set_radius, &CircleShape2D::get_radius);
}

void SegmentShape2D::set_a(const Vector2 &p_a) {
	a = p_a;
	form_changed();
}

void SegmentShape2D::set_b(const Vector2 &p_b) {
	b = p_b;
	form_changed();
}

Form SegmentShape2D::get_form() const {
	Form form;
	form.kind = Form::HULL;
	// A segment is the hull of its two ends, so it needs no kind of its own. There are two points
	// even when a and b are equal.
	form.points = { flat(a), flat(b) };
	return form;
}

void SegmentShape2D::_bind_methods() {
	Binder<SegmentShape2D>().property("a", &SegmentShape2D::set_a, &SegmentShape2D::get_a);
	Binder<SegmentShape2D>().property("b", &SegmentShape2D::set_b, &SegmentShape2D::get_b);
}

void ConvexPolygonShape2D::set_points(const PackedVector2Array &p_points) {
	points = p_points;
	form_changed();
}

Form ConvexPolygonShape2D::get_form() const {
	Form form;
	// No points must give NOTHING and not an empty HULL, because get_rect reads the first point of
	// any hull.
	form.kind = points.is_empty() ? Form::NOTHING : Form::HULL;
	for (const Vector2 &point : points) {
		form.points.push_back(flat(point));
	}
	return form;
}

void ConvexPolygonShape2D::_bind_methods() {
	Binder<ConvexPolygonShape2D>().property(
			"points", &ConvexPolygonShape2D::set_points, &ConvexPolygonShape2D::get_points);
}

// Solid ones.

void Shape3D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_debug_mesh"), &Shape3D::get_debug_mesh);
}

void BoxShape3D::set_size(const Vector3 &p_size) {
	ERR_FAIL_COND_MSG(p_size.x < 0 || p_size.y < 0 || p_size.z < 0, "BoxShape3D size cannot be negative.");
	size = p_size;
	form_changed();
}

Form BoxShape3D::get_form() const {
	Form form;
	form.kind = Form::BOX;
	// Half the size, as for the flat box, but with a real depth in z.
	form.half_size = size / 2;
	return form;
}

void BoxShape3D::_bind_methods() {
	Binder<BoxShape3D>().property("size", &BoxShape3D::set_size, &BoxShape3D::get_size);
}

void SphereShape3D::set_radius(float p_radius) {
	ERR_FAIL_COND_MSG(p_radius < 0, "SphereShape3D radius cannot be negative.");
	radius = p_radius;
	form_changed();
}

Form SphereShape3D::get_form() const {
	Form form;
	form.kind = Form::ROUND;
	form.radius = radius;
	return form;
}

void SphereShape3D::_bind_methods() {
	Binder<SphereShape3D>().property("radius", &SphereShape3D::set_radius, &SphereShape3D::get_radius);
}

// Unlike a capsule's, a cylinder's height and radius do not limit each other, so neither setter
// touches the other field.
void CylinderShape3D::set_height(float p_height) {
	ERR_FAIL_COND_MSG(p_height < 0, "CylinderShape3D height cannot be negative.");
	height = p_height;
	form_changed();
}

void CylinderShape3D::set_radius(float p_radius) {
	ERR_FAIL_COND_MSG(p_radius < 0, "CylinderShape3D radius cannot be negative.");
	radius = p_radius;
	form_changed();
}

Form CylinderShape3D::get_form() const {
	Form form;
	form.kind = Form::CYLINDER;
	form.radius = radius;
	form.height = height;
	return form;
}

void CylinderShape3D::_bind_methods() {
	Binder<CylinderShape3D>().property("height", &CylinderShape3D::set_height, &CylinderShape3D::get_height);
	Binder<CylinderShape3D>().property("radius", &CylinderShape3D::set_radius, &CylinderShape3D::get_radius);
}

void ConvexPolygonShape3D::set_points(const PackedVector3Array &p_points) {
	points = p_points;
	form_changed();
}

Form ConvexPolygonShape3D::get_form() const {
	Form form;
	// The same rule as in the flat polygon: a HULL always has at least one point.
	form.kind = points.is_empty() ? Form::NOTHING : Form::HULL;
	for (const Vector3 &point : points) {
		form.points.push_back(point);
	}
	return form;
}

void ConvexPolygonShape3D::_bind_methods() {
	Binder<ConvexPolygonShape3D>().property(
			"points", &ConvexPolygonShape3D::set_points, &ConvexPolygonShape3D::get_points);
}

// Capsules.

template <class Base>
void physics::Capsule<Base>::set_radius(float p_radius) {
	// The base class depends on the template parameter, so its members are found only through
	// this->. get_class() puts the concrete shape's name in the message.
	ERR_FAIL_COND_MSG(p_radius < 0, this->get_class() + " radius cannot be negative.");
	radius = p_radius;
	// Both caps must fit, so the height grows when needed: with height 30, a radius of 20 raises
	// it to 40. A smaller radius leaves the height alone.
	height = std::max(height, radius * 2);
	this->form_changed();
}

template <class Base>
void physics::Capsule<Base>::set_height(float p_height) {
	ERR_FAIL_COND_MSG(p_height < 0, this->get_class() + " height cannot be negative.");
	height = p_height;
	// Here the radius gives way: with radius 10, a height of 12 cuts it to 6. Raising the height
	// again does not bring the old radius back.
	radius = std::min(radius, height / 2);
	this->form_changed();
}

template <class Base>
Form physics::Capsule<Base>::get_form() const {
	Form form;
	form.kind = Form::CAPSULE;
	form.radius = radius;
	form.height = height;
	return form;
}

// The template's members are defined in this .cpp, so the two versions in use are instantiated
// here.
template class physics::Capsule<Shape2D>;
template class physics::Capsule<Shape3D>;

void CapsuleShape2D::_bind_methods() {
	// A pair that fits, with the height at least twice the radius, comes out the same in whichever
	// order it is set. Otherwise the later call wins: radius 20 and then height 12 leaves radius
	// 6.
	Binder<CapsuleShape2D>().property("radius", &CapsuleShape2D::set_radius, &CapsuleShape2D::get_radius);
	Binder<CapsuleShape2D>().property("height", &CapsuleShape2D::set_height, &CapsuleShape2D::get_height);
}

void CapsuleShape3D::_bind_methods() {
	Binder<CapsuleShape3D>().property("radius", &CapsuleShape3D::set_radius, &CapsuleShape3D::get_radius);
	Binder<CapsuleShape3D>().property("height", &CapsuleShape3D::set_height, &CapsuleShape3D::get_height);
}

} // namespace godot
