#pragma once

#include <physics/dimension.hpp>

#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/packed_int32_array.hpp>
#include <godot_cpp/variant/rid.hpp>

#include <memory>
#include <vector>

namespace godot::physics {

class Collider;

// What every body and area is: shapes at a place, on layers, in a space.
template <class D>
class CollisionObject : public D::Node {
	using Shape = typename D::Shape;
	using Transform = typename D::Transform;

public:
	enum DisableMode : int {
		DISABLE_MODE_REMOVE = 0,
		DISABLE_MODE_MAKE_STATIC = 1,
		DISABLE_MODE_KEEP_ACTIVE = 2,
	};

private:
	struct Owner {
		uint32_t id;
		ObjectID node;
		Transform transform;
		// What scripts read, and what the collider goes by: it may have refused the change.
		bool disabled = false;
		bool is_off = false;
		bool one_way = false;
		std::vector<Ref<Shape>> shapes;
	};

	// The collider is in its space, so it has to last.
	Ref<typename D::World> world;
	std::unique_ptr<Collider> collider;
	std::vector<Owner> owners;
	uint32_t last_owner_id = 0;
	int mode = 0;
	// Where the collider thinks the node is.
	Transform known_transform;
	DisableMode disable_mode = DISABLE_MODE_REMOVE;
	bool pickable;

	bool is_enabled() const;
	void join_or_leave();
	void place_collider();
	void shapes_changed();
	bool is_in_news() const;
	void tell_hosts(const std::vector<ObjectID> &p_hosts);
	Owner *find_owner(uint32_t p_owner_id) const;

protected:
	explicit CollisionObject(bool p_area);
	~CollisionObject() override;

	template <class T>
	static void bind();
	void notified(int p_what);

	// One of Collider's modes. The body is static instead while it is disabled and made so.
	void set_body_mode(int p_mode);
	virtual void take_moved_node();
	void take_node_unless_followed();
	void follow_simulation();
	// The node stands where the collider is, or is about to be.
	void know_place() { known_transform = this->get_global_transform(); }

public:
	// Called at the start of a frame when the last step changed something for this node.
	virtual void after_step() { tell_touches(); }
	// Sends the signals for whom it touches and whom it doesn't any more.
	virtual void tell_touches() {}

	// For the engine's own classes.
	Collider &get_collider() const { return *collider; }

	RID get_rid() const;

	void set_collision_layer(uint32_t p_layer);
	uint32_t get_collision_layer() const;
	void set_collision_mask(uint32_t p_mask);
	uint32_t get_collision_mask() const;
	void set_disable_mode(DisableMode p_mode);
	DisableMode get_disable_mode() const { return disable_mode; }
	void set_pickable(bool p_enabled) { pickable = p_enabled; }
	bool is_pickable() const { return pickable; }

	// A shape owner is a collision shape or polygon below this node, or whoever else brings shapes.
	uint32_t create_shape_owner(Object *p_owner);
	void remove_shape_owner(uint32_t p_owner_id);
	PackedInt32Array get_shape_owners();
	void shape_owner_set_transform(uint32_t p_owner_id, const Transform &p_transform);
	Transform shape_owner_get_transform(uint32_t p_owner_id) const;
	Object *shape_owner_get_owner(uint32_t p_owner_id) const;
	void shape_owner_set_disabled(uint32_t p_owner_id, bool p_disabled);
	bool is_shape_owner_disabled(uint32_t p_owner_id) const;
	void shape_owner_set_one_way_collision(uint32_t p_owner_id, bool p_enable);
	void shape_owner_add_shape(uint32_t p_owner_id, const Ref<Shape> &p_shape);
	int32_t shape_owner_get_shape_count(uint32_t p_owner_id) const;
	Ref<Shape> shape_owner_get_shape(uint32_t p_owner_id, int32_t p_shape_id) const;
	void shape_owner_clear_shapes(uint32_t p_owner_id);
	uint32_t shape_find_owner(int32_t p_shape_index) const;
};

} // namespace godot::physics
