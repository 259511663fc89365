#pragma once

#include <physics/dimension.hpp>

#include <godot_cpp/classes/ref.hpp>

#include <vector>

namespace godot::physics {

// A node that brings shapes to the collision object above it.
template <class D>
class ShapeBringer : public D::Node {
	typename D::CollisionObject *object = nullptr;
	uint32_t owner_id = 0;
	bool disabled = false;
	bool one_way = false;

	void update_owner();

protected:
	ShapeBringer();

	template <class T>
	static void bind();
	void notified(int p_what);

	virtual std::vector<Ref<typename D::Shape>> get_shapes() const = 0;
	void shapes_changed();

public:
	void set_disabled(bool p_disabled);
	bool is_disabled() const { return disabled; }
	// Bars only what comes from its top. Flat shapes alone can do that.
	void set_one_way_collision(bool p_enabled);
	bool is_one_way_collision_enabled() const { return one_way; }
};

template <class D>
class CollisionShape : public ShapeBringer<D> {
	Ref<typename D::Shape> shape;

protected:
	template <class T>
	static void bind();

	std::vector<Ref<typename D::Shape>> get_shapes() const override;

public:
	void set_shape(const Ref<typename D::Shape> &p_shape);
	Ref<typename D::Shape> get_shape() const { return shape; }
};

// A polygon of any form, as convex pieces.
std::vector<std::vector<Vector2>> split_polygon(const std::vector<Vector2> &p_polygon);

} // namespace godot::physics
