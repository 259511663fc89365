/*
 * Ties a node to its collider: it puts the collider into the physics space of the node's world,
 * takes it out again, and keeps the two places in step. join_or_leave decides on world and mode
 * from the tree, the process mode and the disable mode, and can be called whenever one of these
 * changes. Places go from node to collider by place_collider and back by follow_simulation, with
 * known_transform telling the two directions apart. Shapes are kept in groups by owner, and
 * shapes_changed hands them to the collider as one flat list after a change.
 */
#include <physics/collision_object.hpp>

#include <core/bind.hpp>
#include <physics/convert.hpp>
#include <physics/kernel/space.hpp>
#include <physics/news.hpp>

#include <godot_cpp/classes/area2d.hpp>
#include <godot_cpp/classes/area3d.hpp>
#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input_event.hpp>
#include <godot_cpp/classes/shape2d.hpp>
#include <godot_cpp/classes/shape3d.hpp>
#include <godot_cpp/classes/world2d.hpp>
#include <godot_cpp/classes/world3d.hpp>

#include <algorithm>

namespace godot {
namespace physics {

// The mode is read from the collider, so collider has to be declared before mode. In 3D all
// objects start out pickable, in 2D only areas.
template <class D>
CollisionObject<D>::CollisionObject(bool p_area) :
		collider(std::make_unique<Collider>(this, p_area, D::DIMENSIONS == 2)),
		mode(collider->get_mode()),
		pickable(p_area || D::DIMENSIONS == 3) {
	// Without this Godot doesn't send NOTIFICATION_TRANSFORM_CHANGED, and the collider would stay
	// behind when the node is moved.
	this->set_notify_transform(true);
}

// Defined here because deleting through the unique_ptr needs the complete Collider.
template <class D>
CollisionObject<D>::~CollisionObject() = default;

template <class D>
RID CollisionObject<D>::get_rid() const {
	return collider->get_rid();
}

template <class D>
void CollisionObject<D>::set_collision_layer(uint32_t p_layer) {
	collider->set_layer(p_layer);
}

template <class D>
uint32_t CollisionObject<D>::get_collision_layer() const {
	return collider->get_layer();
}

template <class D>
void CollisionObject<D>::set_collision_mask(uint32_t p_mask) {
	collider->set_mask(p_mask);
}

template <class D>
uint32_t CollisionObject<D>::get_collision_mask() const {
	return collider->get_mask();
}

// Being in the world.

template <class D>
bool CollisionObject<D>::is_enabled() const {
	// The nearest node with a mode of its own decides, beginning with this one. If the parent is
	// set to disabled and the grandparent to something else, the parent wins. If all inherit up to
	// the root, it is enabled.
	for (const Node *node = this; node; node = node->get_parent()) {
		if (node->get_process_mode() != Node::PROCESS_MODE_INHERIT) {
			return node->get_process_mode() != Node::PROCESS_MODE_DISABLED;
		}
	}
	return true;
}

template <class D>
bool CollisionObject<D>::is_in_news() const {
	return world.is_valid() && is_telling_news();
}

// Each id is looked up just before its call, since one host's reaction may have freed the next.
template <class D>
void CollisionObject<D>::tell_hosts(const std::vector<ObjectID> &p_hosts) {
	for (const ObjectID &id : p_hosts) {
		if (Object *host = ObjectDB::get_instance(id)) {
			static_cast<typename D::CollisionObject *>(host)->tell_touches();
		}
	}
}

template <class D>
void CollisionObject<D>::join_or_leave() {
	const bool enabled = is_enabled();
	// An area isn't made static when disabled; with that disable mode it stays in the world as it
	// is.
	const bool is_static = !enabled && disable_mode == DISABLE_MODE_MAKE_STATIC && !collider->is_area();
	// Done even if the world stays the same, since the return below would skip it.
	collider->set_mode(is_static ? Collider::STATIC : Collider::Mode(mode));

	Ref<typename D::World> next;
	if (this->is_inside_tree() && (enabled || disable_mode != DISABLE_MODE_REMOVE)) {
		if constexpr (D::DIMENSIONS == 2) {
			next = this->get_world_2d();
		} else {
			next = this->get_world_3d();
		}
	}
	// Covers being in no world before and after, so a repeated call does no harm to the collider's
	// place or touches.
	if (next == world) {
		return;
	}
	if (world.is_valid()) {
		world->get_physics_space().remove(*collider);
	}
	world = next;
	if (world.is_valid()) {
		world->get_physics_space().add(*collider);
		place_collider();
	}
}

template <class D>
void CollisionObject<D>::notified(int p_what) {
	// Entering joins before the hosts are told, so that they find the collider in its new space.
	switch (p_what) {
		case Node::NOTIFICATION_ENTER_TREE:
			join_or_leave();
			// Only prints. Unlike the checks that fail, it lets the object go on entering.
			if (D::DIMENSIONS == 2 && is_in_news() && !owners.empty()) {
				ERR_PRINT(NOT_WHILE_TELLING);
			}
			tell_hosts(collider->get_hosts());
			break;
		case Node::NOTIFICATION_DISABLED:
		case Node::NOTIFICATION_ENABLED:
			join_or_leave();
			break;
		case Node::NOTIFICATION_EXIT_TREE: {
			if (world.is_null()) {
				break;
			}
			// Those around tell of it while the node is still there to be told of.
			const std::vector<ObjectID> hosts = collider->get_hosts();
			// EXIT_TREE comes while the node still counts as inside the tree, so join_or_leave
			// wouldn't take it out. The hosts were copied beforehand, because they are told after
			// the removal.
			world->get_physics_space().remove(*collider);
			world.unref();
			tell_hosts(hosts);
		} break;
		case D::Node::NOTIFICATION_TRANSFORM_CHANGED:
			take_moved_node();
			break;
	}
}

// know_place has to come first, as known_transform is what goes to the collider.
template <class D>
void CollisionObject<D>::place_collider() {
	know_place();
	collider->set_place(to_map(known_transform));
}

// A rigid body is moved by the simulation, and each such move comes back as a notification. Others
// are moved by their node alone, so their place is taken over without asking.
template <class D>
void CollisionObject<D>::take_moved_node() {
	if (collider->is_rigid()) {
		take_node_unless_followed();
	} else {
		place_collider();
	}
}

// Where the physics itself has put a node is no news.
template <class D>
void CollisionObject<D>::take_node_unless_followed() {
	// An exact comparison, with no tolerance. It works because known_transform is what the node
	// was last seen with or given.
	if (this->get_global_transform() != known_transform) {
		place_collider();
	}
}

template <class D>
void CollisionObject<D>::follow_simulation() {
	// Set before the node is moved, so that a notification sent by the move finds both equal and
	// doesn't push the place back into the collider.
	known_transform = from_place<D>(collider->get_place());
	if constexpr (D::DIMENSIONS == 2) {
		// Until somebody reads where a moving body is, nobody hears that it was put elsewhere.
		this->set_moves_untold(true);
		this->set_global_transform(known_transform);
		this->set_moves_untold(false);
		// While a 2D body is awake it skips the reading back below, since that would be the very
		// reading that makes the move known. Once asleep it does it.
		if (!collider->get_dynamics().asleep) {
			return;
		}
	} else {
		this->set_global_transform(known_transform);
	}
	// Below a turned parent it comes back with other last digits.
	know_place();
}

// In 2D the mode can't change while news is told, and the old one stays. Otherwise a place the
// node got in the meantime is handed over as well.
template <class D>
void CollisionObject<D>::set_body_mode(int p_mode) {
	ERR_FAIL_COND_MSG(D::DIMENSIONS == 2 && is_in_news(), NOT_WHILE_TELLING);
	mode = p_mode;
	join_or_leave();
	if (this->is_inside_tree()) {
		take_node_unless_followed();
	}
}

template <class D>
void CollisionObject<D>::set_disable_mode(DisableMode p_mode) {
	disable_mode = p_mode;
	join_or_leave();
}

// Shapes.

template <class D>
void CollisionObject<D>::shapes_changed() {
	// Built anew from all owners, in their order and without gaps. shape_find_owner counts through
	// the same order, so the two must stay in line.
	std::vector<Collider::Use> uses;
	for (const Owner &owner : owners) {
		for (const Ref<Shape> &shape : owner.shapes) {
			uses.push_back({ shape, shape.ptr(), to_map(owner.transform), owner.is_off, owner.one_way });
		}
	}
	collider->set_uses(std::move(uses));
}

// Null for an unknown id. The pointer goes into the vector and holds only until an owner is added
// or removed.
template <class D>
typename CollisionObject<D>::Owner *CollisionObject<D>::find_owner(uint32_t p_owner_id) const {
	for (const Owner &owner : owners) {
		if (owner.id == p_owner_id) {
			return const_cast<Owner *>(&owner);
		}
	}
	return nullptr;
}

// Ids count up and aren't given out again after a removal. The node is remembered by its instance
// id, 0 for none, so it may be freed at will. The collider needn't hear of it, as there are no
// shapes yet.
template <class D>
uint32_t CollisionObject<D>::create_shape_owner(Object *p_owner) {
	Owner owner;
	owner.id = last_owner_id++;
	owner.node = ObjectID(p_owner ? p_owner->get_instance_id() : 0);
	owners.push_back(owner);
	return owner.id;
}

template <class D>
void CollisionObject<D>::remove_shape_owner(uint32_t p_owner_id) {
	Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL(owner);
	// The distance from the start of the vector is the owner's index.
	owners.erase(owners.begin() + (owner - owners.data()));
	shapes_changed();
}

template <class D>
PackedInt32Array CollisionObject<D>::get_shape_owners() {
	PackedInt32Array ids;
	for (const Owner &owner : owners) {
		ids.push_back(int32_t(owner.id));
	}
	return ids;
}

template <class D>
void CollisionObject<D>::shape_owner_set_transform(uint32_t p_owner_id, const Transform &p_transform) {
	Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL(owner);
	owner->transform = p_transform;
	shapes_changed();
}

template <class D>
typename D::Transform CollisionObject<D>::shape_owner_get_transform(uint32_t p_owner_id) const {
	const Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL_V(owner, Transform());
	return owner->transform;
}

// Null also when the owner was made without a node or its node has been freed.
template <class D>
Object *CollisionObject<D>::shape_owner_get_owner(uint32_t p_owner_id) const {
	const Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL_V(owner, nullptr);
	return ObjectDB::get_instance(owner->node);
}

template <class D>
void CollisionObject<D>::shape_owner_set_disabled(uint32_t p_owner_id, bool p_disabled) {
	Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL(owner);
	// disabled is what was asked for, and is_off what the collider goes by. While news is told, an
	// owner with shapes gets only the first, along with an error.
	owner->disabled = p_disabled;
	ERR_FAIL_COND_MSG(is_in_news() && !owner->shapes.empty(), NOT_WHILE_TELLING);
	owner->is_off = p_disabled;
	shapes_changed();
}

template <class D>
bool CollisionObject<D>::is_shape_owner_disabled(uint32_t p_owner_id) const {
	const Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL_V(owner, false);
	return owner->disabled;
}

// Passed on to the collider with each of the owner's shapes, like the transform.
template <class D>
void CollisionObject<D>::shape_owner_set_one_way_collision(uint32_t p_owner_id, bool p_enable) {
	Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL(owner);
	owner->one_way = p_enable;
	shapes_changed();
}

template <class D>
void CollisionObject<D>::shape_owner_add_shape(uint32_t p_owner_id, const Ref<Shape> &p_shape) {
	Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL(owner);
	ERR_FAIL_COND(p_shape.is_null());
	// In 2D this prints an error but still adds the shape.
	if (D::DIMENSIONS == 2 && is_in_news()) {
		ERR_PRINT(NOT_WHILE_TELLING);
	}
	owner->shapes.push_back(p_shape);
	shapes_changed();
}

template <class D>
int32_t CollisionObject<D>::shape_owner_get_shape_count(uint32_t p_owner_id) const {
	const Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL_V(owner, 0);
	return int32_t(owner->shapes.size());
}

// The index counts within this owner, not over all shapes of the object.
template <class D>
Ref<typename D::Shape> CollisionObject<D>::shape_owner_get_shape(uint32_t p_owner_id, int32_t p_shape_id) const {
	const Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL_V(owner, Ref<Shape>());
	ERR_FAIL_INDEX_V(p_shape_id, owner->shapes.size(), Ref<Shape>());
	return owner->shapes[p_shape_id];
}

template <class D>
void CollisionObject<D>::shape_owner_clear_shapes(uint32_t p_owner_id) {
	Owner *owner = find_owner(p_owner_id);
	ERR_FAIL_NULL(owner);
	// Outside a physics frame the collider is parted from its areas at once, while it still has
	// its shapes.
	if (world.is_valid() && !Engine::get_singleton()->is_in_physics_frame()) {
		world->get_physics_space().part_from_areas(*collider);
	}
	owner->shapes.clear();
	shapes_changed();
}

// Turns an index over all shapes into the owner, by taking off each owner's count in turn. With
// owners of 2 and 3 shapes, index 3 isn't below 2, becomes 1, and lies in the second. Switched off
// owners count too. An index past the end gives an error and UINT32_MAX.
template <class D>
uint32_t CollisionObject<D>::shape_find_owner(int32_t p_shape_index) const {
	for (const Owner &owner : owners) {
		if (p_shape_index < int32_t(owner.shapes.size())) {
			return owner.id;
		}
		p_shape_index -= int32_t(owner.shapes.size());
	}
	ERR_FAIL_V(UINT32_MAX);
}

template <class D>
template <class T>
void CollisionObject<D>::bind() {
	// Most of the interface is the same in both dimensions. The layer names, the pickable property
	// and the arguments of input_event differ, and are chosen by this.
	const bool flat = D::DIMENSIONS == 2;
	Binder<T> bind;
	bind.method(D_METHOD("get_rid"), &T::get_rid);
	bind.method(D_METHOD("create_shape_owner", "owner"), &T::create_shape_owner);
	bind.method(D_METHOD("remove_shape_owner", "owner_id"), &T::remove_shape_owner);
	bind.method(D_METHOD("get_shape_owners"), &T::get_shape_owners);
	bind.method(D_METHOD("shape_owner_set_transform", "owner_id", "transform"), &T::shape_owner_set_transform);
	bind.method(D_METHOD("shape_owner_get_transform", "owner_id"), &T::shape_owner_get_transform);
	bind.method(D_METHOD("shape_owner_get_owner", "owner_id"), &T::shape_owner_get_owner);
	bind.method(D_METHOD("shape_owner_set_disabled", "owner_id", "disabled"), &T::shape_owner_set_disabled);
	bind.method(D_METHOD("is_shape_owner_disabled", "owner_id"), &T::is_shape_owner_disabled);
	bind.method(D_METHOD("shape_owner_add_shape", "owner_id", "shape"), &T::shape_owner_add_shape);
	bind.method(D_METHOD("shape_owner_get_shape_count", "owner_id"), &T::shape_owner_get_shape_count);
	bind.method(D_METHOD("shape_owner_get_shape", "owner_id", "shape_id"), &T::shape_owner_get_shape);
	bind.method(D_METHOD("shape_owner_clear_shapes", "owner_id"), &T::shape_owner_clear_shapes);
	bind.method(D_METHOD("shape_find_owner", "shape_index"), &T::shape_find_owner);

	const PropertyHint layers = flat ? PROPERTY_HINT_LAYERS_2D_PHYSICS : PROPERTY_HINT_LAYERS_3D_PHYSICS;
	// The editor numbers these names from 0, so their order has to match the values of
	// DisableMode.
	bind.property("disable_mode", &T::set_disable_mode, &T::get_disable_mode, PROPERTY_HINT_ENUM,
			"Remove,Make Static,Keep Active");
	bind.property("collision_layer", &T::set_collision_layer, &T::get_collision_layer, layers);
	bind.property("collision_mask", &T::set_collision_mask, &T::get_collision_mask, layers);
	if (flat) {
		bind.property("input_pickable", "set_pickable", &T::set_pickable, "is_pickable", &T::is_pickable);
		bind.signal("input_event", PropertyInfo(Variant::OBJECT, "viewport", PROPERTY_HINT_RESOURCE_TYPE, "Node"),
				PropertyInfo(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent"),
				PropertyInfo(Variant::INT, "shape_idx"));
	} else {
		// The accessors are the same as in 2D and only the names scripts see are different.
		bind.property("input_ray_pickable", "set_ray_pickable", &T::set_pickable, "is_ray_pickable", &T::is_pickable);
		bind.signal("input_event", PropertyInfo(Variant::OBJECT, "camera", PROPERTY_HINT_RESOURCE_TYPE, "Node"),
				PropertyInfo(Variant::OBJECT, "event", PROPERTY_HINT_RESOURCE_TYPE, "InputEvent"),
				PropertyInfo(Variant::VECTOR3, "event_position"), PropertyInfo(Variant::VECTOR3, "normal"),
				PropertyInfo(Variant::INT, "shape_idx"));
	}
	bind.signal("mouse_entered");
	bind.signal("mouse_exited");
	bind.constant("DISABLE_MODE_REMOVE", T::DISABLE_MODE_REMOVE);
	bind.constant("DISABLE_MODE_MAKE_STATIC", T::DISABLE_MODE_MAKE_STATIC);
	bind.constant("DISABLE_MODE_KEEP_ACTIVE", T::DISABLE_MODE_KEEP_ACTIVE);
}

// The definitions above are seen only here, so other files link against these two instances.
template class CollisionObject<In2D>;
template class CollisionObject<In3D>;

} // namespace physics

// Instantiates bind for the concrete class, so that the methods are registered under its name and
// not under the template's.
void CollisionObject2D::_bind_methods() {
	bind<CollisionObject2D>();
}

void CollisionObject3D::_bind_methods() {
	bind<CollisionObject3D>();
}

} // namespace godot
