/*
 * Keeps the shapes a node brings in step with the collision object that is its parent. Once
 * parented, the node registers as a shape owner and pushes its transform, flags and shapes under
 * the id it gets; later changes go through that id until it is unparented. Setters store the value
 * first, so what is set without a parent is handed over at the next parenting. Derived classes
 * only answer get_shapes, and shapes_changed replaces what the owner has with the answer.
 */
#include <physics/collision_shape.hpp>

#include <core/bind.hpp>

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/collision_polygon2d.hpp>
#include <godot_cpp/classes/collision_polygon3d.hpp>
#include <godot_cpp/classes/collision_shape2d.hpp>
#include <godot_cpp/classes/collision_shape3d.hpp>
#include <godot_cpp/classes/convex_polygon_shape2d.hpp>
#include <godot_cpp/classes/convex_polygon_shape3d.hpp>

namespace godot {
namespace physics {

template <class D>
ShapeBringer<D>::ShapeBringer() {
	// The engine sends NOTIFICATION_LOCAL_TRANSFORM_CHANGED only to nodes that ask for it. Without
	// this the owner would keep the transform it got at parenting.
	this->set_notify_local_transform(true);
}

// Hands a fresh owner what this node has stored so far. It needs object and owner_id to be set, as
// it checks neither.
template <class D>
void ShapeBringer<D>::update_owner() {
	object->shape_owner_set_transform(owner_id, this->get_transform());
	object->shape_owner_set_disabled(owner_id, disabled);
	object->shape_owner_set_one_way_collision(owner_id, one_way);
}

template <class D>
void ShapeBringer<D>::notified(int p_what) {
	switch (p_what) {
		case Node::NOTIFICATION_PARENTED:
			// Only the direct parent counts. Under any other kind of node the cast gives null, and
			// the setters then do no more than store.
			object = Object::cast_to<typename D::CollisionObject>(this->get_parent());
			if (object) {
				// The id has to be there first, because both calls below address the owner by it.
				owner_id = object->create_shape_owner(this);
				update_owner();
				shapes_changed();
			}
			break;
		case D::Node::NOTIFICATION_LOCAL_TRANSFORM_CHANGED:
			if (object) {
				object->shape_owner_set_transform(owner_id, this->get_transform());
			}
			break;
		case Node::NOTIFICATION_UNPARENTED:
			if (object) {
				// The owner goes while the pointer is still at hand. From then on owner_id means
				// nothing, and the null object is what keeps it from being used.
				object->remove_shape_owner(owner_id);
				object = nullptr;
			}
			break;
	}
}

// Clears and adds anew instead of comparing, so the owner's shapes have the order of get_shapes.
// An empty answer leaves the owner in place with no shapes.
template <class D>
void ShapeBringer<D>::shapes_changed() {
	if (!object) {
		return;
	}
	object->shape_owner_clear_shapes(owner_id);
	for (const Ref<typename D::Shape> &shape : get_shapes()) {
		object->shape_owner_add_shape(owner_id, shape);
	}
}

template <class D>
void ShapeBringer<D>::set_disabled(bool p_disabled) {
	disabled = p_disabled;
	if (object) {
		object->shape_owner_set_disabled(owner_id, disabled);
	}
}

template <class D>
void ShapeBringer<D>::set_one_way_collision(bool p_enabled) {
	one_way = p_enabled;
	if (object) {
		object->shape_owner_set_one_way_collision(owner_id, one_way);
	}
}

template <class D>
template <class T>
void ShapeBringer<D>::bind() {
	Binder<T> bind;
	bind.property("disabled", "set_disabled", &T::set_disabled, "is_disabled", &T::is_disabled);
	// The setter exists for both dimensions, but only flat nodes show it as a property.
	if constexpr (D::DIMENSIONS == 2) {
		bind.property("one_way_collision", "set_one_way_collision", &T::set_one_way_collision,
				"is_one_way_collision_enabled", &T::is_one_way_collision_enabled);
	}
}

template <class D>
std::vector<Ref<typename D::Shape>> CollisionShape<D>::get_shapes() const {
	// No shape gives an empty list and not a list with a null in it, so shape_owner_add_shape
	// isn't called with null from here.
	return shape.is_valid() ? std::vector<Ref<typename D::Shape>>{ shape } : std::vector<Ref<typename D::Shape>>();
}

template <class D>
void CollisionShape<D>::set_shape(const Ref<typename D::Shape> &p_shape) {
	// Compares references, so setting the same resource again costs nothing, and a change inside
	// the resource doesn't pass through here.
	if (shape != p_shape) {
		shape = p_shape;
		this->shapes_changed();
	}
}

template <class D>
template <class T>
void CollisionShape<D>::bind() {
	Binder<T>().property("shape", &T::set_shape, &T::get_shape);
	// The base depends on D, so the compiler needs the word template to read bind<T> as a call.
	ShapeBringer<D>::template bind<T>();
}

// The bodies above are visible in this file alone, so other files link against these four. The
// bind templates aren't covered by this; they are instantiated by the _bind_methods below.
template class ShapeBringer<In2D>;
template class ShapeBringer<In3D>;
template class CollisionShape<In2D>;
template class CollisionShape<In3D>;

} // namespace physics

void CollisionShape2D::_bind_methods() {
	bind<CollisionShape2D>();
}

void CollisionShape3D::_bind_methods() {
	bind<CollisionShape3D>();
}

static std::vector<std::vector<Vector2>> pieces_of(const PackedVector2Array &p_polygon) {
	return physics::split_polygon(std::vector<Vector2>(p_polygon.begin(), p_polygon.end()));
}

void CollisionPolygon2D::set_polygon(const PackedVector2Array &p_polygon) {
	// Has to follow the assignment, since get_shapes reads the stored polygon.
	polygon = p_polygon;
	shapes_changed();
}

std::vector<Ref<Shape2D>> CollisionPolygon2D::get_shapes() const {
	std::vector<Ref<Shape2D>> shapes;
	for (const std::vector<Vector2> &piece : pieces_of(polygon)) {
		PackedVector2Array points;
		for (const Vector2 &point : piece) {
			points.push_back(point);
		}
		// Each convex piece becomes a shape of its own, and they go to the same owner together, so
		// disabling the node disables the whole polygon.
		Ref<ConvexPolygonShape2D> shape;
		shape.instantiate();
		shape->set_points(points);
		shapes.push_back(shape);
	}
	return shapes;
}

void CollisionPolygon2D::_bind_methods() {
	Binder<CollisionPolygon2D>().property(
			"polygon", &CollisionPolygon2D::set_polygon, &CollisionPolygon2D::get_polygon);
	bind<CollisionPolygon2D>();
}

void CollisionPolygon3D::set_polygon(const PackedVector2Array &p_polygon) {
	polygon = p_polygon;
	shapes_changed();
}

void CollisionPolygon3D::set_depth(float p_depth) {
	depth = p_depth;
	shapes_changed();
}

std::vector<Ref<Shape3D>> CollisionPolygon3D::get_shapes() const {
	std::vector<Ref<Shape3D>> shapes;
	for (const std::vector<Vector2> &piece : pieces_of(polygon)) {
		PackedVector3Array points;
		for (const Vector2 &point : piece) {
			// Half the depth goes to either side of the node's plane. With depth 2 the point (3,
			// 1) becomes (3, 1, 1) and (3, 1, -1), and a piece with four corners gives a hull of
			// eight points.
			points.push_back(Vector3(point.x, point.y, depth / 2));
			points.push_back(Vector3(point.x, point.y, -depth / 2));
		}
		Ref<ConvexPolygonShape3D> shape;
		shape.instantiate();
		shape->set_points(points);
		shapes.push_back(shape);
	}
	return shapes;
}

void CollisionPolygon3D::_bind_methods() {
	Binder<CollisionPolygon3D>().property("depth", &CollisionPolygon3D::set_depth, &CollisionPolygon3D::get_depth);
	Binder<CollisionPolygon3D>().property(
			"polygon", &CollisionPolygon3D::set_polygon, &CollisionPolygon3D::get_polygon);
	bind<CollisionPolygon3D>();
}

} // namespace godot
