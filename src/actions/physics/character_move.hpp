#pragma once

#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/nodes/switched_off.hpp"

namespace godot {

// What jumping, dashing, climbing, swinging, swimming and driving have in common.

// Seconds of a jump, at full gravity, on either side of its highest point. The walk floats for so long, and the jump
// is sized for it.
constexpr double top_of_a_jump = 0.15;
// A move of no time takes this long.
constexpr double an_instant = 0.0001;

// As with_character(), but one that is outside the scene or switched off is left alone: it has no place to move from.
template <typename F>
bool with_character_in_scene(Node *node, F then) {
	return with_character(node, [&](auto &body) {
		if (body.is_inside_tree() && !is_out_of_play(&body)) {
			then(body);
		}
	});
}

// For an event in the middle of a move. False when whoever heard it has left the state or taken the body away.
template <typename T>
bool send_and_go_on(const Work<T> &work, const StringName &event, const Node &body) {
	const uint64_t id = body.get_instance_id();
	return is_empty(event) || (work.send(event) && ObjectDB::get_instance(id) && body.is_inside_tree());
}

// For warnings.
inline String name_or_nothing(const Node *node) {
	return node ? String(node->get_name()) : String("nothing");
}

} // namespace godot
