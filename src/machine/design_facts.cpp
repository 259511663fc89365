/*
 * Works out what machines need to know of their design and shares it between those with the same
 * one. of() looks the facts up by the design's id and lets still_hold() compare them with the
 * lists as they are now. If anything differs, new facts are built and take the old ones' place,
 * while a machine that still holds the old ones keeps them alive. The constructor therefore also
 * records what it looked at, for that comparison.
 */
#include "design_facts.hpp"

#include "base/name.hpp"
#include "base/shared_by_key.hpp"
#include "design/walk.hpp"
#include "machine_base.hpp"
#include "state_map.hpp"

#include <algorithm>

using namespace godot;
using namespace godot::running;

// Returns a reference, so the empty list for machines without a design has to outlive the call.
static const Array &events_of(const DesignFacts::Lists &p_lists) {
	static Lasting<Array> none;
	return p_lists.design ? static_cast<const Array &>(p_lists.design->peek_events()) : none.get();
}

std::shared_ptr<const DesignFacts> DesignFacts::of(const Lists &p_lists) {
	static SharedByKey<const DesignFacts> known;
	// 0 for machines that have none.
	const uint64_t id = p_lists.design ? uint64_t(p_lists.design->get_instance_id()) : 0;
	// All machines without a design meet under key 0. still_hold() keeps one from getting facts
	// that were found in another's lists.
	std::shared_ptr<const DesignFacts> facts = known.find(id);
	if (!facts || !facts->still_hold(p_lists)) {
		facts = std::make_shared<DesignFacts>(p_lists);
		known.share(id, facts);
	}
	return facts;
}

DesignFacts::DesignFacts(const Lists &p_lists) : initial_state(p_lists.initial_state.ptr()) {
	// Shared by both walks, as the initial state may also be in the list.
	SeenStates seen;
	each<TWMachineState>(p_lists.states, [&](TWMachineState *state) { collect_states(state, states, seen); });
	collect_states(p_lists.initial_state.ptr(), states, seen);
	each<TWMachineState>(states, [&](const TWMachineState *state) { known_states.emplace_back(state); });
	// Needs known_states filled, as each_list() goes through them to reach the transitions and
	// inner states.
	each_list(p_lists, [&](const Array &list) { lists.push_back(ListVersion(list)); });
	events_heard = TWMachineBase::events_heard_in(states);

	each<TWMachineEvent>(events_of(p_lists), [&](const TWMachineEvent *event) {
		events.emplace_back(event);
		if (event->get_is_global() && !is_empty(event->peek_event_name()) &&
				!global_events.has(event->peek_event_name())) {
			global_events.push_back(event->peek_event_name());
		}
	});
	each<TWMachineVariable>(p_lists.variables, [&](const TWMachineVariable *variable) {
		const StringName &name = variable->peek_variable_name();
		variables.push_back(Variable(variable));
		// Without a design nothing is shared. Of several global variables with one name, the first
		// is noted and the rest are passed over.
		if (p_lists.design && variable->get_is_global() && !shares.has(name)) {
			shares[name] = true;
			global_variables.push_back(name);
		}
	});
	// Reads the variables gathered above and fills two of the dictionaries, so it has to run
	// between that loop and make_read_only().
	find_limits();
	shares.make_read_only();
	limits.make_read_only();
	limited_by.make_read_only();
}

// An INT "health" with "0" and "max_health" typed as bounds gives limits["health"] = [0.0,
// "max_health"] and limited_by["max_health"] = ["health"]. Variables that aren't numbers, or have
// both bounds blank, get no entry.
void DesignFacts::find_limits() {
	for (const Variable &variable : variables) {
		const Array bounds =
				Array::make(bound_of(variable.never_below.strip_edges()), bound_of(variable.never_above.strip_edges()));
		const bool is_number = variable.type == Variant::INT || variable.type == Variant::FLOAT;
		if (!is_number || (bounds[0].get_type() == Variant::NIL && bounds[1].get_type() == Variant::NIL)) {
			continue;
		}
		limits[variable.name] = bounds;
		for (int i = 0; i < 2; i++) {
			if (bounds[i].get_type() == Variant::STRING_NAME) {
				Array limited = limited_by.get(bounds[i], Array());
				limited.push_back(variable.name);
				limited_by[bounds[i]] = limited;
			}
		}
	}
}

Variant::Type DesignFacts::type_of(const StringName &p_name) const {
	for (const Variable &variable : variables) {
		if (is_same(variable.name, p_name)) {
			return variable.type;
		}
	}
	return Variant::NIL;
}

// "10" becomes the number 10.0, "max_health" a variable's name. Blanks around the text must be
// stripped before, or " " would count as a name.
Variant DesignFacts::bound_of(const String &p_typed) {
	if (p_typed.is_empty()) {
		return Variant();
	}
	return p_typed.is_valid_float() ? Variant(p_typed.to_float()) : Variant(StringName(p_typed));
}

const std::shared_ptr<const StateMap> &DesignFacts::state_map() const {
	if (!map) {
		map = std::make_shared<StateMap>(states);
	}
	return map;
}

DesignFacts::Variable::Variable(const TWMachineVariable *p_variable) :
		variable(p_variable),
		name(p_variable->peek_variable_name()),
		never_below(p_variable->peek_never_below()),
		never_above(p_variable->peek_never_above()),
		is_global(p_variable->get_is_global()),
		type(p_variable->peek_default_value().get_type()) {}

// Of the default value only the type counts: changing 3 to 5 keeps the facts, changing 3 to "3"
// doesn't.
bool DesignFacts::Variable::is_unchanged() const {
	return is_same(name, variable->peek_variable_name()) && never_below == variable->peek_never_below() &&
			never_above == variable->peek_never_above() && is_global == variable->get_is_global() &&
			type == variable->peek_default_value().get_type();
}

// In an order that only a change of one of them changes.
template <typename F>
void DesignFacts::each_list(const Lists &p_lists, F p_visit) const {
	p_visit(p_lists.states);
	p_visit(p_lists.variables);
	p_visit(events_of(p_lists));
	for (const State &known : known_states) {
		p_visit(known.state->peek_transitions());
		p_visit(known.state->peek_sub_states());
		p_visit(known.state->peek_parallel_states());
		each<TWMachineParallelState>(known.state->peek_parallel_states(),
				[&](const TWMachineParallelState *group) { p_visit(group->peek_states()); });
	}
}

bool DesignFacts::still_hold(const Lists &p_lists) const {
	bool is_unchanged = p_lists.initial_state.ptr() == initial_state;
	uint32_t list_count = 0;
	each_list(p_lists, [&](const Array &list) {
		// The count is tested before lists[] is read, so a list more than were recorded is a
		// change and not a read past the end.
		is_unchanged = is_unchanged && list_count < lists.size() && lists[list_count].is_of(list);
		list_count++;
	});
	const auto are_unchanged = [](const auto &known) {
		return std::all_of(known.begin(), known.end(), [](const auto &one) { return one.is_unchanged(); });
	};
	// The lists come first: variables and events are plain pointers, which may only be followed
	// while the lists that hold them are unchanged.
	return is_unchanged && are_unchanged(known_states) && are_unchanged(variables) && are_unchanged(events);
}
