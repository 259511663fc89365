#pragma once

#include "action.hpp"
#include "transition.hpp"

#include <godot_cpp/classes/ref_counted.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

namespace godot {

class TWMachineParallelState;
class TWMachineState;

namespace running {
class CompiledState;
}

// Where a design starts. Its initial state may also lie inside another, or be the only one there is.
Ref<TWMachineState> start_of(const Array &p_states, const Ref<TWMachineState> &p_initial);
// What the setting becomes as the list does.
Ref<TWMachineState> start_put_right(const Array &p_states, const Ref<TWMachineState> &p_start, const Array &p_before);

// A list of states, and the one of them to start in. What was pasted or made unique there is a copy that nobody sees.
// So the setting is put right before somebody gives the listed state another name: as the list is set, and at the end
// of the frame in which the start was. Not at once, since all new states are called the same.
#define TW_STORED_STATES(m_states, m_start)                                                                            \
	TW_STORED_UNSET(TypedArray<TWMachineState>, m_states)                                                              \
	TW_STORED_UNSET(Ref<TWMachineState>, m_start)                                                                      \
	void set_##m_states(const TypedArray<TWMachineState> &p_states) {                                                  \
		m_start = start_put_right(p_states, m_start, m_states);                                                        \
		m_states = p_states;                                                                                           \
	}                                                                                                                  \
	void set_##m_start(const Ref<TWMachineState> &p_state) {                                                           \
		m_start = p_state;                                                                                             \
		if (start_put_right(m_states, m_start, Array()) != m_start) {                                                  \
			callable_mp(this, &self_type::put_start_right).call_deferred();                                            \
		}                                                                                                              \
	}                                                                                                                  \
	void put_start_right() {                                                                                           \
		m_start = start_put_right(m_states, m_start, Array());                                                         \
	}

// A state: what it does, where it leads, and the states inside it.
//
// The states inside form regions, each of which is in one state at a time. Groups of parallel states
// are a region each; without groups the sub-states are the only region.
class TWMachineState : public Resource {
	GDCLASS(TWMachineState, Resource)

	friend running::CompiledState;

	TW_STORED(StringName, state_name, "State")
	TW_STORED(TypedArray<TWMachineAction>, actions)
	TW_STORED(TypedArray<TWMachineTransition>, transitions)
	TW_STORED_STATES(sub_states, start_sub_state)
	TW_STORED(TypedArray<TWMachineParallelState>, parallel_states)
	TW_STORED(bool, is_end_state, false)
	TW_STORED(bool, pause_here, false)
	TW_STORED(Vector2, graph_position)
	TW_STORED(Color, graph_color, 0, 0, 0, 0)
	// Scripts hang what they know of a running state here; it is never saved.
	TW_STORED(Ref<RefCounted>, run_facts)

public:
	TWMachineState();
	~TWMachineState() override;

	bool contains(const Ref<TWMachineState> &p_state) const;
	// The state that each region starts in, null where a group has none.
	TypedArray<TWMachineState> inner_starts() const;
	// The region that holds the state, however deep; -1 when none does.
	int64_t inner_slot_of(const Ref<TWMachineState> &p_state) const;
	Ref<TWMachineState> first_sub_state() const;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value) { return has_lost_its_resources(p_value); }
	String _to_string() const;

private:
	// Given by the first machine that is in it, and called with its id as it goes. A state that was only loaded may be
	// let go of by the thread that loaded it, and leaves the machines' tables alone.
	void (*forget)(uint64_t) = nullptr;
};

// A named group of states that runs beside the other groups of the same state.
class TWMachineParallelState : public Resource {
	GDCLASS(TWMachineParallelState, Resource)

	TW_STORED(StringName, parallel_name, "Parallel")
	TW_STORED_STATES(states, start_state)

public:
	Ref<TWMachineState> first_state() const;
	bool contains(const Ref<TWMachineState> &p_state) const;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value) { return has_lost_its_resources(p_value); }
	String _to_string() const;
};

} // namespace godot
