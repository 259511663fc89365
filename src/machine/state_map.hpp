#pragma once

#include "compiled_state.hpp"

namespace godot {

namespace running {

// The states of a design by name, and where each lies, as they were when a machine began.
class StateMap {
public:
	explicit StateMap(const Array &p_states);

	// Null for none. States in different places may have the same name: the one beside the seeker is meant, else one
	// beside a state around it, else the first. The seeker may be null.
	HeldState named(const StringName &p_name, const HeldState &p_seeker) const;

	// The state itself when it lies in no other.
	const HeldState &outermost_around(const HeldState &p_state) const;

	struct Step {
		// Null when the wanted state doesn't lie inside.
		HeldState state;
		int32_t region = -1;
	};
	// From a state to the next one inside it on the way to a deeper one.
	Step step_toward(const HeldState &p_state, const HeldState &p_deeper) const;

private:
	struct Place {
		HeldState state;
		HeldState parent;
		int32_t region = -1;
	};

	NameMap<HeldState> names;
	// All the states of each name that several have.
	NameMap<LocalVector<HeldState>> namesakes;
	// Only the states that lie inside others. The way up from any of them ends.
	HashMap<const Resource *, Place> places;

	const Place *place_of(const HeldState &p_state) const;
	static bool are_beside(const Place *p_one, const Place *p_other);
	void put_name(const StringName &p_name, const HeldState &p_state);
	void put(const HeldState &p_state, const HeldState &p_parent, int32_t p_region);
};

} // namespace running

} // namespace godot
