#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Whether the node works while the game is paused, by its own process mode or that of the nearest above it that has
// one.
bool runs_through_pause(const Node *node);

// A wait that outlives the state and the machine. It follows the time scale, and stands still in a pause unless the
// machine runs through it. The machine has to be in the tree.
void after_game_seconds(const Node *machine, double seconds, const Callable &then);

} // namespace godot
