/*
 * Declares the questions that can be put to a physics space, and the object that answers them.
 * QueryParameters holds what they share, and each kind adds its own geometry in the caller's
 * units. The questions only store values: conversion and checks come when SpaceState is asked, so
 * one question can be changed and asked again.
 */
#pragma once

#include <physics/dimension.hpp>

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/packed_float32_array.hpp>
#include <godot_cpp/variant/rid.hpp>
#include <godot_cpp/variant/typed_array.hpp>

namespace godot::physics {

// Only a reference to it is held below, so whoever includes this needn't know the kernel.
class Space;

// What every question to a space says: whom it is about.
class QueryParameters : public RefCounted {
	uint32_t collision_mask = UINT32_MAX;
	// Copied on the way in and on the way out. A script that appends to the array it got changes
	// only its copy, and has to assign it back.
	TypedArray<RID> exclude;
	bool collide_with_bodies = true;
	// Areas have to be asked for. By default only bodies are found.
	bool collide_with_areas = false;

protected:
	template <class T>
	static void bind();

public:
	void set_collision_mask(uint32_t p_mask) { collision_mask = p_mask; }
	uint32_t get_collision_mask() const { return collision_mask; }
	void set_exclude(const TypedArray<RID> &p_exclude) { exclude = TypedArray<RID>(p_exclude.duplicate()); }
	TypedArray<RID> get_exclude() const { return TypedArray<RID>(exclude.duplicate()); }
	void set_collide_with_bodies(bool p_enable) { collide_with_bodies = p_enable; }
	bool is_collide_with_bodies_enabled() const { return collide_with_bodies; }
	void set_collide_with_areas(bool p_enable) { collide_with_areas = p_enable; }
	bool is_collide_with_areas_enabled() const { return collide_with_areas; }
};

template <class D>
class RayQuery : public QueryParameters {
	using Vector = typename D::Vector;

	Vector from;
	Vector to;
	bool hit_from_inside = false;

protected:
	template <class T>
	static void bind();

public:
	// The mask is UINT32_MAX written out, with all 32 bits set. The binding repeats both defaults
	// for scripts.
	static Ref<typename D::RayQuery> create(const Vector &p_from, const Vector &p_to,
			uint32_t p_collision_mask = 4294967295, const TypedArray<RID> &p_exclude = TypedArray<RID>());

	void set_from(const Vector &p_from) { from = p_from; }
	Vector get_from() const { return from; }
	void set_to(const Vector &p_to) { to = p_to; }
	Vector get_to() const { return to; }
	void set_hit_from_inside(bool p_enable) { hit_from_inside = p_enable; }
	bool is_hit_from_inside_enabled() const { return hit_from_inside; }
};

template <class D>
class PointQuery : public QueryParameters {
	using Vector = typename D::Vector;

	Vector position;

protected:
	template <class T>
	static void bind();

public:
	void set_position(const Vector &p_position) { position = p_position; }
	Vector get_position() const { return position; }
};

template <class D>
class ShapeQuery : public QueryParameters {
	using Vector = typename D::Vector;
	using Transform = typename D::Transform;

	// Any resource can be stored, and its kind is checked only when the question is asked. The
	// shape is shared, not copied, so later changes to it count for the next question.
	Ref<Resource> shape;
	Transform transform;
	// Used by cast_motion in 2D and 3D, but by intersect_shape and get_rest_info only in 2D.
	Vector motion;
	// In the same units as the motion, and turned into metres when asked.
	float margin = 0;

protected:
	template <class T>
	static void bind();

public:
	void set_shape(const Ref<Resource> &p_shape) { shape = p_shape; }
	Ref<Resource> get_shape() const { return shape; }
	void set_transform(const Transform &p_transform) { transform = p_transform; }
	Transform get_transform() const { return transform; }
	void set_motion(const Vector &p_motion) { motion = p_motion; }
	Vector get_motion() const { return motion; }
	void set_margin(float p_margin) { margin = p_margin; }
	float get_margin() const { return margin; }
};

// Answers questions about a space. It belongs to the space and goes with it.
template <class D>
class SpaceState : public Object {
	// Being a reference, it can't be pointed at another space later, and the space has to outlive
	// every call.
	Space &space;

protected:
	template <class T>
	static void bind();

public:
	// There is no constructor without a space, so scripts can't make one themselves, and the class
	// is registered as abstract.
	explicit SpaceState(Space &p_space) : space(p_space) {}

	Dictionary intersect_ray(const Ref<typename D::RayQuery> &p_parameters);
	// The limits of 32 are repeated in the binding, where they hold for scripts.
	TypedArray<Dictionary> intersect_point(const Ref<typename D::PointQuery> &p_parameters, int32_t p_max_results = 32);
	TypedArray<Dictionary> intersect_shape(const Ref<typename D::ShapeQuery> &p_parameters, int32_t p_max_results = 32);
	PackedFloat32Array cast_motion(const Ref<typename D::ShapeQuery> &p_parameters);
	Dictionary get_rest_info(const Ref<typename D::ShapeQuery> &p_parameters);
};

} // namespace godot::physics
