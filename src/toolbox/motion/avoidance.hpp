#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// A body that avoids others moves by what its navigation agent makes of the velocity it wants, as soon as it answers.
// One that is walked at intervals slides several times for each answer.
void ask_the_agent(Node *agent, Node *body, int32_t slides);

} // namespace godot
