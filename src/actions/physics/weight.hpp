#pragma once

#include "toolbox/nodes/claims.hpp"

namespace godot {

// What pulls on a body, for a rigid body and for a character, which has no gravity of its own: the motion step sees to
// it. All of it may be claimed.

// How strongly: 1 is usual. In the water nothing pulls, and it is the weight that a character has again on land.
extern const ClaimedQuality its_weight;
// Which way is up: a character's up direction, and for a rigid body 1 or -1.
extern const ClaimedQuality its_way_up;
// Whether a 2D character has its picture upside down.
extern const ClaimedQuality its_picture;
// Whether a character is in the water.
extern const ClaimedQuality its_swimming;

// The metadata that a character carries for as long as it is there.
const StringName &weight_out_of_water_key();

} // namespace godot
