#pragma once

#include "base/physics_frame.hpp"
#include "kind/kind.hpp"
#include "toolbox/motion/body.hpp"
#include "toolbox/nodes/switched_off.hpp"

namespace godot {

// What jumping, dashing, climbing, swinging, swimming and driving have in common.

class CharacterAction : public PhysicsAction {
public:
	NodePath body_path;
};

// Seconds of a jump, at full gravity, on either side of its highest point. The walk floats for so long, and the jump
// is sized for it.
constexpr double top_of_a_jump = 0.15;
// A move of no time takes this long.
constexpr double an_instant = 0.0001;

// As with_character(), but one that has no place to move from is left alone.
template <typename F>
bool with_character_in_scene(Node *node, F then) {
	return with_character(node, [&](auto &body) {
		if (!is_out_of_play(&body)) {
			then(body);
		}
	});
}

// Whether a body is as high as its last move has left it, told where that began. Somebody may have put it elsewhere
// since. Others who push it aside, as in a crowd, leave it at its height.
template <typename Body>
bool is_as_high_as_it_went(const Body &body, const Variant &from) {
	constexpr real_t next_to_nothing = is_flat<Body> ? 0.1 : 0.005;
	const double seconds = is_physics_frame() ? body.get_physics_process_delta_time() : body.get_process_delta_time();
	const VectorOf<Body> went = body.get_real_velocity() * real_t(seconds);
	const VectorOf<Body> aside = body.get_global_position() - as_vector_of(body, from) - went;
	return Math::abs(aside.dot(body.get_up_direction())) < next_to_nothing;
}

// For an event in the middle of a move. False when whoever heard it has left the state or taken the body away.
template <typename T>
bool send_and_go_on(const Work<T> &work, const StringName &event, const Node &body) {
	const uint64_t id = body.get_instance_id();
	return is_empty(event) || (work.send(event) && ObjectDB::get_instance(id) && body.is_inside_tree());
}

// An update of what takes a character along a way of its own. It begins in the first, as a body can't be asked before,
// and keeps what it has begun. False without a character.
template <typename T, typename Begin, typename GoOn>
bool move_by_itself(const Work<T> &work, Begin begin, GoOn go_on) {
	return work.machine->is_finished(work.index) || with_character(work.node(work->body_path), [&](auto &body) {
		if (!body.is_inside_tree()) {
			// It may never come back.
			work.finish();
		} else if (!holds_nothing(work.kept()) || begin(body)) {
			go_on(body);
		}
	});
}

// For warnings.
inline String name_or_nothing(const Node *node) {
	return node ? String(node->get_name()) : String("nothing");
}

} // namespace godot
