/*
 * Converts vectors, turns and places at the border to Bullet. Positions and other lengths go
 * through the metres pair, which scales by D::METRES; directions and turns go through functions
 * that don't scale.
 */
#pragma once

#include <physics/dimension.hpp>
#include <physics/kernel/bullet.hpp>

// Between the engine's vectors, in pixels or metres, and the kernel's, in metres.
namespace godot::physics {

inline btVector3 to_direction(const Vector2 &p_vector) {
	return btVector3(p_vector.x, p_vector.y, 0);
}
inline btVector3 to_direction(const Vector3 &p_vector) {
	return btVector3(p_vector.x, p_vector.y, p_vector.z);
}
// At 0.01 metres to a pixel, 250 pixels become 2.5. z stays 0.
inline btVector3 to_metres(const Vector2 &p_vector) {
	return to_direction(p_vector) * In2D::METRES;
}
// In3D::METRES is 1, so there is nothing to scale.
inline btVector3 to_metres(const Vector3 &p_vector) {
	return to_direction(p_vector);
}
// Something flat turns about z alone, so the angle is the z part of the kernel's axis.
inline btVector3 to_turn(real_t p_angle) {
	return btVector3(0, 0, p_angle);
}
inline btVector3 to_turn(const Vector3 &p_axis) {
	return to_direction(p_axis);
}

template <class D>
typename D::Vector from_direction(const btVector3 &p_vector) {
	if constexpr (D::DIMENSIONS == 2) {
		return Vector2(real_t(p_vector.x()), real_t(p_vector.y()));
	} else {
		return Vector3(real_t(p_vector.x()), real_t(p_vector.y()), real_t(p_vector.z()));
	}
}
// Undoes to_metres by dividing: in 2D, 2.5 metres become 250 pixels again.
template <class D>
typename D::Vector from_metres(const btVector3 &p_vector) {
	return from_direction<D>(p_vector / D::METRES);
}
template <class D>
typename D::Turn from_turn(const btVector3 &p_axis) {
	if constexpr (D::DIMENSIONS == 2) {
		return real_t(p_axis.z());
	} else {
		return from_direction<D>(p_axis);
	}
}

btTransform to_map(const Transform2D &p_transform);
btTransform to_map(const Transform3D &p_transform);

template <class D>
typename D::Transform from_place(const btTransform &p_place);

} // namespace godot::physics
