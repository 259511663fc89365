/*
 * Indexes a design's states by name and by the place where each lies, so that a name can be
 * resolved from a seeker's point of view. The constructor fills the maps; the lookups only read
 * them, climbing from parent to parent. A state without a place is a top one, where a climb runs
 * out.
 */
#include "state_map.hpp"

#include "design/walk.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;
using namespace godot::running;

StateMap::StateMap(const Array &p_states) {
	each<Resource>(p_states, [&](Resource *state) {
		const HeldState held(state);
		put_name(held->name(), held);
		for (const CompiledState::Inner &inner : held->inner_states()) {
			put(inner.state, held, inner.region);
		}
	});
}

// A list exists only from the second state of a name on, and then begins with the first.
void StateMap::put_name(const StringName &p_name, const HeldState &p_state) {
	const HeldState *first = names.getptr(p_name);
	if (!first) {
		names[p_name] = p_state;
		return;
	}
	LocalVector<HeldState> &same = namesakes[p_name];
	if (same.is_empty()) {
		same.push_back(*first);
	}
	same.push_back(p_state);
}

// Refusing a circle keeps climbs finite: with A inside B, putting B inside A climbs from A to B
// and stops.
void StateMap::put(const HeldState &p_state, const HeldState &p_parent, int32_t p_region) {
	for (HeldState around = p_parent; around;) {
		if (around == p_state) {
			UtilityFunctions::push_error(vformat(
					"The state %s lies inside itself, so the machine leaves it out there.", p_state.resource()));
			return;
		}
		const Place *place = place_of(around);
		around = place ? place->parent : HeldState();
	}
	Place &place = places[p_state.ptr()];
	// Listed in two regions of the same state, it belongs to the first.
	if (place.parent != p_parent) {
		place = { p_state, p_parent, p_region };
	}
}

const StateMap::Place *StateMap::place_of(const HeldState &p_state) const {
	return places.getptr(p_state.ptr());
}

HeldState StateMap::named(const StringName &p_name, const HeldState &p_seeker) const {
	const LocalVector<HeldState> *same = namesakes.is_empty() ? nullptr : namesakes.getptr(p_name);
	for (const HeldState *around = &p_seeker; same && *around;) {
		const Place *place = place_of(*around);
		for (const HeldState &state : *same) {
			if (are_beside(place, place_of(state))) {
				return state;
			}
		}
		if (!place) {
			break;
		}
		around = &place->parent;
	}
	const HeldState *first = names.getptr(p_name);
	return first ? *first : HeldState();
}

// Two nulls are two top states, so they count as beside each other.
bool StateMap::are_beside(const Place *p_one, const Place *p_other) {
	return p_one && p_other ? p_one->parent == p_other->parent && p_one->region == p_other->region : p_one == p_other;
}

// The result refers to the argument or into the map, so it must not outlive either.
const HeldState &StateMap::outermost_around(const HeldState &p_state) const {
	const HeldState *state = &p_state;
	while (const Place *place = place_of(*state)) {
		state = &place->parent;
	}
	return *state;
}

// With C inside B inside A, the step from A toward C is B.
StateMap::Step StateMap::step_toward(const HeldState &p_state, const HeldState &p_deeper) const {
	for (const Place *place = place_of(p_deeper); place; place = place_of(place->parent)) {
		if (place->parent == p_state) {
			return { place->state, place->region };
		}
	}
	return {};
}
