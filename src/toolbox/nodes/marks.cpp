#include "marks.hpp"

#include "base/beside.hpp"
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/nodes.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

using namespace godot;

const LookAtCopies *LookAtCopies::first = nullptr;

void LookAtCopies::begin() {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	if (!tree || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	tree->connect(
			TW_NAME("node_added"), late_call(tree, "Look at a copy", [](SceneTree *, const LateArguments &joined) {
				const HeldNode held(as_node(joined[0]));
				for (const LookAtCopies *one = first; one; one = one->next) {
					Node *node = held.get();
					if (node && node->has_meta(one->metadata.get())) {
						one->look(node);
					}
				}
			}));
}

// Nodes that are named.

// The names under which an object names a node that is watched.
static Beside<NameSet> naming;

void godot::name_on(Object *marked, const StringName &key, Node *named) {
	const auto take_off = [key, held = HeldNode(named)](Object *marked, const LateArguments &) {
		if (marked->has_meta(key) && object_in(marked->get_meta(key)) == held.get()) {
			marked->remove_meta(key);
		}
	};
	const auto put_back = [key, held = HeldNode(named)](Object *marked, const LateArguments &) {
		if (!marked->has_meta(key)) {
			marked->set_meta(key, held.get());
		}
	};
	naming.of(marked).insert(key);
	marked->set_meta(key, named);
	named->connect(TW_NAME("tree_exiting"), late_call(marked, "Mark: named node leaves", take_off));
	named->connect(TW_NAME("tree_entered"), late_call(marked, "Mark: named node returns", put_back));
}

static void watch_for_copy(Node *joined, const StringName &key) {
	const NameSet *watched = naming.find(joined);
	const Variant held = joined->get_meta(key);
	if ((watched && watched->has(key)) || held.get_type() != Variant::OBJECT) {
		return;
	}
	Node *named = as_node(held);
	if (named && named->is_inside_tree()) {
		name_on(joined, key, named);
	} else {
		joined->remove_meta(key);
	}
}

static const LookAtCopies with_maker(
		"tarnwick_made_by", [](Node *joined) { watch_for_copy(joined, TW_NAME("tarnwick_made_by")); });
static const LookAtCopies with_marks(
		"tarnwick_marks", [](Node *joined) { watch_for_copy(joined, TW_NAME("tarnwick_marks")); });
