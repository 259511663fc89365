#pragma once

#include "state.hpp"

#include <godot_cpp/templates/hash_set.hpp>

namespace godot {

// Designs are edited by hand and by scripts, so any entry of a list can be null or of another class.
// These walks pass over such entries; nothing else in the library needs to.
template <typename T, typename F>
void each(const Array &p_list, F p_visit) {
	for (int64_t i = 0; i < p_list.size(); i++) {
		if (T *entry = Object::cast_to<T>(p_list[i])) {
			p_visit(entry);
		}
	}
}

// The states directly inside a state: its sub-states, then those of its groups.
template <typename F>
void each_inner_state(const TWMachineState *p_state, F p_visit) {
	each<TWMachineState>(p_state->peek_sub_states(), p_visit);
	each<TWMachineParallelState>(p_state->peek_parallel_states(),
			[&](const TWMachineParallelState *group) { each<TWMachineState>(group->peek_states(), p_visit); });
}

using SeenStates = HashSet<const TWMachineState *>;

// The state and the states inside it, except those that were seen before.
inline void collect_states(TWMachineState *p_state, Array &r_found, SeenStates &r_seen) {
	if (p_state && !r_seen.has(p_state)) {
		r_seen.insert(p_state);
		r_found.push_back(p_state);
		each_inner_state(p_state, [&](TWMachineState *inner) { collect_states(inner, r_found, r_seen); });
	}
}

// Whether the wanted state is this one or lies inside it. A state that holds itself is entered once.
inline bool holds_state(const TWMachineState *p_state, const TWMachineState *p_wanted, SeenStates &r_seen) {
	if (p_state == p_wanted) {
		return true;
	}
	if (r_seen.has(p_state)) {
		return false;
	}
	r_seen.insert(p_state);
	bool found = false;
	each_inner_state(
			p_state, [&](const TWMachineState *inner) { found = found || holds_state(inner, p_wanted, r_seen); });
	return found;
}

inline bool any_holds_state(const Array &p_states, const TWMachineState *p_wanted) {
	SeenStates seen;
	bool found = false;
	each<TWMachineState>(
			p_states, [&](const TWMachineState *state) { found = found || holds_state(state, p_wanted, seen); });
	return found;
}

// The chosen state, if it is one of them. One that was pasted or made unique is a stranger to its list: it stands for
// the first state of its name there. Null when there is none.
inline TWMachineState *chosen_among(const Array &p_states, const TWMachineState *p_chosen) {
	TWMachineState *found = nullptr;
	each<TWMachineState>(p_states, [&](TWMachineState *state) {
		const bool has_its_name = p_chosen && is_same(state->peek_state_name(), p_chosen->peek_state_name());
		if (state == p_chosen || (has_its_name && !found)) {
			found = state;
		}
	});
	return found;
}

// Where a region starts: in the chosen state, else in the first.
inline Ref<TWMachineState> start_among(const Array &p_states, const Ref<TWMachineState> &p_chosen) {
	TWMachineState *start = chosen_among(p_states, p_chosen.ptr());
	for (int64_t i = 0; !start && i < p_states.size(); i++) {
		start = Object::cast_to<TWMachineState>(p_states[i]);
	}
	return Ref<TWMachineState>(start);
}

} // namespace godot
