#include "switched_off.hpp"

#include "claims.hpp"
#include "class_search.hpp"
#include "dimensions.hpp"
#include "marks.hpp"

#include "base/beside.hpp"
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "toolbox/physics/changes.hpp"

#include <godot_cpp/classes/csg_shape3d.hpp>
#include <godot_cpp/classes/grid_map.hpp>
#include <godot_cpp/classes/rigid_body2d.hpp>
#include <godot_cpp/classes/rigid_body3d.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/tile_map_layer.hpp>
#include <godot_cpp/classes/window.hpp>

using namespace godot;

namespace {

// Of a node that is switched off.
struct Off {
	// What hides it, stops it and takes it out of the physics, with all that is under it.
	std::vector<Claim> claims;
	// For scripts: how things were, by instance id. The record that they find holds the same ones.
	Dictionary visibility;
	Dictionary disable_modes;
};

Beside<Off> switched_off;

const StringName &record_key() {
	return TW_NAME("tarnwick_enable_node");
}

int64_t own_mode(const Node *node) {
	return whole_part(value_underneath(node, TW_NAME("process_mode")));
}

// Whoever has heard of it may have switched the branch on again.
void keep(uint64_t branch, Claim claim) {
	if (Off *off = switched_off.find(branch)) {
		off->claims.push_back(claim);
	} else {
		claim.end();
	}
}

void put_aside(uint64_t branch, Object *object, const StringName &property, const Variant &value,
		Dictionary Off::*record = nullptr) {
	const int64_t id = object->get_instance_id();
	Off *off = switched_off.find(branch);
	if (!off || (record && (off->*record).has(id))) {
		return;
	}
	if (record) {
		(off->*record)[id] = value_underneath(object, property);
	}
	keep(branch, Claim(object, property, value, Claim::FIRM));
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

void hide(uint64_t branch, Node *node) {
	if (can_be_hidden(node) && (node->get_instance_id() == branch || !is_hidden_with(node, node->get_parent()))) {
		put_aside(branch, node, TW_NAME("visible"), false, &Off::visibility);
	}
}

// Tiles and blocks go on being solid while they don't run. True for a body or an area.
bool let_through(uint64_t branch, Node *node) {
	const bool works = node->is_inside_tree() && node->can_process();
	const bool is_body = with_2d_or_3d<CollisionObject2D, CollisionObject3D>(node, [&](auto &object) {
		if (!works && object.get_disable_mode() != object.DISABLE_MODE_REMOVE) {
			put_aside(
					branch, &object, TW_NAME("disable_mode"), int64_t(object.DISABLE_MODE_REMOVE), &Off::disable_modes);
		}
	});
	if (works || is_body) {
		return is_body;
	}
	if (Object::cast_to<TileMapLayer>(node)) {
		put_aside(branch, node, TW_NAME("collision_enabled"), false);
	} else if (Object::cast_to<CSGShape3D>(node)) {
		put_aside(branch, node, TW_NAME("use_collision"), false);
	} else if (Object::cast_to<GridMap>(node)) {
		put_aside(branch, node, TW_NAME("collision_layer"), 0);
		put_aside(branch, node, TW_NAME("collision_mask"), 0);
	}
	return false;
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

// An enemy who comes to a room that is off, or a crate that is put back there.
void go_with_those_above(Node *joined) {
	for (Node *above = switched_off.is_empty() ? nullptr : joined->get_parent(); above; above = above->get_parent()) {
		const uint64_t branch = above->get_instance_id();
		if (switched_off.find(branch)) {
			settle_copy(joined);
			hide(branch, joined);
			let_through(branch, joined);
		}
	}
}

void stay_off(Node *copy) {
	if (!switched_off.find(copy)) {
		each_in_branch(copy, &settle_copy);
		switch_off(copy);
	}
}

const LookAtCopies with_none("", &go_with_those_above);
const LookAtCopies with_records("tarnwick_enable_node", &stay_off);

} // namespace

bool godot::is_switched_off(const Node *node) {
	return switched_off.find(node) || own_mode(node) == Node::PROCESS_MODE_DISABLED;
}

bool godot::is_out_of_play(const Node *node) {
	if (node->can_process()) {
		return false;
	}
	while (node && !is_switched_off(node)) {
		node = node->get_parent();
	}
	return node;
}

void godot::switch_off(Node *node) {
	if (switched_off.find(node)) {
		return;
	}
	const HeldNode held(node);
	const uint64_t branch = node->get_instance_id();
	SceneTree *tree = node->is_inside_tree() ? node->get_tree() : nullptr;
	about_to_leave(node);
	const Off &off = switched_off.of(node);
	node->set_meta(record_key(), Array::make(own_mode(node), off.visibility, off.disable_modes));
	each_in_branch(node, [=](Node *one) { hide(branch, one); });
	if (!held.get()) {
		return;
	}
	const Claim stopped(node, TW_NAME("process_mode"), int64_t(Node::PROCESS_MODE_DISABLED), Claim::FIRM);
	bool has_bodies = false;
	if (held.get()) {
		each_in_branch(node, [&](Node *one) { has_bodies |= let_through(branch, one); });
	}
	// Last, so that it is the first to end: a body that is let back while it is stopped would lose its speed.
	keep(branch, stopped);
	if (tree && has_bodies) {
		wake_every_body_soon(tree);
	}
}

void godot::switch_on(Node *node) {
	const HeldNode held(node);
	node->remove_meta(record_key());
	if (Off *off = switched_off.find(node)) {
		std::vector<Claim> claims = std::move(off->claims);
		switched_off.forget(node);
		end_all(claims);
	} else if (can_be_hidden(node)) {
		change_for_good(node, TW_NAME("visible"), true);
	}
	if (held.get() && own_mode(node) == Node::PROCESS_MODE_DISABLED) {
		change_for_good(node, TW_NAME("process_mode"), int64_t(Node::PROCESS_MODE_INHERIT));
	}
}
