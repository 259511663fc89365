#include "kind/kind.hpp"
#include "toolbox/nodes/add_child.hpp"
#include "toolbox/nodes/class_search.hpp"
#include "toolbox/nodes/dimensions.hpp"
#include "toolbox/nodes/saved_notes.hpp"
#include "toolbox/physics/rigid_bodies.hpp"

#include <godot_cpp/classes/script.hpp>

using namespace godot;

enum { NO_NODE, TOP_OF_THE_SCENE, TOO_MANY };

class TWDuplicateAction : public ActionWithoutUpdates {
	TW_KIND(TWDuplicateAction, TWMachineAction,
			"Make a copy of a node already in the game, beside it, such as another enemy like this one, a second coin or a clone. The copy has everything the original has, including any Machine under it, which starts afresh. A copy of Self made as a state starts will make a copy of itself as it starts too, and so on for ever. The copies join the game at the end of the frame, one round at a time, and no more than a hundred are made in a frame, with a warning saying why.")

	NodePath node_path;
	Variant offset = Vector3();
	StringName store_in;

	String summary_default() const override { return vformat("Copy %s", name_in_line(node_path)); }
	bool finishes_as_it_starts_default() const override { return true; }

	void _warn_duplicate(TWMachineBase *m, int32_t index, int32_t which, Node *original, int64_t most) const {
		static constexpr Warning warnings[] = {
			"Duplicate on {machine}: {path} points at nothing, so nothing is copied. Pick the node to copy under Node.",
			"Duplicate on {machine}: {original} is the top of the scene, which has nothing to sit beside, so it is not copied. Copy a node inside the scene instead.",
			{ "Duplicate on {original} made {most} copies in one frame and stopped, because a copy is copying itself as it starts. Put Duplicate in a state that is not the first one the copy runs.",
					Told::EVERY_TIME },
		};
		report_warning(warnings, is_any_of(which, NO_NODE, TOP_OF_THE_SCENE) ? which : TOO_MANY, m, index,
				{ { "path", name_in_line(node_path) }, { "original", original }, { "most", most } });
	}
};

// A copy that copies itself as it starts would never let the frame end.
static constexpr int64_t most_in_a_frame = 100;

// Counts this one too, and those of all machines.
static int64_t copies_asked_for_in_this_frame() {
	static uint64_t counted_frame = UINT64_MAX;
	static int64_t count = 0;
	const uint64_t frame = Engine::get_singleton()->get_process_frames();
	count = frame == counted_frame ? count + 1 : 1;
	counted_frame = frame;
	return count;
}

using CopiesByOriginal = HashMap<const Node *, Node *>;

// Gives the copies their owners, by which a script finds "%Lamp". What is on its way out of the game has no copy.
static void finish_parts(Node *original, Node *copy, CopiesByOriginal &copies) {
	copies.insert(original, copy);
	with_rigid_body(copy, [&](auto &body) {
		const auto *first = as_class<std::decay_t<decltype(body)>>(original);
		// One that is held still goes on telling how fast it came.
		if (const auto *state = first ? direct_state_of(*first) : nullptr) {
			body.set_linear_velocity(state->get_linear_velocity());
			body.set_angular_velocity(state->get_angular_velocity());
		}
	});
	// A script may have added children to the copy, after the others.
	for (int32_t i = MIN(original->get_child_count(), copy->get_child_count()) - 1; i >= 0; i--) {
		Node *part = original->get_child(i);
		Node *copied_part = copy->get_child(i);
		if (part->is_queued_for_deletion()) {
			memdelete(copied_part);
			continue;
		}
		if (Node *const *owner = copies.getptr(part->get_owner())) {
			copied_part->set_owner(*owner);
		}
		finish_parts(part, copied_part, copies);
	}
}

static bool is_gone(const Variant &value) {
	return value.get_type() == Variant::OBJECT && !object_in(value);
}

// A script may still hold a target that has died, and the engine crashes when it copies one.
static void forget_the_dead(Object *node, const StringName &property) {
	const Variant value = node->get(property);
	if (is_gone(value)) {
		node->set(property, Variant());
	} else if (value.get_type() == Variant::ARRAY) {
		Array list = value;
		for (int64_t i = 0; list.get_typed_builtin() == Variant::OBJECT && i < list.size(); i++) {
			if (is_gone(list[i])) {
				list.set(i, Variant());
			}
		}
	}
}

static void forget_the_dead_in(Node *branch) {
	each_in_branch(branch, [](Node *node) {
		for (const Variant &name : node->get_meta_list()) {
			forget_the_dead(node, "metadata/" + String(name));
		}
		if (Script *script = Object::cast_to<Script>(object_in(node->get_script()))) {
			for (const Variant &entry : script->get_script_property_list()) {
				const Dictionary property = entry;
				if (int64_t(property["usage"]) & PROPERTY_USAGE_STORAGE) {
					forget_the_dead(node, property["name"]);
				}
			}
		}
	});
}

// Node by node. By default the engine makes a new instance of the node's scene and takes each child for the original's
// at the same place, so that the wrong ones are alike once the original has lost one.
static Node *copy_branch(Node *original) {
	forget_the_dead_in(original);
	Node *copy = original->duplicate(Node::DUPLICATE_SIGNALS | Node::DUPLICATE_GROUPS | Node::DUPLICATE_SCRIPTS);
	if (copy) {
		CopiesByOriginal copies;
		finish_parts(original, copy, copies);
	}
	return copy;
}

static void make_copy(Work<TWDuplicateAction> &work, Node *original) {
	const HeldNode held(original);
	// The scripts in the branch run as their copies are made.
	Node *copy = copy_branch(original);
	if (!copy) {
		return;
	}
	if (!held.get() || !original->get_parent()) {
		return copy->queue_free();
	}
	with_2d_or_3d<Node2D, Node3D>(copy, [&](auto &placed) {
		const auto offset = as_vector_of(placed, work->offset);
		if (offset.is_finite()) {
			placed.set_position(as_vector_of(placed, original->get(TW_NAME("position"))) + offset);
		}
	});
	Variant first = made_from.known_of(original);
	if (const Node *owner = first.booleanize() ? nullptr : original->get_owner()) {
		first = Array::make(owner->get_scene_file_path(), String(owner->get_path_to(original)));
	}
	made_from.of(copy) = first;
	join_later(work.machine, original->get_parent(), copy, "Duplicate: add later", add_named_child);
	work.store(work->store_in, copy);
}

static void copy_node(Work<TWDuplicateAction> &work) {
	Node *original = work.node(work->node_path);
	if (!original || !original->get_parent()) {
		return TW_GIVE_UP(work, _warn_duplicate, original ? TOP_OF_THE_SCENE : NO_NODE, original);
	}
	const SceneTree *tree = work.tree();
	if (!tree) {
		return;
	}
	if (original == tree->get_current_scene()) {
		return TW_GIVE_UP(work, _warn_duplicate, TOP_OF_THE_SCENE, original);
	}
	const int64_t asked_for = copies_asked_for_in_this_frame();
	if (asked_for <= most_in_a_frame) {
		make_copy(work, original);
	} else if (asked_for == most_in_a_frame + 1) {
		TW_WARN(work, _warn_duplicate, TOO_MANY, original, most_in_a_frame);
	}
	work.finish();
}

TW_DESCRIBE(TWDuplicateAction) {
	kind.enter<copy_node>();

	TW_SETTING(node_path, "The node to copy. Leave empty for Self, the node this Machine works on.");
	TW_SETTING(offset, "How far from the original the copy appears. A 2D copy uses X and Y.").vector();
	TW_SETTING(store_in, "The variable the copy goes into, so later actions can use it. Empty stores nothing.");

	TW_METHOD(_warn_duplicate, "m", "index", "which", "original", "most", DEFVAL(Variant()), DEFVAL(0));
}
