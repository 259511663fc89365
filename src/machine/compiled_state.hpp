#pragma once

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <memory>

namespace godot {

class TWMachineAction;
class TWMachineState;
class TWNativeAction;

namespace running {

// An action with everything that a frame would otherwise have to ask it.
struct CompiledAction {
	// Null for an empty place in the state's list.
	Object *action = nullptr;
	// The same action, unless it is a resource of another class that answers the same names.
	TWMachineAction *ours = nullptr;
	TWNativeAction *native = nullptr;
	bool wants_physics = false;
	bool wants_updates = false;
	bool works_after_finishing = false;
	bool has_exit = false;

	bool is_disabled() const;
	bool waits_for_previous() const;
	double update_interval() const;
	bool reads_variables() const;

	CompiledAction() = default;
	explicit CompiledAction(Object *p_action);
};

// Whether a list is still the one that was compiled. A replaced entry changes the hash, a changed setting doesn't.
struct ListVersion {
	int64_t size = -1;
	int64_t hash = 0;

	explicit ListVersion(const Array &p_list) : size(p_list.size()), hash(p_list.hash()) {}
	bool operator==(const ListVersion &p_other) const { return size == p_other.size && hash == p_other.hash; }
};

struct CompiledActions {
	ListVersion version;
	LocalVector<CompiledAction> slots;
	// By variable, the slots that want to know when it changes.
	HashMap<StringName, LocalVector<uint32_t>> watchers;

	explicit CompiledActions(const Array &p_actions);

private:
	// Keeps the actions alive while the state's own list is edited.
	Array kept;
};

struct CompiledTransition {
	StringName event;
	StringName to_state;
	StringName store_data_in;
};

struct CompiledTransitions {
	ListVersion version;
	LocalVector<CompiledTransition> entries;

	explicit CompiledTransitions(const Array &p_transitions);
};

// What machines know of a state. All machines that run the state share it, and it ends with the state.
//
// Everything the runtime asks of a state is asked here, so that any resource that answers the same names can stand in
// for one of ours.
class CompiledState {
public:
	static CompiledState &of(const Ref<Resource> &p_state);
	static void forget(uint64_t p_state_id);
	static void release();

	// Both are compiled again when the state's list has changed. Whoever runs the actions keeps them as they were.
	const std::shared_ptr<const CompiledActions> &actions();
	const CompiledTransitions &transitions();

	StringName name() const;
	bool is_end_state() const;
	bool pauses_here() const;

	uint32_t region_count() const;
	// Null for a region that has no state.
	Ref<Resource> start_of_region(uint32_t p_region) const;

	struct Inner {
		Ref<Resource> state;
		// -1 for a sub-state beside groups of parallel states, which nothing can enter.
		int32_t region;
	};
	// The states directly inside.
	LocalVector<Inner> inner_states() const;

	explicit CompiledState(Resource *p_state);

private:
	Resource *state;
	// Null for a stand-in.
	TWMachineState *ours;
	std::shared_ptr<const CompiledActions> compiled_actions;
	std::shared_ptr<const CompiledTransitions> compiled_transitions;
};

} // namespace running

} // namespace godot
