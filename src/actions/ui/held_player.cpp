#include "held_player.hpp"

#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

using namespace godot;

// A disabled body or area leaves the physics space. The area that began the dialogue would see it go, and at the end
// come again. So they stay, and a body that would roll on is frozen: not as a static one, which some areas don't see.
void HeldPlayer::keep_in_space(Node *p_node) {
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(p_node, [&](auto &body) {
		if (body.get_disable_mode() == body.DISABLE_MODE_KEEP_ACTIVE) {
			return;
		}
		Part part = { HeldNode(&body), body.get_disable_mode() };
		body.set_disable_mode(body.DISABLE_MODE_KEEP_ACTIVE);
		with_2d_or_3d<RigidBody2D, RigidBody3D>(&body, [&](auto &rigid) {
			part.frozen = rigid.is_freeze_enabled();
			part.freeze_mode = rigid.get_freeze_mode();
			part.velocity = rigid.get_linear_velocity();
			part.turning = rigid.get_angular_velocity();
			rigid.set_freeze_mode(rigid.FREEZE_MODE_KINEMATIC);
			rigid.set_freeze_enabled(true);
		});
		kept_in_space.push_back(part);
	});
}

void HeldPlayer::hold(Node *p_player) {
	if (p_player->get_process_mode() == Node::PROCESS_MODE_DISABLED) {
		return;
	}
	player = HeldNode(p_player);
	process_mode = p_player->get_process_mode();
	keep_in_space(p_player);
	for (const char *kind : { "CollisionObject2D", "CollisionObject3D" }) {
		const Array inside = p_player->find_children("*", kind, true, false);
		for (int64_t i = 0; i < inside.size(); i++) {
			keep_in_space(as_node(inside[i]));
		}
	}
	Input *input = Input::get_singleton();
	const Input::MouseMode before = input->get_mouse_mode();
	if (before != Input::MOUSE_MODE_VISIBLE && before != Input::MOUSE_MODE_CONFINED) {
		mouse_mode = before;
		input->set_mouse_mode(Input::MOUSE_MODE_VISIBLE);
	}
	p_player->set_process_mode(Node::PROCESS_MODE_DISABLED);
}

void HeldPlayer::let_go() {
	// Whoever hears of any of this may begin to talk again.
	const HeldPlayer was = std::exchange(*this, HeldPlayer());
	if (Node *held = was.player.get()) {
		held->set_process_mode(was.process_mode);
	}
	for (const Part &part : was.kept_in_space) {
		with_2d_or_3d<CollisionObject2D, CollisionObject3D>(part.node.get(), [&](auto &body) {
			body.set_disable_mode(static_cast<decltype(body.get_disable_mode())>(part.disable_mode));
		});
		with_2d_or_3d<RigidBody2D, RigidBody3D>(part.node.get(), [&](auto &rigid) {
			rigid.set_freeze_enabled(part.frozen);
			rigid.set_freeze_mode(static_cast<decltype(rigid.get_freeze_mode())>(part.freeze_mode));
			rigid.set_linear_velocity(part.velocity);
			rigid.set_angular_velocity(part.turning);
		});
	}
	// Whoever has set another mode meanwhile wants that one.
	Input *input = Input::get_singleton();
	if (was.mouse_mode && input->get_mouse_mode() == Input::MOUSE_MODE_VISIBLE) {
		input->set_mouse_mode(*was.mouse_mode);
	}
}
