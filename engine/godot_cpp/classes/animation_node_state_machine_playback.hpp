#pragma once

#include <animation/playhead.hpp>

#include <godot_cpp/classes/animation_node_state_machine.hpp>

namespace godot {

class AnimationTree;

// Where a tree stands in one state machine.
class AnimationNodeStateMachinePlayback : public Resource {
	GDCLASS(AnimationNodeStateMachinePlayback, Resource)

	using Transition = AnimationNodeStateMachine::Transition;

public:
	// The tree, the machine in it, and where the tree keeps what belongs to it.
	struct Place {
		const AnimationTree &tree;
		const AnimationNodeStateMachine &machine;
		String path;
	};

private:
	StringName current;
	// The state before, while it gives way.
	StringName fading;
	double fade_time = 0.0;
	double fade_place = 0.0;
	// Of the states that are clips; a machine inside this one has a playback of its own.
	HashMap<StringName, Playhead> heads;
	// Where it travels through.
	std::vector<StringName> way;
	StringName start_asked;
	StringName travel_asked;
	bool resets = true;
	bool running = false;

	void take_requests(const Place &p_where);
	void enter(const Place &p_where, const StringName &p_state, bool p_reset);
	double advance_state(const Place &p_where, const StringName &p_state, double p_delta);
	std::vector<StringName> find_way(const AnimationNodeStateMachine &p_machine, const StringName &p_to) const;
	const Transition *find_next(const Place &p_where, double p_time_left) const;

protected:
	static void _bind_methods();

public:
	// Along the transitions, with the next step of the tree; at once where none lead there.
	void travel(const StringName &p_to_node, bool p_reset_on_teleport = true);
	void start(const StringName &p_node, bool p_reset = true);
	StringName get_current_node() const { return current; }

	// For the tree. Plays on, and says how long the state still takes.
	double advance(const Place &p_where, double p_delta);
	void collect(const Place &p_where, float p_weight, std::vector<AnimationMoment> &r_moments) const;
};

} // namespace godot
