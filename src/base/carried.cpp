#include "carried.hpp"

#include "beside.hpp"
#include "name.hpp"
#include "nodes.hpp"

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
	// The engine gives it another one where the hand holds its namesake.
	StringName name;

	bool is_from(const Node *parent) const {
		const Node *own = node.get();
		return own && is_carried(own) && first_parent_of(own) == parent;
	}
};

// By their first parents.
Beside<std::vector<Away>> away;

Node *parent_at_home(const Node *node) {
	return is_carried(node) ? first_parent_of(node) : node->get_parent();
}

Node *child_at_home(const Node *parent, const StringName &name) {
	if (Node *child = parent->get_node_or_null(String(name))) {
		return child;
	}
	const std::vector<Away> *children = away.find(parent);
	for (size_t i = 0; children && i < children->size(); i++) {
		const Away &child = (*children)[i];
		if (is_same(child.name, name) && child.is_from(parent)) {
			return child.node.get();
		}
	}
	return nullptr;
}

} // namespace

void godot::note_carried(const Node *node) {
	const Node *parent = first_parent_of(node);
	std::vector<Away> &children = away.of(parent);
	const auto is_back = [parent](const Away &child) { return !child.is_from(parent); };
	children.erase(std::remove_if(children.begin(), children.end(), is_back), children.end());
	children.push_back({ HeldNode(node), node->get_name() });
}

Node *godot::node_from_home(const Node *from, const NodePath &path) {
	if (away.is_empty() || !from->is_inside_tree()) {
		return nullptr;
	}
	Node *at = path.is_absolute() ? nullptr : const_cast<Node *>(from);
	for (int64_t i = 0; i < path.get_name_count(); i++) {
		const StringName name = path.get_name(i);
		if (!at) {
			at = from->get_node_or_null("/" + String(name));
		} else if (is_same(name, TW_NAME(".."))) {
			at = parent_at_home(at);
		} else if (!is_same(name, TW_NAME("."))) {
			at = child_at_home(at, name);
		}
		if (!at) {
			return nullptr;
		}
	}
	return at;
}
