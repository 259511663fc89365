#pragma once

#include "machine/game_clock.hpp"

#include <godot_cpp/classes/node.hpp>

#include <memory>

namespace godot {

// Whoever moves a character by its place over a time has one of these meanwhile. By that velocity_of() knows how it
// walks: its own velocity, which scripts read, says nothing of it, and its place also changes on a lift.
class Stride {
public:
	struct Step {
		// Who moves one may go on with another.
		uint64_t body = 0;
		Vector3 velocity;
		// Of the longest so far. With an interval they differ.
		double seconds = 0;
		Stopwatch since;

		// Until the next is overdue: whoever takes them may be paused by himself.
		bool lasts(const Node &p_body) const {
			return p_body.get_instance_id() == body && velocity != Vector3() &&
					since.seconds() <= 2 * seconds + frame_seconds();
		}
	};

	// change_or_move_for_good() on the way to a goal, in a step of so many seconds. The last one may be a part of a
	// step, and says nothing of how fast it goes.
	void change(Object *p_object, const StringName &p_property, const Variant &p_value, const Variant &p_goal,
			double p_seconds) const;
	// For whoever has taken the step by himself.
	void note(Node *p_body, const Vector3 &p_way, double p_seconds) const;

private:
	std::shared_ptr<Step> last = std::make_shared<Step>();
};

} // namespace godot
