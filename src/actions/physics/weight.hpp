#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// How strongly the motion step pulls on a character: 1 is usual. In the water nothing pulls, and the weight is the one
// that it has again when it gets out.

double weight_of(const Node &body);
void set_weight(Node &body, double weight);
// As set_weight(), but a usual one leaves no trace on the body.
void restore_weight(Node &body, double weight);

void set_afloat(Node &body, bool afloat);
// The metadata that a body carries for as long as it is afloat.
const StringName &weight_out_of_water_key();

} // namespace godot
