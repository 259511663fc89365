#pragma once

#include "dimensions.hpp"
#include "find_node.hpp"

#include <godot_cpp/classes/animated_sprite2d.hpp>
#include <godot_cpp/classes/animated_sprite3d.hpp>
#include <godot_cpp/classes/animation_player.hpp>

namespace godot {

// What plays animations by name: an AnimationPlayer, or an animated sprite in 2D or 3D.

// Calls `then` with a node as the animated sprite that it is. False for any other node, and for none.
template <typename F>
bool with_animated_sprite(Object *node, F then) {
	return with_2d_or_3d<AnimatedSprite2D, AnimatedSprite3D>(node, then);
}

inline bool is_animated_sprite(const Node *node) {
	return as_class<AnimatedSprite2D>(node) || as_class<AnimatedSprite3D>(node);
}

// The node that a setting names, whatever it is. When that names none, the machine's own node or the first of its
// children that is such a sprite.
template <typename Asker>
Node *find_sprite(const Asker &asker, const NodePath &path, bool (*is_sprite)(const Node *) = is_animated_sprite) {
	Node *node = asker.node(path);
	return !node || !path.is_empty() || is_sprite(node) ? node : first_child(node, is_sprite);
}

// The animation that a variable names, whatever it holds.
StringName as_name(const Variant &value);

// The engine forgets how fast and which way an animation was played once it is paused, so the node is made to remember.
void keep_paused_speed(Node *player, double playing_speed, double speed_scale);
// 1 for a node that something else has paused. It forgets it then.
float take_paused_speed(Node *player);
bool has_paused_speed(const Node *player);
// For whoever starts an animation: what an earlier one was paused at is nothing to it.
void forget_paused_speed(Node *player);

// Of a clip that stands still: whether it has come to the end it was played toward, or was stopped. Otherwise it is
// only held, as by a hit stop.
bool is_over(const AnimationPlayer &player, bool backwards);

template <typename Player>
void pause_keeping_speed(Player &player) {
	if (player.is_playing()) {
		keep_paused_speed(&player, player.get_playing_speed(), player.get_speed_scale());
	}
	player.pause();
}

} // namespace godot
