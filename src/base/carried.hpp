#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// What somebody carries hangs under his hand, and has its home where it was taken from. Paths lead from there and to
// there all the while.

// The metadata with a record of how it was.
const StringName &carried_key();
inline bool is_carried(const Node *node) {
	return node->has_meta(carried_key());
}

// The parent that it was taken from. Null once that is gone.
Node *first_parent_of(const Node *carried);
// For a node that has got its record, and is still at home.
void note_carried(const Node *node);
// Where a path leads when everybody is at home.
Node *node_from_home(const Node *from, const NodePath &path);

} // namespace godot
