#include "switched_off.hpp"

#include "claims.hpp"
#include "class_search.hpp"
#include "dimensions.hpp"
#include "marks.hpp"
#include "saved_notes.hpp"

#include "base/beside.hpp"
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "machine/game_clock.hpp"
#include "toolbox/physics/changes.hpp"
#include "toolbox/physics/collision_shapes.hpp"

#include <godot_cpp/classes/collision_object3d.hpp>
#include <godot_cpp/classes/csg_shape3d.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

namespace {

// The disable mode of a body or an area, also in 2D.
constexpr int64_t removed = CollisionObject3D::DISABLE_MODE_REMOVE;

// By the node that is switched off: what stops it, with all that is under it.
Beside<Claim> switched_off;

// By each node that is off, by itself or with what it is under: what hides it and takes it out of the physics.
Beside<std::vector<Claim>> aside;

// For scripts: how things were, by instance id. The record that they find holds the same ones.
struct Record {
	Dictionary visibility;
	Dictionary disable_modes;
};

const StringName &record_key() {
	return TW_NAME("tarnwick_enable_node");
}

int64_t own_mode(const Node *node) {
	return whole_part(value_underneath(node, TW_NAME("process_mode")));
}

void put_aside(Node *node, const StringName &property, const Variant &value, Dictionary *noted = nullptr) {
	const HeldNode held(node);
	if (noted) {
		(*noted)[node->get_instance_id()] = value_underneath(node, property);
	}
	Claim claim(node, property, value, Claim::FIRM);
	// Whoever has heard of it may have switched the branch on again.
	if (held.get() && is_put_aside(node)) {
		aside.of(node).push_back(claim);
	} else {
		claim.end();
	}
}

bool can_be_hidden(Node *node) {
	bool has_it = false;
	Variant(node).get_named(TW_NAME("visible"), has_it);
	return has_it;
}

bool is_hidden_with(const Node *node, const Node *parent) {
	return (Object::cast_to<CanvasItem>(node) && Object::cast_to<CanvasItem>(parent)) ||
			(Object::cast_to<Node3D>(node) && Object::cast_to<Node3D>(parent));
}

void hide(Node *node, Record *record) {
	if (can_be_hidden(node) && (switched_off.find(node) || !is_hidden_with(node, node->get_parent()))) {
		put_aside(node, TW_NAME("visible"), false, record ? &record->visibility : nullptr);
	}
}

// Tiles and blocks go on being solid while they don't run.
void let_through(Node *node, Record *record) {
	if (node->is_inside_tree() && node->can_process()) {
		return;
	}
	if (is_collision_object(node)) {
		// Also if nothing else would keep it in the physics: a dialogue may, for as long as it lasts.
		const bool stays = whole_part(node->get(TW_NAME("disable_mode"))) != removed;
		put_aside(node, TW_NAME("disable_mode"), removed, record && stays ? &record->disable_modes : nullptr);
	} else if (Object::cast_to<TileMapLayer>(node)) {
		put_aside(node, TW_NAME("collision_enabled"), false);
	} else if (Object::cast_to<CSGShape3D>(node)) {
		put_aside(node, TW_NAME("use_collision"), false);
	} else if (Object::cast_to<GridMap>(node)) {
		put_aside(node, TW_NAME("collision_layer"), 0);
		put_aside(node, TW_NAME("collision_mask"), 0);
	}
}

// It is off as long as it, or what it is under, is switched off. Who is taken out of a room that is off is as before.
void settle(Node *node, Record *record = nullptr) {
	std::vector<Claim> before;
	if (std::vector<Claim> *own = aside.find(node)) {
		before = std::move(*own);
		aside.forget(node);
	}
	if (is_put_aside(node)) {
		settle_copy(node);
		let_through(node, record);
		hide(node, record);
	}
	end_all(before);
}

void wake_every_body(const Window *root) {
	for (const char *kind : { "RigidBody2D", "RigidBody3D" }) {
		for (const Variant &entry : all_below(root, kind)) {
			with_2d_or_3d<RigidBody2D, RigidBody3D>(object_in(entry), [](auto &body) {
				if (body.is_sleeping()) {
					body.set_sleeping(false);
				}
			});
		}
	}
}

// The whole game is searched for them, so it is done once for all that is switched off in a frame.
void wake_every_body_soon(const SceneTree *tree) {
	static uint64_t asked_root = 0;
	const Window *root = tree->get_root();
	if (std::exchange(asked_root, root->get_instance_id()) != root->get_instance_id()) {
		late_call(root, "Enable Node: wake what rested on it", [](const Window *all, const LateArguments &) {
			asked_root = 0;
			wake_every_body(all);
		}).call_deferred();
	}
}

void stay_off(Node *copy) {
	if (!switched_off.find(copy)) {
		each_in_branch(copy, &settle_copy);
		switch_off(copy);
	}
}

const LookAtCopies with_none("", [](Node *joined) { settle(joined); });
const LookAtCopies with_records("tarnwick_enable_node", &stay_off);

const SavedNote off(
		"switched off", [](Node *node) { return switched_off.find(node) ? Variant(true) : Variant(); },
		[](Node *node, const Variant &is_off) { as_truth(is_off) ? switch_off(node) : switch_on(node); });

} // namespace

bool godot::is_put_aside(const Node *node) {
	if (switched_off.is_empty()) {
		return false;
	}
	while (node && !switched_off.find(node)) {
		node = node->get_parent();
	}
	return node;
}

bool godot::is_switched_off(const Node *node) {
	return switched_off.find(node) || own_mode(node) == Node::PROCESS_MODE_DISABLED;
}

bool godot::is_out_of_play(const Node *node) {
	if (!node->is_inside_tree()) {
		return true;
	}
	if (node->can_process()) {
		return false;
	}
	const bool is_disabled = !running::GameClock::for_node(node, false);
	return is_put_aside(node) ||
			(is_disabled && is_collision_object(node) && whole_part(node->get(TW_NAME("disable_mode"))) == removed);
}

void godot::switch_off(Node *node) {
	if (switched_off.find(node)) {
		return;
	}
	const HeldNode held(node);
	SceneTree *tree = node->is_inside_tree() ? node->get_tree() : nullptr;
	about_to_leave(node);
	Record record;
	node->set_meta(record_key(), Array::make(own_mode(node), record.visibility, record.disable_modes));
	switched_off.of(node);
	each_in_branch(node, [&](Node *one) { hide(one, &record); });
	if (!held.get()) {
		return;
	}
	Claim stopped(node, TW_NAME("process_mode"), int64_t(Node::PROCESS_MODE_DISABLED), Claim::FIRM);
	Claim *known = held.get() ? switched_off.find(node) : nullptr;
	if (!known) {
		return stopped.end();
	}
	std::exchange(*known, stopped).end();
	bool has_bodies = false;
	each_in_branch(node, [&](Node *one) {
		has_bodies |= is_collision_object(one);
		settle(one, &record);
	});
	if (tree && has_bodies) {
		wake_every_body_soon(tree);
	}
}

void godot::switch_on(Node *node) {
	const HeldNode held(node);
	node->remove_meta(record_key());
	if (const Claim *known = switched_off.find(node)) {
		// First: a body that is let back while it is stopped would lose its speed.
		Claim stopped = *known;
		switched_off.forget(node);
		stopped.end();
		if (held.get()) {
			each_in_branch(node, [](Node *one) { settle(one); });
		}
	} else if (can_be_hidden(node)) {
		change_for_good(node, TW_NAME("visible"), true);
	}
	if (held.get() && own_mode(node) == Node::PROCESS_MODE_DISABLED) {
		change_for_good(node, TW_NAME("process_mode"), int64_t(Node::PROCESS_MODE_INHERIT));
	}
}
