#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// A node that is switched off is hidden, doesn't run, and touches nothing, and so is all that is under it, for as long
// as it is there. Any machine can switch it on again. A copy of it, also one that was saved with its scene, is off
// until it is switched on itself. Whoever hears of a change may free the node.

// By its own process mode, whatever it is kept running or held still by for a while.
bool is_switched_off(const Node *node);
// Whether somebody has switched it off, or what it is under. Scenery may have that process mode from the start.
bool is_put_aside(const Node *node);
// Whether it has no place to act from: it is put aside or outside the scene, or a body that is taken out of the physics
// as it is disabled. A pause is none of that.
bool is_out_of_play(const Node *node);

void switch_off(Node *node);
void switch_on(Node *node);

} // namespace godot
