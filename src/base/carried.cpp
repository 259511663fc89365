/*
 * Resolves node paths as if carried nodes still hung under the parent they were taken from.
 * note_carried() and note_back() keep the list of those away, and note_leaving() holds former
 * parents until a deferred call clears them. node_from_home() walks a path name by name through
 * both; where it gives null, node_at() asks the engine instead.
 */
#include "carried.hpp"

#include "known_paths.hpp"
#include "lasting.hpp"
#include "name.hpp"
#include "nodes.hpp"

#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

const StringName &godot::carried_key() {
	return TW_NAME("tarnwick_carried");
}

Node *godot::first_parent_of(const Node *carried) {
	const Dictionary record = carried->get_meta(carried_key(), Dictionary());
	return as_node(record.get(TW_NAME("parent"), Variant()));
}

namespace {

struct Away {
	HeldNode node;
	StringName name;
};

Lasting<std::vector<Away>> away;
// Those who have left for good in this frame, and the parent that each had before.
Lasting<HashMap<uint64_t, HeldNode>> left;

bool is_anybody_away() {
	return !away.get().empty();
}

Node *parent_at_home(const Node *node, bool may_be_carried = true) {
	const HeldNode *before = left.get().getptr(node->get_instance_id());
	// The carried record wins over a parent noted in this frame, and that over the present one. A
	// noted parent that is gone gives null.
	return may_be_carried && is_carried(node) ? first_parent_of(node) : before ? before->get() : node->get_parent();
}

// Its own child comes before one that it only carries.
Node *child_at_home(const Node *parent, const StringName &name) {
	Node *here = parent->get_node_or_null(String(name));
	if (here && parent_at_home(here) == parent) {
		return here;
	}
	// Compared by the name from home, as the node may have another one in the hand.
	for (const Away &child : away.get()) {
		Node *node = is_same(child.name, name) ? child.node.get() : nullptr;
		if (node && first_parent_of(node) == parent) {
			return node;
		}
	}
	return here;
}

bool names_something(const NodePath &path) {
	// "../Door" names something, "../.." doesn't. An empty path gives -1, and get_name() isn't
	// asked.
	const int64_t last = path.get_name_count() - 1;
	const StringName name = last < 0 ? StringName() : path.get_name(last);
	return last >= 0 && !is_same(name, TW_NAME("..")) && !is_same(name, TW_NAME("."));
}

} // namespace

bool godot::is_carried(const Node *node) {
	return is_anybody_away() && node->has_meta(carried_key());
}

// What hangs in the hand of somebody who is carried himself goes with him.
Node *godot::let_go_with(Node *node) {
	Node *dropped = nullptr;
	// Climbs until it meets a node queued for deletion; the outermost carried one passed on the
	// way wins. Running out of parents means nothing above is being freed, hence null.
	while (node && is_anybody_away() && !node->is_queued_for_deletion()) {
		if (is_carried(node) && !is_being_removed(first_parent_of(node))) {
			dropped = node;
		}
		node = node->get_parent();
	}
	return node ? dropped : nullptr;
}

void godot::note_carried(const Node *node) {
	std::vector<Away> &all = away.get();
	all.erase(std::remove_if(all.begin(), all.end(), [](const Away &one) { return !one.node.get(); }), all.end());
	all.push_back({ HeldNode(node), node->get_name() });
}

void godot::note_back(Node *node) {
	std::vector<Away> &all = away.get();
	const auto own = std::find_if(all.begin(), all.end(), [=](const Away &one) { return one.node.get() == node; });
	if (own == all.end()) {
		return;
	}
	// Copied first, because erase() invalidates the iterator.
	const StringName name = own->name;
	all.erase(own);
	if (!is_same(name, node->get_name()) && !node->get_parent()->has_node(String(name))) {
		node->set_name(name);
	}
}

static void forget_those_who_left() {
	left.get().clear();
	// Nodes found by way of the old parents would otherwise still be served from the cache.
	KnownPaths::forget();
}

void godot::note_leaving(const Node *node) {
	// The right side is evaluated first, so a second move in the same frame finds the earlier
	// entry and keeps the first parent.
	left.get()[node->get_instance_id()] = HeldNode(parent_at_home(node, false));
	callable_mp_static(&forget_those_who_left).call_deferred();
}

Node *godot::node_from_home(const Node *from, const NodePath &path) {
	const bool leads_home = is_anybody_away() && names_something(path);
	if ((!leads_home && left.get().is_empty()) || !from->is_inside_tree()) {
		return nullptr;
	}
	// An absolute path starts from null, so its first name is looked up at the top: "/root/Level"
	// begins with "/root".
	Node *at = path.is_absolute() ? nullptr : const_cast<Node *>(from);
	for (int64_t i = 0; i < path.get_name_count(); i++) {
		const StringName name = path.get_name(i);
		if (!at) {
			at = from->get_node_or_null("/" + String(name));
		} else if (is_same(name, TW_NAME(".."))) {
			at = parent_at_home(at, leads_home);
		} else if (!is_same(name, TW_NAME("."))) {
			at = child_at_home(at, name);
		}
		if (!at) {
			return nullptr;
		}
	}
	return at;
}
