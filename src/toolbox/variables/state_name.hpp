#pragma once

#include "base/name.hpp"
#include "base/nodes.hpp"
#include "design/state.hpp"

namespace godot {

// Anything with the properties of a state can stand for one.
inline StringName state_name_in(const Resource &state) {
	const TWMachineState *ours = as_class<TWMachineState>(&state);
	return ours ? ours->peek_state_name() : StringName(state.get(TW_NAME("state_name")));
}

// A machine may be in no state.
inline String name_of_state(const Ref<Resource> &state, const char *if_none = "") {
	return state.is_valid() ? String(state_name_in(**state)) : String(if_none);
}

} // namespace godot
