#include <physics/convert.hpp>

namespace godot::physics {

btTransform to_map(const Transform2D &p_transform) {
	const Vector2 &x = p_transform[0];
	const Vector2 &y = p_transform[1];
	return btTransform(btMatrix3x3(x.x, y.x, 0, x.y, y.y, 0, 0, 0, 1), to_metres(p_transform[2]));
}

btTransform to_map(const Transform3D &p_transform) {
	const Basis &basis = p_transform.basis;
	return btTransform(btMatrix3x3(basis[0][0], basis[0][1], basis[0][2], basis[1][0], basis[1][1], basis[1][2],
							   basis[2][0], basis[2][1], basis[2][2]),
			to_metres(p_transform.origin));
}

// Takes the rotation out of a map. A character that looks left by a negative width hasn't turned.
static btTransform split(const btTransform &p_map, btMatrix3x3 &r_stretch) {
	const btMatrix3x3 &basis = p_map.getBasis();
	btVector3 x = basis.getColumn(0);
	btVector3 y = basis.getColumn(1);
	btVector3 z = basis.getColumn(2);
	if (x.fuzzyZero() || basis.determinant() == 0) {
		// Scaled down to nothing.
		r_stretch = basis;
		return btTransform(btMatrix3x3::getIdentity(), p_map.getOrigin());
	}
	x.normalize();
	y = (y - x * x.dot(y)).normalized();
	if (x.cross(y).dot(z) < 0) {
		x = -x;
	}
	z = x.cross(y);
	const btMatrix3x3 rotation(x.x(), y.x(), z.x(), x.y(), y.y(), z.y(), x.z(), y.z(), z.z());
	r_stretch = rotation.transposeTimes(basis);
	return btTransform(rotation, p_map.getOrigin());
}

btTransform to_place(const Transform2D &p_transform, btMatrix3x3 &r_stretch) {
	return split(to_map(p_transform), r_stretch);
}

btTransform to_place(const Transform3D &p_transform, btMatrix3x3 &r_stretch) {
	return split(to_map(p_transform), r_stretch);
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
	return Transform3D(Basis(from_direction<In3D>(basis.getColumn(0)), from_direction<In3D>(basis.getColumn(1)),
							   from_direction<In3D>(basis.getColumn(2))),
			from_metres<In3D>(p_place.getOrigin()));
}

} // namespace godot::physics
