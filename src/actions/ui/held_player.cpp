#include "held_player.hpp"

#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

using namespace godot;

template <typename F>
static void with_collision_object(const Variant &held, F then) {
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(object_in(held), then);
}

// A disabled body leaves the physics space. The area that began the dialogue would see it go, and at the end come
// again. Answers with the bodies that were told to stay.
static Array keep_in_space(Node *player) {
	Array bodies = Array::make(player);
	bodies.append_array(player->find_children("*", "PhysicsBody2D", true, false));
	bodies.append_array(player->find_children("*", "PhysicsBody3D", true, false));
	Array kept;
	for (int64_t i = 0; i < bodies.size(); i++) {
		with_collision_object(bodies[i], [&](auto &body) {
			// One that physics moves would roll on.
			const bool is_rigid = Object::cast_to<RigidBody2D>(&body) || Object::cast_to<RigidBody3D>(&body);
			if (body.get_disable_mode() == body.DISABLE_MODE_REMOVE) {
				body.set_disable_mode(is_rigid ? body.DISABLE_MODE_MAKE_STATIC : body.DISABLE_MODE_KEEP_ACTIVE);
				kept.push_back(&body);
			}
		});
	}
	return kept;
}

void godot::hold_player(Node *player, Dictionary &memory) {
	if (player->get_process_mode() == Node::PROCESS_MODE_DISABLED) {
		return;
	}
	Input *input = Input::get_singleton();
	const Input::MouseMode mouse_mode = input->get_mouse_mode();
	memory[TW_NAME("held")] = player;
	memory[TW_NAME("held_mode")] = int64_t(player->get_process_mode());
	memory[TW_NAME("kept_in_space")] = keep_in_space(player);
	if (mouse_mode != Input::MOUSE_MODE_VISIBLE && mouse_mode != Input::MOUSE_MODE_CONFINED) {
		memory[TW_NAME("mouse_mode")] = int64_t(mouse_mode);
		input->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
	}
	player->set_process_mode(Node::PROCESS_MODE_DISABLED);
}

static Variant take_out(Dictionary &memory, const StringName &key) {
	const Variant value = memory.get(key, Variant());
	memory.erase(key);
	return value;
}

void godot::let_player_go(Dictionary &memory) {
	const Variant mouse_mode = take_out(memory, TW_NAME("mouse_mode"));
	const Array kept = take_out(memory, TW_NAME("kept_in_space"));
	if (Node *player = as_node(take_out(memory, TW_NAME("held")))) {
		player->set_process_mode(Node::ProcessMode(whole_part(take_out(memory, TW_NAME("held_mode")))));
	}
	for (int64_t i = 0; i < kept.size(); i++) {
		with_collision_object(kept[i], [](auto &body) { body.set_disable_mode(body.DISABLE_MODE_REMOVE); });
	}
	// Whoever has set another mode meanwhile wants that one.
	Input *input = Input::get_singleton();
	if (mouse_mode.get_type() == Variant::INT && input->get_mouse_mode() == Input::MOUSE_MODE_VISIBLE) {
		input->set_mouse_mode(Input::MouseMode(int64_t(mouse_mode)));
	}
}
