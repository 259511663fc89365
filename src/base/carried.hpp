#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// What somebody carries hangs under his hand, and has its home where it was taken from. Paths lead from there and to
// there all the while.

// The metadata with a record of how it was.
const StringName &carried_key();
bool is_carried(const Node *node);

// The parent that it was taken from. Null once that is gone.
Node *first_parent_of(const Node *carried);
// Whoever frees a carrier doesn't mean what he holds, unless its home goes, too. This is what is let go and has the
// node in it, or is the node; else null.
Node *let_go_with(Node *node);
// For a node that has got its record, and still has the name from home.
void note_carried(const Node *node);
// For one that is back. The hand may have held its namesake, and the engine given it another name.
void note_back(Node *node);

// For one that his own machine is about to move elsewhere for good. What it does after that goes by paths from where he
// was, so these lead from there until the frame ends.
void note_leaving(const Node *node);

// Where a path leads when everybody is at home. Null for one that only leads up, which tells who carries it, and when
// nobody is away.
Node *node_from_home(const Node *from, const NodePath &path);

} // namespace godot
