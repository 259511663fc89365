#pragma once

#include <godot_cpp/classes/environment.hpp>
#include <godot_cpp/classes/node.hpp>

namespace godot {

// An environment is held by a WorldEnvironment, or by a camera that has one for itself.

// The current 3D camera where the node is shown, if it has one.
Node *camera_with_environment(const Node *node);
// The holder's own copy, so that the project's file is never changed. Null for a holder without one.
Ref<Environment> own_environment_of(Node *holder);

} // namespace godot
