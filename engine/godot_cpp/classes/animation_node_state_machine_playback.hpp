#pragma once

#include <animation/playhead.hpp>

#include <godot_cpp/classes/animation_node_state_machine.hpp>

namespace godot {

class AnimationTree;

// Where a tree stands in one state machine.
class AnimationNodeStateMachinePlayback : public Resource {
	GDCLASS(AnimationNodeStateMachinePlayback, Resource)

	friend class AnimationTree;

	using Transition = AnimationNodeStateMachine::Transition;

	// A state that plays. One that is a machine itself has a playback of its own.
	struct Playing {
		StringName state;
		Playhead head;
	};

	Playing current;
	Playing fading;
	double fade_time = 0.0;
	double fade_place = 0.0;
	std::vector<StringName> way;
	StringName start_asked;
	StringName travel_asked;
	bool reset_asked = true;
	bool running = false;

	// Plays on and says how long the state still takes.
	double play_on(AnimationTree &p_tree, const AnimationNodeStateMachine &p_machine, const String &p_path,
			Playing &r_playing, double p_delta, float p_weight);
	double step(AnimationTree &p_tree, const AnimationNodeStateMachine &p_machine, const String &p_path, double p_delta,
			float p_weight);
	void enter(AnimationTree &p_tree, const AnimationNodeStateMachine &p_machine, const String &p_path,
			const StringName &p_state, bool p_reset);
	void restart() { running = false; }
	void take_requests(AnimationTree &p_tree, const AnimationNodeStateMachine &p_machine, const String &p_path);
	std::vector<StringName> find_way(const AnimationNodeStateMachine &p_machine, const StringName &p_to) const;
	const Transition *find_next(const AnimationTree &p_tree, const AnimationNodeStateMachine &p_machine,
			const String &p_path, double p_time_left) const;

protected:
	static void _bind_methods();

public:
	// Along the transitions, with the next step of the tree; at once where none lead there.
	void travel(const StringName &p_to_node, bool p_reset_on_teleport = true);
	void start(const StringName &p_node, bool p_reset = true);
	StringName get_current_node() const { return current.state; }
};

} // namespace godot
