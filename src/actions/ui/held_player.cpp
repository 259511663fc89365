#include "held_player.hpp"

#include "base/nodes.hpp"
#include "machine/game_clock.hpp"
#include "toolbox/nodes/class_search.hpp"
#include "toolbox/nodes/dimensions.hpp"

#include <godot_cpp/classes/collision_object2d.hpp>
#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>

using namespace godot;

// A disabled body or area leaves the physics space. The area that began the dialogue would see it go, and at the end
// come again. So they stay, and a body that would roll on is frozen: not as a static one, which some areas don't see.
void HeldPlayer::keep_in_space(Node *p_player) {
	each_in_branch(p_player, [&](Node *node) {
		with_2d_or_3d<CollisionObject2D, CollisionObject3D>(node, [&](auto &body) {
			if (body.get_disable_mode() == body.DISABLE_MODE_KEEP_ACTIVE) {
				return;
			}
			claims.emplace_back(&body, TW_NAME("disable_mode"), int64_t(body.DISABLE_MODE_KEEP_ACTIVE));
			with_2d_or_3d<RigidBody2D, RigidBody3D>(&body, [&](auto &rigid) {
				rolling.push_back(
						{ rigid.get_instance_id(), rigid.get_linear_velocity(), rigid.get_angular_velocity() });
				claims.emplace_back(&rigid, TW_NAME("freeze_mode"), int64_t(rigid.FREEZE_MODE_KINEMATIC));
				claims.emplace_back(&rigid, TW_NAME("freeze"), true);
			});
		});
	});
}

void HeldPlayer::hold(Node *p_player, Node *p_box) {
	if (p_player->get_process_mode() != Node::PROCESS_MODE_DISABLED) {
		keep_in_space(p_player);
	}
	Input *input = Input::get_singleton();
	if (input->get_mouse_mode() != Input::MOUSE_MODE_CONFINED) {
		// Though it is visible now: a pause that has freed it may end before the dialogue does.
		claims.emplace_back(input, TW_NAME("mouse_mode"), int64_t(Input::MOUSE_MODE_VISIBLE));
	}
	if (is_or_holds(p_player, p_box)) {
		// His own interface. A pause of the game still stops it.
		const Node::ProcessMode mode =
				runs_through_pause(p_box) ? Node::PROCESS_MODE_ALWAYS : Node::PROCESS_MODE_PAUSABLE;
		claims.emplace_back(p_box, TW_NAME("process_mode"), int64_t(mode));
	}
	claims.emplace_back(p_player, TW_NAME("process_mode"), int64_t(Node::PROCESS_MODE_DISABLED), Claim::RESTLESS);
}

// The last first, so that a body moves again before it is let go.
void HeldPlayer::let_go() {
	end_all(claims);
	for (const Rolling &one : std::exchange(rolling, {})) {
		with_2d_or_3d<RigidBody2D, RigidBody3D>(ObjectDB::get_instance(one.body), [&](auto &rigid) {
			rigid.set_linear_velocity(one.velocity);
			rigid.set_angular_velocity(one.turning);
		});
	}
}
