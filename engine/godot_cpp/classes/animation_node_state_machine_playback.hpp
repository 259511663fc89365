#pragma once

#include <godot_cpp/classes/animation_node_state_machine.hpp>

namespace godot {

// Where a tree stands in one state machine.
class AnimationNodeStateMachinePlayback : public Resource {
	GDCLASS(AnimationNodeStateMachinePlayback, Resource)

	using Transition = AnimationNodeStateMachine::Transition;

public:
	// The machine, and where it stands in the tree.
	struct Place {
		const TreePart &part;
		const AnimationNodeStateMachine &machine;

		TreePart state(const StringName &p_name) const { return part.inner(p_name, machine.get_node(p_name).ptr()); }
	};

private:
	StringName current = "Start";
	// The state before, while it gives way.
	StringName fading;
	double fade_time = 0.0;
	double fade_place = 0.0;
	// Where it travels through.
	std::vector<StringName> way;
	StringName start_asked;
	StringName travel_asked;
	bool resets = true;
	bool running = false;

	void take_requests(const Place &p_where);
	void enter(const Place &p_where, const StringName &p_state, bool p_reset);
	std::vector<StringName> find_way(const AnimationNodeStateMachine &p_machine, const StringName &p_to) const;
	const Transition *find_next(const Place &p_where, double p_time_left) const;

protected:
	static void _bind_methods();

public:
	// Along the transitions, with the next step of the tree; at once where none lead there.
	void travel(const StringName &p_to_node, bool p_reset_on_teleport = true);
	void start(const StringName &p_node, bool p_reset = true);
	StringName get_current_node() const { return current; }

	// For the tree.
	void rewind() { running = false; }
	void advance(const Place &p_where, double p_delta);
	void collect(const Place &p_where, float p_weight, std::vector<AnimationMoment> &r_moments) const;
};

} // namespace godot
