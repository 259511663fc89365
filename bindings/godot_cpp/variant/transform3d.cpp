/*
 * Inverts 3D transforms and finds the box around a transformed box's eight corners.
 */
#include <godot_cpp/variant/transform3d.hpp>

namespace godot {

// Transposing undoes only an orthonormal basis; scaled or skewed ones need affine_inverse().
Transform3D Transform3D::inverse() const {
	const Basis turned = basis.transposed();
	return Transform3D(turned, turned.xform(-origin));
}
Transform3D Transform3D::affine_inverse() const {
	const Basis inverted = basis.inverse();
	return Transform3D(inverted, inverted.xform(-origin));
}
AABB Transform3D::xform(const AABB &p_aabb) const {
	AABB box(xform(p_aabb.get_endpoint(0)), Vector3());
	for (int i = 1; i < 8; i++) {
		box.expand_to(xform(p_aabb.get_endpoint(i)));
	}
	return box;
}

} // namespace godot
