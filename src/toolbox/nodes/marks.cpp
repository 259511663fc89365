/*
 * Remembers beside marked things what their metadata can't tell: for whom they were marked, and
 * which of them name a node. name_on() writes the node into the metadata and enters it in
 * `named_by`, from where the node's own signals take it off and put it back. LookAtCopies::begin()
 * listens for nodes that join the tree, and through it watch_for_copy() enters or drops names that
 * came with a copy.
 */
#include "marks.hpp"

#include "base/beside.hpp"
#include "base/late_call.hpp"
#include "base/nodes.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

void LookAtCopies::begin() {
	SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop());
	if (!tree || Engine::get_singleton()->is_editor_hint()) {
		return;
	}
	tree->connect(
			TW_NAME("node_added"), late_call(tree, "Look at a copy", [](SceneTree *, const LateArguments &joined) {
				const HeldNode held(as_node(joined[0]));
				each([&](const LookAtCopies &one) {
					// Asked for anew each time, since an earlier look may have freed the node.
					Node *node = held.get();
					const StringName &metadata = one.metadata.get();
					if (node && (is_empty(metadata) || node->has_meta(metadata))) {
						one.look(node);
					}
				});
			}));
}

// By their ids.
static Beside<uint64_t> owners;

void godot::mark_for(const Object *owner, Object *marked, const StringName &key) {
	// One owner for each object, whatever the key, so a later mark replaces the earlier owner.
	owners.of(marked) = owner->get_instance_id();
	marked->set_meta(key, true);
}

bool godot::is_marked_for(const Object *owner, const Object *marked, const StringName &key) {
	const uint64_t *known = marked->has_meta(key) ? owners.find(marked) : nullptr;
	return known && *known == owner->get_instance_id();
}

// Nodes that are named.

namespace {

struct Naming {
	uint64_t marked;
	StringName key;

	Object *object() const { return ObjectDB::get_instance(marked); }
};

// Of a node that is named, by whom. A tower is named by every shot that it has ever fired.
Beside<std::vector<Naming>> named_by;

} // namespace

static void take_off(Node *named, const LateArguments &) {
	for (const Naming &one : std::vector<Naming>(named_by.of(named))) {
		Object *marked = one.object();
		// Another node may have been put there since, and that one stays.
		if (marked && marked->has_meta(one.key) && object_in(marked->get_meta(one.key)) == named) {
			marked->remove_meta(one.key);
		}
	}
}

static void put_back(Node *named, const LateArguments &) {
	for (const Naming &one : std::vector<Naming>(named_by.of(named))) {
		Object *marked = one.object();
		if (marked && !marked->has_meta(one.key)) {
			marked->set_meta(one.key, named);
		}
	}
}

void godot::name_on(Object *marked, const StringName &key, Node *named) {
	marked->set_meta(key, named);
	// Asked before of() makes the list, so the signals are connected once for each named node.
	if (!named_by.find(named)) {
		named->connect(TW_NAME("tree_exiting"), late_call(named, "Mark: named node leaves", take_off));
		named->connect(TW_NAME("tree_entered"), late_call(named, "Mark: named node returns", put_back));
	}
	std::vector<Naming> &all = named_by.of(named);
	// Entries whose object is gone are swept out only when the list is full. With 4 that are all
	// alive it then makes room for 12, so sweeps become rarer as it grows.
	if (all.size() == all.capacity()) {
		all.erase(std::remove_if(all.begin(), all.end(), [](const Naming &one) { return !one.object(); }), all.end());
		all.reserve(2 * all.size() + 4);
	}
	all.push_back({ marked->get_instance_id(), key });
}

static bool is_known_to_name(const Object *marked, const StringName &key, const Node *named) {
	const std::vector<Naming> *all = named_by.find(named);
	const uint64_t id = marked->get_instance_id();
	// It was mostly the last one that was made.
	return all && std::any_of(all->rbegin(), all->rend(), [&](const Naming &one) {
		return one.marked == id && is_same(one.key, key);
	});
}

static void watch_for_copy(Node *joined, const StringName &key) {
	const Variant held = joined->get_meta(key);
	Node *named = as_node(held);
	// A name that name_on() made is known and stays, and so does a value that is no object. What
	// is left came with the node: it is entered while the named node is in the tree, and taken off
	// otherwise.
	if (held.get_type() != Variant::OBJECT || (named && is_known_to_name(joined, key, named))) {
		return;
	}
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
