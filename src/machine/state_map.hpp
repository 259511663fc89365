#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/templates/hash_map.hpp>

#include <memory>

namespace godot {

namespace running {

// The states of a design by name, and where each lies, as they were when a machine began. Machines that begin with
// the same states share one map.
class StateMap {
public:
	static std::shared_ptr<const StateMap> of(const Array &p_states);
	static void release();
	~StateMap();

	// The first state of that name, or null.
	Ref<Resource> named(const StringName &p_name) const;

	// The state itself when it lies in no other.
	const Ref<Resource> &outermost_around(const Ref<Resource> &p_state) const;

	struct Step {
		// Null when the wanted state doesn't lie inside.
		Ref<Resource> state;
		int32_t region = -1;
	};
	// From a state to the next one inside it on the way to a deeper one.
	Step step_toward(const Ref<Resource> &p_state, const Ref<Resource> &p_deeper) const;

private:
	struct Place {
		Ref<Resource> state;
		Ref<Resource> parent;
		int32_t region;
	};

	uint64_t fingerprint = 0;
	HashMap<StringName, Ref<Resource>> names;
	// Only the states that lie inside others. The way up from any of them ends.
	HashMap<uint64_t, Place> places;

	const Place *place_of(const Ref<Resource> &p_state) const;
	void put(const Ref<Resource> &p_state, const Ref<Resource> &p_parent, int32_t p_region);
};

} // namespace running

} // namespace godot
