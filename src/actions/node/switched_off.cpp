#include "switched_off.hpp"

#include "branches.hpp"

#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"
#include "base/values.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/dimensions.hpp"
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

const StringName &record_key() {
	return TW_NAME("tarnwick_enable_node");
}

Node::ProcessMode own_mode(const Node *node) {
	return Node::ProcessMode(whole_part(value_underneath(node, TW_NAME("process_mode"))));
}

// Scripts read it as a list of these three.
struct Record {
	Node::ProcessMode process_mode;
	// Both by instance id, and shared with the record that the node has. What is no body or area, but solid all the
	// same, has its own properties among the disable modes, by name.
	Dictionary visibility;
	Dictionary disable_modes;

	// For a node without one it is a new record.
	explicit Record(const Node *p_node) : process_mode(own_mode(p_node)) {
		const Array kept = p_node->get_meta(record_key(), Array());
		if (kept.size() == 3) {
			process_mode =
					Node::ProcessMode(CLAMP(whole_part(kept[0]), int64_t(0), int64_t(Node::PROCESS_MODE_DISABLED)));
			visibility = unmoved(kept[1]);
			disable_modes = unmoved(kept[2]);
		}
	}

	void keep_on(Node *p_node) const {
		p_node->set_meta(record_key(), Array::make(int64_t(process_mode), visibility, disable_modes));
	}
};

bool can_be_hidden(Node *node) {
	bool has_it = false;
	Variant(node).get_named(TW_NAME("visible"), has_it);
	return has_it;
}

bool is_hidden_with(const Node *node, const Node *parent) {
	return (Object::cast_to<CanvasItem>(node) && Object::cast_to<CanvasItem>(parent)) ||
			(Object::cast_to<Node3D>(node) && Object::cast_to<Node3D>(parent));
}

void collect_visible_nodes(Node *node, const Node *parent, Array &r_nodes) {
	if (can_be_hidden(node) && !is_hidden_with(node, parent)) {
		r_nodes.push_back(node);
	}
	for (int32_t i = 0; i < node->get_child_count(); i++) {
		collect_visible_nodes(node->get_child(i), node, r_nodes);
	}
}

// What was noted at an earlier switching off stays: that is how the node was before any.
void note_and_set(Dictionary &r_noted, Object *object, const StringName &property, const Variant &value) {
	r_noted.get_or_add(int64_t(object->get_instance_id()), value_underneath(object, property));
	change_for_good(object, property, value);
}

void put_back(const Dictionary &noted, const StringName &property) {
	for (const Variant &id : noted.keys()) {
		Dictionary single;
		single[property] = noted[id];
		const Dictionary before = noted[id].get_type() == Variant::DICTIONARY ? Dictionary(noted[id]) : single;
		for (const Variant &name : before.keys()) {
			if (Object *object = ObjectDB::get_instance(uint64_t(id))) {
				change_for_good(object, StringName(name), before[name]);
			}
		}
	}
}

// Tiles and blocks go on being solid while they don't run.
void let_all_through(Node *node, Dictionary &r_disable_modes) {
	const auto set = [&](const StringName &property, const Variant &value) {
		Dictionary own = r_disable_modes.get_or_add(int64_t(node->get_instance_id()), Dictionary());
		own.get_or_add(property, value_underneath(node, property));
		change_for_good(node, property, value);
	};
	if (Object::cast_to<TileMapLayer>(node)) {
		set(TW_NAME("collision_enabled"), false);
	} else if (Object::cast_to<CSGShape3D>(node)) {
		set(TW_NAME("use_collision"), false);
	} else if (Object::cast_to<GridMap>(node)) {
		set(TW_NAME("collision_layer"), 0);
		set(TW_NAME("collision_mask"), 0);
	}
}

// False when there are no bodies or areas in the branch.
bool take_out_of_physics(Node *branch, Dictionary &r_disable_modes) {
	bool found = false;
	for (const Variant &entry : whole_branch(branch)) {
		Node *node = as_node(entry);
		const bool works = node && node->is_inside_tree() && node->can_process();
		const bool is_body = with_2d_or_3d<CollisionObject2D, CollisionObject3D>(node, [&](auto &object) {
			if (!works && object.get_disable_mode() != object.DISABLE_MODE_REMOVE) {
				note_and_set(r_disable_modes, &object, TW_NAME("disable_mode"), int64_t(object.DISABLE_MODE_REMOVE));
			}
		});
		if (!works && !is_body) {
			let_all_through(node, r_disable_modes);
		}
		found |= is_body;
	}
	return found;
}

void wake_every_body(const Window *root) {
	for (const char *kind : { "RigidBody2D", "RigidBody3D" }) {
		for (const Variant &entry : root->find_children("*", kind, true, false)) {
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

// Null for a node that wasn't copied.
Node *copy_of(const Node *node, const Node *original, Node *copy) {
	if (!node || node == original) {
		return node ? copy : nullptr;
	}
	const Node *parent = copy_of(node->get_parent(), original, copy);
	if (!parent) {
		return nullptr;
	}
	// A name that the engine made up has signs in it that a copy's may not have.
	const String name = node->get_name();
	Node *named = parent->get_node_or_null(name);
	return named ? named : parent->get_node_or_null(name.validate_node_name());
}

Dictionary for_copies(const Dictionary &noted, const Node *original, Node *copy) {
	Dictionary own;
	for (const Variant &id : noted.keys()) {
		if (const Node *copied = copy_of(node_by_id(uint64_t(id)), original, copy)) {
			own[int64_t(copied->get_instance_id())] = noted[id];
		}
	}
	return own;
}

} // namespace

bool godot::is_switched_off(const Node *node) {
	return own_mode(node) == Node::PROCESS_MODE_DISABLED;
}

void godot::switch_off(Node *node) {
	if (is_switched_off(node) && node->has_meta(record_key())) {
		return;
	}
	const HeldNode held(node);
	const SceneTree *tree = node->is_inside_tree() ? node->get_tree() : nullptr;
	about_to_leave(node);
	Record record(node);
	record.keep_on(node);

	Array shown;
	collect_visible_nodes(node, nullptr, shown);
	for (const Variant &entry : shown) {
		if (Object *object = object_in(entry)) {
			note_and_set(record.visibility, object, TW_NAME("visible"), false);
		}
	}
	if (held.get()) {
		change_for_good(node, TW_NAME("process_mode"), int64_t(Node::PROCESS_MODE_DISABLED));
	}
	if (held.get() && take_out_of_physics(node, record.disable_modes) && tree) {
		wake_every_body_soon(tree);
	}
}

void godot::switch_on(Node *node) {
	const HeldNode held(node);
	const bool has_record = node->has_meta(record_key());
	const Record record(node);
	node->remove_meta(record_key());
	if (is_switched_off(node)) {
		const bool was_off_before = record.process_mode == Node::PROCESS_MODE_DISABLED;
		change_for_good(node, TW_NAME("process_mode"),
				int64_t(was_off_before ? Node::PROCESS_MODE_INHERIT : record.process_mode));
	}
	put_back(record.disable_modes, TW_NAME("disable_mode"));
	put_back(record.visibility, TW_NAME("visible"));
	if (!has_record && held.get() && can_be_hidden(node)) {
		change_for_good(node, TW_NAME("visible"), true);
	}
}

void godot::give_copy_its_own_records(Node *original, Node *copy) {
	for (const Variant &entry : whole_branch(copy)) {
		Node *node = as_node(entry);
		if (node->has_meta(record_key())) {
			Record record(node);
			record.visibility = unmoved(for_copies(record.visibility, original, copy));
			record.disable_modes = unmoved(for_copies(record.disable_modes, original, copy));
			record.keep_on(node);
		}
	}
	// The copy goes beside its original, so it comes back when what they are under is switched on.
	for (const Node *above = original->get_parent(); above; above = above->get_parent()) {
		if (above->has_meta(record_key())) {
			Record record(above);
			record.visibility.merge(for_copies(record.visibility, original, copy));
			record.disable_modes.merge(for_copies(record.disable_modes, original, copy));
		}
	}
}
