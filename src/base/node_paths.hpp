#pragma once

#include "carried.hpp"
#include "nodes.hpp"

namespace godot {

// Settings name nodes by their paths, and a path only leads to what is in the scene. A stand-in for a path names a node
// that isn't there yet, such as a copy that was just made, by its id. Null makes the one that stands for no node.
NodePath stand_in_path(const Node *node);
bool is_stand_in(const NodePath &path);
// Null when the path is no stand-in, or that of a node that is gone.
Node *node_behind(const NodePath &path);

inline Node *node_at(const Node *from, const NodePath &path) {
	Node *found = node_from_home(from, path);
	found = found ? found : from->get_node_or_null(path);
	return found ? found : node_behind(path);
}

// For a warning. A stand-in's own name would tell a game maker nothing.
String path_in_words(const NodePath &path);

} // namespace godot
