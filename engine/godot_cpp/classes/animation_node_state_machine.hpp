/*
 * Describes a state machine: its states, where they lie, and the transitions between them. Where a
 * tree stands in it is kept by AnimationNodeStateMachinePlayback, which reads the machine through
 * a Place. The play methods are const and get the TreePart they work for, so playing leaves the
 * description as it is.
 */
#pragma once

#include <godot_cpp/classes/animation_node_state_machine_transition.hpp>
#include <godot_cpp/classes/animation_root_node.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/vector2.hpp>

#include <vector>

namespace godot {

class AnimationNodeStateMachine : public AnimationRootNode {
	GDCLASS(AnimationNodeStateMachine, AnimationRootNode)

public:
	enum StateMachineType : int {
		STATE_MACHINE_TYPE_ROOT = 0,
		STATE_MACHINE_TYPE_NESTED = 1,
		STATE_MACHINE_TYPE_GROUPED = 2,
	};

	// States are joined by name and not by pointer, so from and to have to match keys of the
	// states for the transition to lead anywhere.
	struct Transition {
		using How = AnimationNodeStateMachineTransition;

		StringName from;
		StringName to;
		Ref<How> how;
	};

private:
	// Start and End have no node.
	struct State {
		Ref<AnimationNode> node;
		Vector2 position;
	};

	HashMap<StringName, State> states;
	std::vector<Transition> transitions;
	// A grouped one is played here as a nested one is.
	StateMachineType type = STATE_MACHINE_TYPE_ROOT;

	// Transitions are exchanged as one Array, apart from the states.
	void set_transitions(const Array &p_transitions);
	Array get_transitions_as_saved() const;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	void set_state_machine_type(StateMachineType p_type) { type = p_type; }
	StateMachineType get_state_machine_type() const { return type; }
	// Its own states only, not those of machines inside it.
	bool has_node(const StringName &p_name) const { return states.has(p_name); }
	Ref<AnimationNode> get_node(const StringName &p_name) const;

	void collect_parameters(const String &p_path, std::vector<Parameter> &r_parameters) const override;
	void rewind(const TreePart &p_part) const override;
	void advance(const TreePart &p_part, double p_delta) const override;
	double get_time_left(const TreePart &p_part) const override;
	void collect(const TreePart &p_part, float p_weight, std::vector<AnimationMoment> &r_moments) const override;
	Vector2 get_node_position(const StringName &p_name) const;
	// A reference to the machine's own list. Pointers to its entries must not be kept across a
	// change of the transitions, which may move them.
	const std::vector<Transition> &get_transitions() const { return transitions; }

	AnimationNodeStateMachine();
};

} // namespace godot
