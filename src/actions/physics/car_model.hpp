#pragma once

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

// A 3D arcade car has no wheels that the engine knows of. These make its models look driven.

// The angle of the front wheels a moment later: from straight ahead to full lock takes a quarter of a second. Steering
// is from -1 for left to 1 for right.
double steered(double angle, double steering, double full_lock_degrees, double delta);

// Rolls the nodes under the car that are named like wheels, and steers those ahead of their middle.
void turn_wheel_models(Node3D &car, double speed, double steering, double full_lock_degrees, double delta);

// Tilts the model as a body does on its springs, by how hard the car speeds up and corners, in metres a second each
// second.
void lean_body_model(Node3D &car, Node3D &model, double surge, double cornering, double most_degrees, double delta);

} // namespace godot
