#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// A node that is switched off is hidden, doesn't run, and touches nothing. It carries a record of how it was before, so
// that any machine can switch it on again. Whoever hears of either change may free the node.

// By its own process mode, whatever it is kept running or held still by for a while.
bool is_switched_off(const Node *node);
void switch_off(Node *node);
void switch_on(Node *node);

// A copy comes with its original's records, which speak of the original's nodes. Makes them speak of its own, and
// enters it in the records of the nodes above the original.
void give_copy_its_own_records(Node *original, Node *copy);

} // namespace godot
