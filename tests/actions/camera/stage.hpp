/*
 * Sets up what camera tests share: nodes put into the tree, boxes to bump into, machines that run
 * one action until told to stop, mouse moves, and a comparison of vectors that allows for
 * rounding. A test places its nodes first, then starts a machine under one of them, as action
 * paths start at the machine.
 */
#pragma once

#include "support/callables.hpp"
#include "support/kind_tables.hpp"
#include "support/pointer.hpp"

#include <godot_cpp/classes/camera2d.hpp>
#include <godot_cpp/classes/camera3d.hpp>

// Things for cameras to look at, and machines whose states a test ends when it likes.
namespace test {

// The class name comes from the type itself, so the node made and the pointer returned cannot
// disagree.
template <typename N>
N *placed(const char *p_name, const Properties &p_properties = {}, godot::Node *p_parent = nullptr) {
	const godot::CharString kind = godot::String(N::get_class_static()).utf8();
	return in_tree(godot::Object::cast_to<N>(node(kind.get_data(), p_name, p_properties)), p_parent);
}

inline godot::Node *solid_box(const char *p_class, const godot::Vector3 &p_at, const godot::Vector3 &p_size,
		godot::Node *p_parent = nullptr) {
	godot::Node *body = node(p_class, "Box", { { "position", p_at } });
	// The shape is added before the body enters the tree, so it is solid from its first moment
	// there.
	body->add_child(node("CollisionShape3D", "Shape", { { "shape", resource("BoxShape3D", { { "size", p_size } }) } }));
	return in_tree(body, p_parent);
}

// It does this until it hears "cut".
inline godot::Node *until_cut(const char *p_action, const Properties &p_settings, godot::Node *p_parent = nullptr) {
	// The second state has no actions, so hearing "cut" leaves the first state and ends its action
	// without deleting the machine.
	const godot::Array actions = godot::Array::make(resource(p_action, p_settings));
	return in_tree(machine(design(godot::Array::make(
						   state("Doing", { { "cut", "Cut" } }, { { "actions", actions } }), state("Cut")))),
			p_parent);
}

inline void cut(godot::Node *p_machine) {
	p_machine->call("send_event", "cut");
}

inline bool has_finished(godot::Node *p_machine) {
	return p_machine->call("is_finished", 0);
}

inline void move_mouse(const godot::Vector2 &p_by) {
	input("InputEventMouseMotion", { { "relative", p_by } });
}

// The margin is 0.001 up to a length of 10 and then grows with the wanted value: a screen point of
// length 680 may be off by 0.068. The test is written as "not smaller", so a result that is not a
// number fails too.
template <typename V>
void check_near(const V &p_is, const V &p_wanted, const char *p_text, const char *p_file, int p_line) {
	if (!((p_is - p_wanted).length() < 0.001 * godot::MAX(p_wanted.length() / 10, godot::real_t(1)))) {
		check_equal(p_is, p_wanted, p_text, p_file, p_line);
	}
}

} // namespace test

#define CHECK_NEAR(m_is, m_wanted) test::check_near<decltype(m_wanted)>((m_is), (m_wanted), #m_is, __FILE__, __LINE__)
