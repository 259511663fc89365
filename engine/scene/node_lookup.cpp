// Finding one node from another: paths, names, classes, groups, the order of the tree.

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/script.hpp>

#include <algorithm>

namespace godot {

// Climbs to the node without a parent: the tree's root, or outside the tree the head of the loose
// branch, which can be this node itself.
const Node *Node::top() const {
	const Node *node = this;
	while (node->parent) {
		node = node->parent;
	}
	return node;
}

bool Node::is_ancestor_of(Node *p_node) const {
	ERR_FAIL_NULL_V(p_node, false);
	// Inside the tree a node passes for its own ancestor.
	for (const Node *node = tree ? p_node : p_node->parent; node; node = node->parent) {
		if (node == this) {
			return true;
		}
	}
	return false;
}

// Later in the tree: what stands above it, or comes before it among the children of the same node, is smaller.
bool Node::is_greater_than(Node *p_node) const {
	// Both nodes are brought to the same depth, then climb together until they are siblings, whose
	// `index` decides. A node at depth 3 below the first child, set against the second child at
	// depth 2, climbs one step to the first child; the second child has the larger index and is
	// greater.
	ERR_FAIL_NULL_V(p_node, false);
	ERR_FAIL_COND_V(depth < 0 || p_node->depth < 0, false);
	const Node *mine = this;
	const Node *other = p_node;
	while (mine->depth > other->depth) {
		mine = mine->parent;
	}
	while (other->depth > mine->depth) {
		other = other->parent;
	}
	// Meeting here means that one stands above the other, so the deeper one comes later. Compared
	// with itself a node gives false, which keeps this usable as a strict order.
	if (mine == other) {
		return depth > p_node->depth;
	}
	while (mine->parent != other->parent) {
		mine = mine->parent;
		other = other->parent;
	}
	return mine->index > other->index;
}

// Paths.

Node *Node::get_node_internal(const NodePath &p_path) const {
	// The lookup that complains: get_node_or_null() does the search, and this adds an error naming
	// the path and where it started.
	Node *node = get_node_or_null(p_path);
	if (!node) {
		// get_path() would itself fail outside the tree, so there the message falls back on the
		// name, or on the class of a nameless node.
		const String asked = tree ? String(get_path()) : (name.is_empty() ? get_class() : String(name));
		ERR_FAIL_V_MSG(nullptr,
				vformat(p_path.is_absolute() ? "Node not found: \"%s\" (absolute path attempted from \"%s\")."
											 : "Node not found: \"%s\" (relative to \"%s\").",
						p_path, asked));
	}
	return node;
}

Node *Node::get_node_or_null(const NodePath &p_path) const {
	if (p_path.is_empty()) {
		return nullptr;
	}
	ERR_FAIL_COND_V_MSG(!tree && p_path.is_absolute(), nullptr,
			"Can't use get_node() with absolute paths from outside the active scene tree.");
	// A null `node` marks an absolute path whose first step is still to come. That step has to be
	// the name of the topmost node: "/root/Door" compares "root" with top() and then asks it for
	// the child "Door".
	const Node *node = p_path.is_absolute() ? nullptr : this;
	for (const StringName &step : p_path.names()) {
		if (!node) {
			node = top();
			if (step != node->name) {
				return nullptr;
			}
		} else if (step == SNAME("..")) {
			node = node->parent;
		} else if (step != SNAME(".")) {
			node = node->child_named(step);
		}
		// Stopping here on a missing child, or on ".." above the topmost node, also keeps the null
		// start of an absolute path from coming up a second time.
		if (!node) {
			return nullptr;
		}
	}
	return const_cast<Node *>(node);
}

const Node *Node::child_named(const StringName &p_name) const {
	if (Node *const *child = child_names.getptr(p_name)) {
		return *child;
	}
	// "%Door" is looked for in the scene that this node is the root of, then in the one it belongs to.
	Node *const *unique = unique_names.getptr(p_name);
	if (!unique && owner) {
		unique = owner->unique_names.getptr(p_name);
	}
	return unique ? *unique : nullptr;
}

NodePath Node::get_path() const {
	ERR_FAIL_NULL_V_MSG(tree, NodePath(), "Cannot get path of node as it is not in a scene tree.");
	// Gathered from this node upwards, so Door, Main, root has to be turned round to give
	// "/root/Main/Door".
	std::vector<StringName> names;
	for (const Node *node = this; node; node = node->parent) {
		names.push_back(node->name);
	}
	std::reverse(names.begin(), names.end());
	return NodePath(names, {}, true);
}

NodePath Node::get_path_to(Node *p_node, bool p_use_unique_path) const {
	ERR_FAIL_NULL_V(p_node, NodePath());
	// With the same topmost node a common ancestor is certain to exist, so the climb below cannot
	// run past it.
	ERR_FAIL_COND_V(top() != p_node->top(), NodePath());
	if (this == p_node) {
		return NodePath(".");
	}
	// The nearest node that is the target or stands above it. The target is compared separately
	// because outside the tree is_ancestor_of() is false for a node and itself.
	const Node *common = this;
	while (common != p_node && !common->is_ancestor_of(p_node)) {
		common = common->parent;
	}
	const auto is_unique = [this](const Node *node) { return node->unique_name_in_owner && node->owner == owner; };
	const auto unique = [](const Node *node) { return StringName("%" + String(node->name)); };

	// From the end backwards: down from the common parent, then up to it.
	std::vector<StringName> names;
	for (const Node *node = p_node; node != common; node = node->parent) {
		// A unique name is found directly, so the way up and everything above that node can be
		// left out: Knob below the unique Door gives "%Door/Knob".
		if (p_use_unique_path && is_unique(node)) {
			names.push_back(unique(node));
			return NodePath({ names.rbegin(), names.rend() }, {}, false);
		}
		names.push_back(node->name);
	}
	size_t up = 0;
	const Node *named = nullptr;
	// The unique node nearest to the common one wins, and the steps are counted from there. If U
	// is unique and a child of the common node, the path to its sibling C is "%U/../C", however
	// deep this node stands below U.
	for (const Node *node = this; node != common; node = node->parent) {
		if (p_use_unique_path && is_unique(node)) {
			named = node;
			up = 0;
		}
		up++;
	}
	names.insert(names.end(), up, SNAME(".."));
	if (named) {
		names.push_back(unique(named));
	}
	return NodePath({ names.rbegin(), names.rend() }, {}, false);
}

// Patterns and classes.

static bool has_class(const Node *p_node, const String &p_type) {
	if (p_node->is_class(p_type)) {
		return true;
	}
	// Script classes are unknown to is_class(), so the chain of base scripts is followed, and
	// either the global name or the path of a script may match.
	for (Ref<Script> script = p_node->get_script(); script.is_valid(); script = script->get_base_script()) {
		if (script->get_global_name() == p_type || script->get_path() == p_type) {
			return true;
		}
	}
	return false;
}

Node *Node::find_child(const String &p_pattern, bool p_recursive, bool p_owned) const {
	ERR_FAIL_COND_V(p_pattern.is_empty(), nullptr);
	close_gaps();
	// Depth first: the whole branch of one child is searched before its next sibling. With
	// `p_owned` a child without an owner is passed over together with its branch.
	for (Node *child : children) {
		if (!child || (p_owned && !child->owner)) {
			continue;
		}
		if (String(child->name).match(p_pattern)) {
			return child;
		}
		if (Node *found = p_recursive ? child->find_child(p_pattern, true, p_owned) : nullptr) {
			return found;
		}
	}
	return nullptr;
}

void Node::collect_children(const String &p_pattern, const String &p_type, bool p_recursive, bool p_owned,
		TypedArray<Node> &r_found) const {
	// A match is added before its descendants, so the result is in tree order. An empty pattern or
	// type lets every name or class through; find_children() refuses both being empty.
	for (Node *child : children) {
		if (!child || (p_owned && !child->owner)) {
			continue;
		}
		if ((p_pattern.is_empty() || String(child->name).match(p_pattern)) &&
				(p_type.is_empty() || has_class(child, p_type))) {
			r_found.push_back(child);
		}
		if (p_recursive) {
			child->collect_children(p_pattern, p_type, true, p_owned, r_found);
		}
	}
}

TypedArray<Node> Node::find_children(
		const String &p_pattern, const String &p_type, bool p_recursive, bool p_owned) const {
	TypedArray<Node> found;
	ERR_FAIL_COND_V(p_pattern.is_empty() && p_type.is_empty(), found);
	collect_children(p_pattern, p_type, p_recursive, p_owned, found);
	return found;
}

// Groups.

const Node::Membership *Node::find_group(const StringName &p_group) const {
	for (const Membership &membership : groups) {
		if (membership.group == p_group) {
			return &membership;
		}
	}
	return nullptr;
}

void Node::add_to_group(const StringName &p_group, bool p_persistent) {
	ERR_FAIL_COND(p_group.is_empty());
	// Joining again changes nothing, not even whether the membership is persistent.
	if (is_in_group(p_group)) {
		return;
	}
	// Stored first, because the list writes the node's position into the `place` of the stored
	// membership. Outside the tree there is no list to join yet.
	groups.push_back({ p_group, p_persistent });
	if (tree) {
		tree->group_list(p_group).add(this, groups.back().place);
	}
}

void Node::remove_from_group(const StringName &p_group) {
	for (auto at = groups.begin(); at != groups.end(); ++at) {
		if (at->group == p_group) {
			// The list needs `place` to find the entry, so the node leaves it before the
			// membership is erased.
			if (tree) {
				tree->group_list(p_group).remove(at->place);
			}
			groups.erase(at);
			return;
		}
	}
}

TypedArray<StringName> Node::get_groups() const {
	TypedArray<StringName> names;
	for (const Membership &membership : groups) {
		names.push_back(membership.group);
	}
	return names;
}

bool Node::is_in_persistent_group(const StringName &p_group) const {
	const Membership *membership = find_group(p_group);
	return membership && membership->persistent;
}

} // namespace godot
