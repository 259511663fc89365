/*
 * Helpers that the actions which move, turn and scale nodes have in common: words for summaries
 * and warnings, tests on nodes and values, and conversions into what a node takes. They keep no
 * state between calls. Only centre_control_pivot() changes the node it is given.
 */
#include "placed_node.hpp"

#include "base/node_paths.hpp"
#include "base/places.hpp"
#include "base/values.hpp"
#include "base/words.hpp"
#include "editor/inspector.hpp"
#include "toolbox/nodes/parent_frame.hpp"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;

String godot::axis_words(double tip, double turn, double roll, const char *if_none) {
	const std::pair<const char *, double> axes[] = { { "Tip", tip }, { "Turn", turn }, { "Roll", roll } };
	PackedStringArray words;
	for (const auto &[name, degrees] : axes) {
		if (!Math::is_zero_approx(degrees)) {
			words.push_back(vformat("%s %s", name, number(degrees)));
		}
	}
	return words.is_empty() ? String(if_none) : String(", ").join(words);
}

String godot::missing_node_words(const NodePath &path, const Node *node, const char *verb) {
	// A node that was found is taken to be one without a place, so callers should have tested that
	// first.
	if (node) {
		return vformat("%s is a %s, which has no place in the world, so it cannot %s", node->get_name(),
				node->get_class(), verb);
	}
	return path.is_empty() ? vformat("there is no node here to %s", verb)
						   : vformat("there is no node at %s to %s", path_in_words(path), verb);
}

String godot::lacking_node_words(const Node *node, const char *lacks, const char *verb) {
	return node ? vformat("%s is not a 2D node, a 3D node or a Control, so it has %s", node->get_name(), lacks)
				: missing_node_words(NodePath(), nullptr, verb);
}

bool godot::keeps_its_size(const Node *node) {
	const RigidBody3D *solid = Object::cast_to<RigidBody3D>(node);
	// A 2D body counts whether frozen or not. No node at all gives false.
	return Object::cast_to<RigidBody2D>(node) || (solid && !solid->is_freeze_enabled());
}

bool godot::is_finite_value(const Variant &value) {
	// The number is narrowed to real_t first, so one that fits a double but overflows a float is
	// turned down too.
	return is_number(value) ? Math::is_finite(real_t(double(value))) : as_vector3(value).is_finite();
}

Variant godot::as_scale_for(const Node *node, const Variant &value) {
	return as_vector_for(node, is_number(value) ? Variant(Vector3(1, 1, 1) * real_t(double(value))) : value);
}

Variant godot::way_under_parent(const Node *node, const Variant &way) {
	// A top-level node doesn't follow its parent's transform, so the parent is left out.
	const Node *parent = node->get(TW_NAME("top_level")).booleanize() ? nullptr : node->get_parent();
	// Only the basis is used: a way has no origin, and the parent's position must not shift it.
	return is_2d(node) ? Variant(into<Node2D>(parent).basis_xform(way))
					   : Variant(into<Node3D>(parent).basis.xform(way));
}

void godot::centre_control_pivot(Node *node) {
	Control *control = Object::cast_to<Control>(node);
	// With no turn and a scale of 1, moving the pivot doesn't shift the picture. On a Control that
	// is already turned or scaled it would make it jump.
	if (control && control->get_pivot_offset() == Vector2() && control->get_pivot_offset_ratio() == Vector2() &&
			control->get_scale() == Vector2(1, 1) && Math::is_zero_approx(control->get_rotation())) {
		control->set_pivot_offset_ratio(Vector2(0.5, 0.5));
	}
}
