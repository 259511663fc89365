#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// While somebody talks the player stands still, and a pointer that was hidden is shown for the answers. What is to be
// put back lies in the slot's memory.

// One that is disabled already is somebody else's to let go.
void hold_player(Node *player, Dictionary &memory);
// Does nothing when nobody is held.
void let_player_go(Dictionary &memory);

} // namespace godot
