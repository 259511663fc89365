#pragma once

#include "machine/game_clock.hpp"

namespace godot {

// A wait that outlives the state and the machine. It follows the time scale, and stands still in a pause unless the
// machine runs through it. The machine has to be in the tree.
void after_game_seconds(const Node *machine, double seconds, const Callable &then);
// The same for what the machine has done to a node for so long. It ends with a Wait of the same length, and stands
// still while the node is switched off. No machine has done what was saved. This is the id of the tween that counts.
uint64_t after_seconds_of(Node *node, TWMachineBase *machine, double seconds, const Callable &then);

} // namespace godot
