/*
 * Answers questions about a saved design by walking its events, or its states together with those
 * nested inside them. all_states() flattens the nested states into one list, and the searches for
 * a parent, a group or a missing name each run over a fresh one. Nothing is kept between calls, so
 * answers follow every edit, and each such search costs a full walk.
 */
#include "template.hpp"

#include "walk.hpp"

using namespace godot;

TypedArray<StringName> TWMachineTemplate::global_event_names() const {
	TypedArray<StringName> names;
	each<TWMachineEvent>(events, [&](const TWMachineEvent *event) {
		const StringName name = event->get_event_name();
		// Events without a name are left out, and a repeated name is listed once: global events
		// "hit", "die", "hit" give "hit", "die".
		if (event->get_is_global() && !name.is_empty() && !names.has(name)) {
			names.push_back(name);
		}
	});
	return names;
}

Ref<TWMachineEvent> TWMachineTemplate::event_named(const StringName &p_wanted) const {
	Ref<TWMachineEvent> found;
	each<TWMachineEvent>(events, [&](TWMachineEvent *event) {
		// The walk goes on after a match, so the null check makes the first of two events with the
		// same name win.
		if (found.is_null() && event->get_event_name() == p_wanted) {
			found = Ref<TWMachineEvent>(event);
		}
	});
	return found;
}

TypedArray<TWMachineState> TWMachineTemplate::all_states() const {
	TypedArray<TWMachineState> found;
	SeenStates seen;
	each<TWMachineState>(states, [&](TWMachineState *state) { collect_states(state, found, seen); });
	return found;
}

void TWMachineTemplate::_collect_once(const Ref<TWMachineState> &p_state, Array p_into, Dictionary p_seen) {
	if (p_state.is_null() || p_seen.has(p_state)) {
		return;
	}
	// Marked before going deeper, so states that hold each other end the recursion: A inside B
	// inside A gives A, B. The array and the dictionary share their contents with the caller's,
	// which is how the results get out though both are passed by value.
	p_seen[p_state] = true;
	p_into.push_back(p_state);
	each_inner_state(
			p_state.ptr(), [&](TWMachineState *inner) { _collect_once(Ref<TWMachineState>(inner), p_into, p_seen); });
}

void TWMachineTemplate::_collect(const Ref<TWMachineState> &p_state, Array p_into) {
	// Here the list itself tells what was visited. has() searches it from the start for each
	// state, so long lists cost far more than with a dictionary.
	if (p_state.is_null() || p_into.has(p_state)) {
		return;
	}
	p_into.push_back(p_state);
	each_inner_state(p_state.ptr(), [&](TWMachineState *inner) { _collect(Ref<TWMachineState>(inner), p_into); });
}

Ref<TWMachineState> TWMachineTemplate::parent_of(const Ref<TWMachineState> &p_state) const {
	Ref<TWMachineState> parent;
	each<TWMachineState>(all_states(), [&](TWMachineState *state) {
		each_inner_state(state, [&](const TWMachineState *inner) {
			// Compares identity, not names. A state at the top level, or one outside the design,
			// leaves the parent null.
			if (parent.is_null() && inner == p_state.ptr()) {
				parent = Ref<TWMachineState>(state);
			}
		});
	});
	return parent;
}

Ref<TWMachineParallelState> TWMachineTemplate::parallel_state_of(const Ref<TWMachineState> &p_state) const {
	Ref<TWMachineParallelState> found;
	each<TWMachineState>(all_states(), [&](const TWMachineState *state) {
		each<TWMachineParallelState>(state->get_parallel_states(), [&](TWMachineParallelState *group) {
			// Only direct members count: a plain sub-state of a member gets null, not the group
			// further out.
			if (found.is_null() && p_state.is_valid() && group->get_states().has(p_state)) {
				found = Ref<TWMachineParallelState>(group);
			}
		});
	});
	return found;
}

PackedStringArray TWMachineTemplate::missing_state_names() const {
	const TypedArray<TWMachineState> all = all_states();
	HashSet<StringName> known;
	each<TWMachineState>(all, [&](const TWMachineState *state) { known.insert(state->get_state_name()); });

	PackedStringArray missing;
	each<TWMachineState>(all, [&](const TWMachineState *state) {
		each<TWMachineTransition>(state->get_transitions(), [&](const TWMachineTransition *transition) {
			const StringName target = transition->get_to_state();
			if (!target.is_empty() && !known.has(target)) {
				// Counting a missing name as known from here on keeps a second transition to it
				// from listing it again. The states' own names were all gathered before, so a
				// transition may lead to a state later in the list.
				known.insert(target);
				missing.push_back(target);
			}
		});
	});
	return missing;
}

void TWMachineTemplate::_bind_methods() {
	TW_BIND_STORED(display_name);
	TW_BIND_STORED(description, PROPERTY_HINT_MULTILINE_TEXT);
	TW_BIND_STORED(initial_state);
	TW_BIND_STORED(states);
	TW_BIND_STORED(variables);
	TW_BIND_STORED(events);
	// The range guides the inspector only; the setter takes any number.
	TW_BIND_STORED(loop_increment_limit, PROPERTY_HINT_RANGE, "1,1000,1,or_greater");
	TW_BIND_STORED(notes);
	TW_BIND_STORED(carries_over);
	TW_BIND(global_event_names);
	TW_BIND(event_named, "wanted");
	TW_BIND(all_states);
	TW_BIND_STATIC(_collect_once, "state", "into", "seen");
	TW_BIND_STATIC(_collect, "state", "into");
	TW_BIND(parent_of, "state");
	TW_BIND(parallel_state_of, "state");
	TW_BIND(missing_state_names);
}

String TWMachineTemplate::_to_string() const {
	return display_name.is_empty() ? String("MachineTemplate") : display_name;
}
