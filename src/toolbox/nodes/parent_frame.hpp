#pragma once

#include "dimensions.hpp"

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

// From the world to the measures of a parent that a 2D or a 3D node has or is about to join. A plain node has the
// world's, and so has one that is scaled to nothing.
template <typename N>
auto into(const Node *parent) {
	if constexpr (is_flat<N>) {
		const CanvasItem *item = Object::cast_to<CanvasItem>(parent);
		const Transform2D frame = item ? item->get_global_transform() : Transform2D();
		return frame.determinant() == 0 ? Transform2D() : frame.affine_inverse();
	} else {
		const Node3D *solid = Object::cast_to<Node3D>(parent);
		const Transform3D frame = solid ? solid->get_global_transform() : Transform3D();
		return frame.basis.determinant() == 0 ? Transform3D() : frame.affine_inverse();
	}
}

} // namespace godot
