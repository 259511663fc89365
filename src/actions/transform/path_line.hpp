#pragma once

#include "base/name.hpp"
#include "base/node_paths.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/curve2d.hpp>
#include <godot_cpp/classes/curve3d.hpp>
#include <godot_cpp/classes/path2d.hpp>
#include <godot_cpp/classes/path3d.hpp>

namespace godot {

// The line that is drawn in a path node.
class PathLine {
public:
	// Any node, or none.
	explicit PathLine(Node *p_path) : path(p_path) {
		if (const Path2D *flat = Object::cast_to<Path2D>(p_path)) {
			in_2d = flat->get_curve();
		} else if (const Path3D *solid = Object::cast_to<Path3D>(p_path)) {
			in_3d = solid->get_curve();
		}
		length = in_2d.is_valid() ? in_2d->get_baked_length() : in_3d.is_valid() ? in_3d->get_baked_length() : 0;
	}

	Node *const path;
	// In the curve's own units.
	double length = 0;

	bool is_drawn() const { return length > 0 && Math::is_finite(length); }

	// Calls `then` with the node as what it is, the curve, and the transform that takes the curve into the world. False
	// for a node of the other world.
	template <typename F>
	bool with_node(Node *p_node, F p_then) const {
		return with<Node2D, Path2D>(p_node, in_2d.ptr(), p_then) || with<Node3D, Path3D>(p_node, in_3d.ptr(), p_then);
	}

private:
	Ref<Curve2D> in_2d;
	Ref<Curve3D> in_3d;

	template <typename N, typename Path, typename Curve, typename F>
	bool with(Node *p_node, Curve *p_curve, F &p_then) const {
		N *node = p_curve ? Object::cast_to<N>(p_node) : nullptr;
		const Path *own_path = node ? Object::cast_to<Path>(path) : nullptr;
		if (own_path) {
			p_then(*node, *p_curve, own_path->get_global_transform());
		}
		return own_path;
	}
};

// Part of a warning: why there is no line.
inline String missing_path_words(const NodePath &path_path, const Node *path) {
	if (path_path.is_empty()) {
		return "no path is named";
	}
	return path ? vformat("%s has no line drawn on it yet", path->get_name())
				: vformat("%s was not found", path_in_words(path_path));
}

} // namespace godot
