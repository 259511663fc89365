#pragma once

#include "event.hpp"
#include "note.hpp"
#include "state.hpp"
#include "variable.hpp"

namespace godot {

// The design of a machine, as it is saved: one serves any number of nodes.
class TWMachineTemplate : public Resource {
	GDCLASS(TWMachineTemplate, Resource)

	TW_STORED(String, display_name)
	TW_STORED(String, description)
	TW_STORED_STATES(states, initial_state)
	TW_STORED(TypedArray<TWMachineVariable>, variables)
	TW_STORED(TypedArray<TWMachineEvent>, events)
	// How many changes of state one event may bring about before the machine is stopped.
	TW_STORED(int64_t, loop_increment_limit, 50)
	TW_STORED(TypedArray<TWMachineNote>, notes)
	TW_STORED(bool, carries_over, false)

public:
	TypedArray<StringName> global_event_names() const;
	Ref<TWMachineEvent> event_named(const StringName &p_wanted) const;

	// Every state once: a state, the states inside it, then the next.
	TypedArray<TWMachineState> all_states() const;
	static void _collect_once(const Ref<TWMachineState> &p_state, Array p_into, Dictionary p_seen);
	static void _collect(const Ref<TWMachineState> &p_state, Array p_into);

	Ref<TWMachineState> parent_of(const Ref<TWMachineState> &p_state) const;
	Ref<TWMachineParallelState> parallel_state_of(const Ref<TWMachineState> &p_state) const;
	// The names that transitions lead to and no state has.
	PackedStringArray missing_state_names() const;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value) { return has_lost_its_resources(p_value); }
	String _to_string() const;
};

} // namespace godot
