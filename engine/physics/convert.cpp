/*
 * Carries whole transforms between the engine and Bullet: the basis goes over unscaled, the origin
 * through the metre conversion.
 */
#include <physics/convert.hpp>

namespace godot::physics {

btTransform to_map(const Transform2D &p_transform) {
	const Vector2 &x = p_transform[0];
	const Vector2 &y = p_transform[1];
	// btMatrix3x3 takes rows while Transform2D holds columns, so x and y run downwards here. A
	// quarter turn with x (0, 1) and y (-1, 0) gives the rows (0, -1, 0), (1, 0, 0) and (0, 0, 1).
	return btTransform(btMatrix3x3(x.x, y.x, 0, x.y, y.y, 0, 0, 0, 1), to_metres(p_transform[2]));
}

btTransform to_map(const Transform3D &p_transform) {
	const Basis &basis = p_transform.basis;
	return btTransform(btMatrix3x3(basis[0][0], basis[0][1], basis[0][2], basis[1][0], basis[1][1], basis[1][2],
							   basis[2][0], basis[2][1], basis[2][2]),
			to_metres(p_transform.origin));
}

template <>
Transform2D from_place<In2D>(const btTransform &p_place) {
	const btMatrix3x3 &basis = p_place.getBasis();
	return Transform2D(Vector2(real_t(basis[0][0]), real_t(basis[1][0])),
			Vector2(real_t(basis[0][1]), real_t(basis[1][1])), from_metres<In2D>(p_place.getOrigin()));
}

template <>
Transform3D from_place<In3D>(const btTransform &p_place) {
	const btMatrix3x3 &basis = p_place.getBasis();
	// This Basis constructor takes columns, hence getColumn.
	return Transform3D(Basis(from_direction<In3D>(basis.getColumn(0)), from_direction<In3D>(basis.getColumn(1)),
							   from_direction<In3D>(basis.getColumn(2))),
			from_metres<In3D>(p_place.getOrigin()));
}

} // namespace godot::physics
