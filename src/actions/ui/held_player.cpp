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

// What a node of the player was before: its own way to be disabled and, for a body that physics moves, how it moved.
template <typename Body>
static Dictionary record_of(Body &body) {
	Dictionary record;
	record[TW_NAME("node")] = &body;
	record[TW_NAME("disable_mode")] = int64_t(body.get_disable_mode());
	with_2d_or_3d<RigidBody2D, RigidBody3D>(&body, [&](auto &rigid) {
		record[TW_NAME("frozen")] = rigid.is_freeze_enabled();
		record[TW_NAME("freeze_mode")] = int64_t(rigid.get_freeze_mode());
		record[TW_NAME("velocity")] = rigid.get_linear_velocity();
		record[TW_NAME("turning")] = rigid.get_angular_velocity();
	});
	return record;
}

// A disabled body or area leaves the physics space. The area that began the dialogue would see it go, and at the end
// come again. So they stay, and a body that would roll on is frozen: not as a static one, which some areas don't see.
static Array keep_in_space(Node *player) {
	Array nodes = Array::make(player);
	nodes.append_array(player->find_children("*", "CollisionObject2D", true, false));
	nodes.append_array(player->find_children("*", "CollisionObject3D", true, false));
	Array records;
	for (int64_t i = 0; i < nodes.size(); i++) {
		with_2d_or_3d<CollisionObject2D, CollisionObject3D>(object_in(nodes[i]), [&](auto &body) {
			if (body.get_disable_mode() == body.DISABLE_MODE_KEEP_ACTIVE) {
				return;
			}
			records.push_back(record_of(body));
			body.set_disable_mode(body.DISABLE_MODE_KEEP_ACTIVE);
			with_2d_or_3d<RigidBody2D, RigidBody3D>(&body, [](auto &rigid) {
				rigid.set_freeze_mode(rigid.FREEZE_MODE_KINEMATIC);
				rigid.set_freeze_enabled(true);
			});
		});
	}
	return records;
}

static void let_move(const Dictionary &record) {
	Object *node = object_in(record[TW_NAME("node")]);
	with_2d_or_3d<CollisionObject2D, CollisionObject3D>(node, [&](auto &body) {
		body.set_disable_mode(static_cast<decltype(body.get_disable_mode())>(int64_t(record[TW_NAME("disable_mode")])));
	});
	with_2d_or_3d<RigidBody2D, RigidBody3D>(node, [&](auto &rigid) {
		rigid.set_freeze_enabled(record[TW_NAME("frozen")]);
		rigid.set_freeze_mode(static_cast<decltype(rigid.get_freeze_mode())>(int64_t(record[TW_NAME("freeze_mode")])));
		rigid.set_linear_velocity(record[TW_NAME("velocity")]);
		rigid.set_angular_velocity(record[TW_NAME("turning")]);
	});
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
		let_move(kept[i]);
	}
	// Whoever has set another mode meanwhile wants that one.
	Input *input = Input::get_singleton();
	if (mouse_mode.get_type() == Variant::INT && input->get_mouse_mode() == Input::MOUSE_MODE_VISIBLE) {
		input->set_mouse_mode(Input::MouseMode(int64_t(mouse_mode)));
	}
}
