#pragma once

#include "base/name.hpp"

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// A machine may be in no state, and anything with the properties of a state can stand for one.
inline String name_of_state(const Ref<Resource> &state, const char *if_none = "") {
	return state.is_valid() ? String(state->get(TW_NAME("state_name"))) : String(if_none);
}

} // namespace godot
