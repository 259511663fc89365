#include "state.hpp"

#include "walk.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

Ref<TWMachineState> godot::start_of(const Array &p_states, const Ref<TWMachineState> &p_initial) {
	if (p_initial.is_null() || p_states.has(p_initial) || any_holds_state(p_states, p_initial.ptr())) {
		return p_initial;
	}
	// The outermost come first, for a stranger whose name others inside them have too.
	Array all = p_states.duplicate();
	SeenStates seen;
	each<TWMachineState>(p_states, [&](TWMachineState *state) { collect_states(state, all, seen); });
	TWMachineState *listed = chosen_among(all, p_initial.ptr());
	return listed ? Ref<TWMachineState>(listed) : p_initial;
}

// All new states are called the same, so one without a name of its own is no copy of another. Neither is one whose
// namesake was listed before: it was only taken out of the list, and undo brings it back.
Ref<TWMachineState> godot::start_put_right(
		const Array &p_states, const Ref<TWMachineState> &p_start, const Array &p_before) {
	if (p_start.is_null() || is_same(p_start->peek_state_name(), TW_NAME("State"))) {
		return p_start;
	}
	const Ref<TWMachineState> listed = start_of(p_states, p_start);
	// A script may have changed the list where it lies, and nobody knows what was there before.
	const bool was_listed = any_holds_state(p_before, listed.ptr()) && !UtilityFunctions::is_same(p_states, p_before);
	return was_listed ? p_start : listed;
}

TWMachineState::TWMachineState() {}

TWMachineState::~TWMachineState() {
	if (forget) {
		forget(get_instance_id());
	}
}

bool TWMachineState::contains(const Ref<TWMachineState> &p_state) const {
	SeenStates seen;
	return p_state.is_valid() && holds_state(this, p_state.ptr(), seen);
}

TypedArray<TWMachineState> TWMachineState::inner_starts() const {
	TypedArray<TWMachineState> starts;
	if (parallel_states.is_empty()) {
		const Ref<TWMachineState> first = first_sub_state();
		if (first.is_valid()) {
			starts.push_back(first);
		}
		return starts;
	}
	each<TWMachineParallelState>(
			parallel_states, [&](const TWMachineParallelState *group) { starts.push_back(group->first_state()); });
	return starts;
}

int64_t TWMachineState::inner_slot_of(const Ref<TWMachineState> &p_state) const {
	if (p_state.is_null()) {
		return -1;
	}
	if (parallel_states.is_empty()) {
		return any_holds_state(sub_states, p_state.ptr()) ? 0 : -1;
	}
	int64_t region = 0;
	int64_t found = -1;
	each<TWMachineParallelState>(parallel_states, [&](const TWMachineParallelState *group) {
		if (found < 0 && group->contains(p_state)) {
			found = region;
		}
		region++;
	});
	return found;
}

Ref<TWMachineState> TWMachineState::first_sub_state() const {
	return start_among(sub_states, start_sub_state);
}

void TWMachineState::_bind_methods() {
	TW_BIND_STORED(state_name);
	TW_BIND_STORED(actions);
	TW_BIND_STORED(transitions);
	TW_BIND_STORED(sub_states);
	TW_BIND_STORED(parallel_states);
	TW_BIND_STORED(start_sub_state);
	TW_BIND_STORED(is_end_state);
	TW_BIND_STORED(pause_here);
	TW_BIND_STORED(graph_position);
	TW_BIND_STORED(graph_color);
	TW_BIND_STORED(run_facts, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE, "RefCounted");
	TW_BIND(contains, "state");
	TW_BIND(inner_starts);
	TW_BIND(inner_slot_of, "state");
	TW_BIND(first_sub_state);
}

String TWMachineState::_to_string() const {
	return state_name;
}

Ref<TWMachineState> TWMachineParallelState::first_state() const {
	return start_among(states, start_state);
}

bool TWMachineParallelState::contains(const Ref<TWMachineState> &p_state) const {
	return p_state.is_valid() && any_holds_state(states, p_state.ptr());
}

void TWMachineParallelState::_bind_methods() {
	TW_BIND_STORED(parallel_name);
	TW_BIND_STORED(states);
	TW_BIND_STORED(start_state);
	TW_BIND(first_state);
	TW_BIND(contains, "state");
}

String TWMachineParallelState::_to_string() const {
	return parallel_name;
}
