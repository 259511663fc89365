#pragma once

#include "base/name.hpp"
#include "design/action.hpp"

#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <memory>
#include <utility>

namespace godot {

struct KindRecord;
class TWMachineState;

namespace running {

// An action with everything that a frame would otherwise have to ask it.
struct CompiledAction {
	// Null for an empty place in the state's list.
	Object *action = nullptr;
	// The same action, unless it is a resource of another class that answers the same names.
	TWMachineAction *ours = nullptr;
	// Null for one that runs by its own methods.
	const KindRecord *kind = nullptr;
	bool wants_physics = false;
	bool wants_updates = false;
	bool works_after_finishing = false;
	bool has_exit = false;

	bool is_disabled() const { return ours ? ours->get_disabled() : bool(action->get(TW_NAME("disabled"))); }
	bool waits_for_previous() const {
		return ours ? ours->get_wait_for_previous() : bool(action->get(TW_NAME("wait_for_previous")));
	}
	double update_interval() const {
		return ours ? ours->get_update_interval() : double(action->get(TW_NAME("update_interval")));
	}
	bool reads_variables() const { return ours && ours->reads_variables(); }

	CompiledAction() = default;
	explicit CompiledAction(Object *p_action);
};

// Whether a list is still the one that was compiled. It is when it has the same entries, whatever their settings are:
// of those only a transition's are compiled, and then all lists count as changed.
class ListVersion {
public:
	explicit ListVersion(const Array &p_list);
	bool is_of(const Array &p_list) const;
	static void forget_all() { newest_edit++; }

	// Keeps the entries alive while the list is edited. A new one could be taken for one that has ended.
	Array kept;

private:
	static inline uint32_t newest_edit = 0;
	uint32_t edit = newest_edit;
	// It is asked with every event, and an entry that still has the same bytes needs no comparing.
	struct Bytes {
		unsigned char of_entry[sizeof(Variant)];
	};
	LocalVector<Bytes> entries;
};

// A name that is kept until the extension ends, so that remembering it takes no call into the engine.
class LastingName {
public:
	LastingName() = default;
	explicit LastingName(const StringName &p_name);
	const StringName &get() const { return name ? *name : TW_NAME(""); }

private:
	const StringName *name = nullptr;
};

// Leads to something that hears when nobody holds it any more. Machines run on one thread, so the holders are counted
// without a lock.
template <typename T>
class Held {
public:
	Held() = default;
	explicit Held(T *p_thing) : thing(p_thing) {
		if (thing) {
			thing->holders++;
		}
	}
	Held(const Held &p_other) : Held(p_other.thing) {}
	Held &operator=(Held p_other) {
		std::swap(thing, p_other.thing);
		return *this;
	}
	~Held() {
		if (thing && --thing->holders == 0) {
			thing->let_go();
		}
	}

	explicit operator bool() const { return thing; }
	bool operator==(const Held &p_other) const { return thing == p_other.thing; }
	bool operator!=(const Held &p_other) const { return thing != p_other.thing; }
	T *operator->() const { return thing; }

private:
	T *thing = nullptr;
};

struct CompiledActions {
	ListVersion version;
	LocalVector<CompiledAction> slots;
	// The slots that want to know when a variable changes. They are few, so looking at each is the quickest.
	struct Watched {
		LastingName variable;
		LocalVector<uint32_t> by;
	};
	LocalVector<Watched> watched;

	explicit CompiledActions(const Array &p_actions);
	// Null for none.
	const Watched *find_watched(const StringName &p_variable) const {
		for (const Watched &one : watched) {
			if (is_same(one.variable.get(), p_variable)) {
				return &one;
			}
		}
		return nullptr;
	}

	mutable uint32_t holders = 0;
	void let_go() const { delete this; }

private:
	void watch(const StringName &p_variable, uint32_t p_slot);
};

struct CompiledTransition {
	LastingName event;
	LastingName store_data_in;
	StringName to_state;
};

struct CompiledTransitions {
	ListVersion version;
	LocalVector<CompiledTransition> entries;

	explicit CompiledTransitions(const Array &p_transitions);
};

class HeldState;

// What machines know of a state. All machines that run the state share it, and it ends with the state.
//
// Everything the runtime asks of a state is asked here, so that any resource that answers the same names can stand in
// for one of ours.
class CompiledState {
public:
	static CompiledState &of(Resource *p_state);
	static void forget(uint64_t p_state_id);

	// Both are compiled again when the state's list has changed. Whoever runs the actions keeps them as they were.
	const Held<const CompiledActions> &actions();
	const CompiledTransitions &transitions();

	StringName name() const;
	bool is_named(const StringName &p_name) const;
	bool is_end_state() const;
	bool pauses_here() const;

	uint32_t region_count() const;
	// Null for a region that has no state.
	HeldState start_of_region(uint32_t p_region) const;

	struct Inner;
	// The states directly inside.
	LocalVector<Inner> inner_states() const;

	explicit CompiledState(Resource *p_state);

private:
	friend Held<CompiledState>;
	friend HeldState;

	Resource *state;
	// Null for a stand-in.
	TWMachineState *ours;
	Held<const CompiledActions> compiled_actions;
	std::unique_ptr<const CompiledTransitions> compiled_transitions;

	// All holders together count as one reference to the state.
	uint32_t holders = 0;
	Ref<Resource> held;
	void let_go();
};

// Keeps a state alive, as a Ref does, and leads to its compiled form. A change of state hands on several, and a copy of
// this one takes no call into the engine.
class HeldState : public Held<CompiledState> {
public:
	HeldState() = default;
	// Null for none.
	explicit HeldState(Resource *p_state);

	Resource *ptr() const { return *this ? (*this)->state : nullptr; }
	Ref<Resource> resource() const { return *this ? (*this)->held : Ref<Resource>(); }
};

struct CompiledState::Inner {
	HeldState state;
	// -1 for a sub-state beside groups of parallel states, which nothing can enter.
	int32_t region = -1;
};

} // namespace running

} // namespace godot
