/*
 * Shared helpers with which the node tests build trees, pack scenes and run a single action. A
 * test usually opens with stage(), hangs nodes below it with under(), and then calls once(), which
 * runs an action and hands back the variable "it". The results go through node_in() or rounded()
 * before they are compared.
 */
#pragma once

#include "support/callables.hpp"
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>

namespace test {
inline namespace node_helpers {

// The value of "run_mode" that makes an action run again on each frame.
inline constexpr int EVERY_FRAME = 1;

// The parent may itself still be outside the tree. Without a parent the node goes under the root.
inline godot::Node *under(
		godot::Node *p_parent, const char *p_class, const char *p_name, const Properties &p_properties = {}) {
	return in_tree(node(p_class, p_name, p_properties), p_parent);
}

// The scene being played.
inline godot::Node *stage(const char *p_class = "Node") {
	godot::Node *scene = under(nullptr, p_class, "Stage");
	tree()->set_current_scene(scene);
	return scene;
}

// Takes the node's place.
inline godot::Ref<godot::PackedScene> packed(godot::Node *p_node) {
	// Pack() saves only nodes that are owned by the root. The last argument is false so that nodes
	// without an owner are found too.
	for (const godot::Variant &child : p_node->find_children("*", "", true, false)) {
		godot::Object::cast_to<godot::Node>(child)->set_owner(p_node);
	}
	godot::Ref<godot::PackedScene> scene;
	scene.instantiate();
	scene->pack(p_node);
	// The caller's pointer is dead from here on.
	godot::memdelete(p_node);
	return scene;
}

// Has a machine under the node do one thing and go. Gives what its variable "it" holds by then.
inline godot::Variant once(godot::Node *p_self, const char *p_action, const Properties &p_settings,
		const godot::Variant &p_it = godot::Variant()) {
	godot::Node *machine = doing(p_action, p_settings, { { "it", p_it } }, p_self);
	const godot::Variant it = value_in(machine, "it");
	// Deleted at once and not at the end of the frame, so whatever the action still has to do goes
	// on without its machine.
	godot::memdelete(machine);
	return it;
}

// Gives null for a value that is no object, and for an object that has been freed since.
inline godot::Node *node_in(const godot::Variant &p_value) {
	return godot::Object::cast_to<godot::Node>(p_value.get_validated_object());
}

template <typename... Args>
godot::Variant ask(const char *p_class, const char *p_function, const Args &...p_arguments) {
	return godot::ClassDBSingleton::get_singleton()->class_call_static(p_class, p_function, p_arguments...);
}

// A place to two decimals.
inline godot::Variant rounded(const godot::Variant &p_place) {
	// Whatever is not a Vector2 is read as a Vector3. Rounding lets turned places be compared
	// exactly: 0.70711 becomes 0.71.
	return p_place.get_type() == godot::Variant::VECTOR2
			? godot::Variant((godot::Vector2(p_place) * 100).round() / 100)
			: godot::Variant((godot::Vector3(p_place) * 100).round() / 100);
}

} // namespace node_helpers
} // namespace test
