#pragma once

#include <godot_cpp/classes/animation_node_state_machine_playback.hpp>
#include <godot_cpp/classes/animation_tree.hpp>

namespace godot {

// Where a tree stands in the state machine of that name, which may be a path: "Locomotion/Ground". Null without one.
AnimationNodeStateMachinePlayback *inner_playback(const AnimationTree &tree, const StringName &state_machine);
// The same, or else in the state machine that is its root. Null for no tree too.
AnimationNodeStateMachinePlayback *find_playback(const AnimationTree *tree, const StringName &state_machine);

// A state in a grouped state machine is named from the one above: "Locomotion/Run".
bool is_in_state(const AnimationTree &tree, const StringName &state_machine, const StringName &state);

// The active tree that decides what a player shows, among the nodes under the player's parent.
AnimationTree *tree_playing(const Node *player);

} // namespace godot
