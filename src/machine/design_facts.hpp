#pragma once

#include "compiled_state.hpp"

#include "design/template.hpp"

#include <godot_cpp/variant/typed_dictionary.hpp>

#include <vector>

namespace godot {

namespace running {
class StateMap;
}

// What a machine works out from its design before it starts. Most designs have many machines and stay as they are, so
// the machines of a design share what the first of them found, until somebody edits it.
class DesignFacts {
public:
	// A machine's own, or those that it has from its design.
	struct Lists {
		const TypedArray<TWMachineState> &states;
		const Ref<TWMachineState> &initial_state;
		const TypedArray<TWMachineVariable> &variables;
		// Null for a machine without one, which shares no events and variables with others.
		const TWMachineTemplate *design;
	};
	static std::shared_ptr<const DesignFacts> of(const Lists &p_lists);
	explicit DesignFacts(const Lists &p_lists);

	// All of them, also those that lie inside others.
	TypedArray<TWMachineState> states;
	LocalVector<StringName> events_heard;
	LocalVector<StringName> global_events;
	LocalVector<StringName> global_variables;

	// By the variable's name. Scripts see these, so they are read-only.
	TypedDictionary<StringName, bool> shares;
	// [lower, upper]: nil for no bound, a number, or the name of the variable that is the bound.
	TypedDictionary<StringName, Array> limits;
	// The variables that have it as a bound.
	TypedDictionary<StringName, Array> limited_by;

	// That of the value it is declared with. NIL for a variable that isn't, and for one that holds nodes.
	Variant::Type type_of(const StringName &p_name) const;

	// Made for the first machine that begins.
	const std::shared_ptr<const running::StateMap> &state_map() const;

	// "" for no bound, as a game maker types it.
	static Variant bound_of(const String &p_typed);

private:
	// What was looked at, as it was then. All of it is there for as long as the lists are as they were.
	struct State {
		const TWMachineState *state;
		StringName name;

		explicit State(const TWMachineState *p_state) : state(p_state), name(p_state->peek_state_name()) {}
		bool is_unchanged() const { return is_same(name, state->peek_state_name()); }
	};
	struct Variable {
		const TWMachineVariable *variable;
		StringName name;
		String never_below;
		String never_above;
		bool is_global;
		Variant::Type type;

		explicit Variable(const TWMachineVariable *p_variable);
		bool is_unchanged() const;
	};
	struct Event {
		const TWMachineEvent *event;
		StringName name;
		bool is_global;

		explicit Event(const TWMachineEvent *p_event) :
				event(p_event), name(p_event->peek_event_name()), is_global(p_event->get_is_global()) {}
		bool is_unchanged() const {
			return is_same(name, event->peek_event_name()) && is_global == event->get_is_global();
		}
	};

	const TWMachineState *initial_state;
	std::vector<running::ListVersion> lists;
	std::vector<State> known_states;
	std::vector<Variable> variables;
	std::vector<Event> events;
	mutable std::shared_ptr<const running::StateMap> map;

	template <typename F>
	void each_list(const Lists &p_lists, F p_visit) const;
	bool still_hold(const Lists &p_lists) const;
	void find_limits();
};

} // namespace godot
