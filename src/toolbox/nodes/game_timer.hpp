#pragma once

#include "machine/game_clock.hpp"

namespace godot {

// A wait that outlives the state and the machine. It follows the time scale, and stands still in a pause unless the
// machine runs through it. The machine has to be in the tree.
void after_game_seconds(const Node *machine, double seconds, const Callable &then);

} // namespace godot
