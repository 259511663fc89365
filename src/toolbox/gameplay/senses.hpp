#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// What a character sees and hears is up to its Perception node: the first of its children that runs the add-on's
// script for it. Null for a character without one.
Node *perception_of(const Node *character);

// What a Perception node's character is dealing with, whether it sees it now or remembers it.
Node *noticed_by(const Node *perception);

} // namespace godot
