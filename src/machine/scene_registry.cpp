/*
 * Holds the machines of the scene and the global values in one registry, together with the parts
 * of TWMachine that work on it. A machine lists itself and registers its events as it joins, and
 * undoes both as it leaves. Global values are written through GlobalValue and read from the
 * Dictionary here, of which a copy is taken for each new scene so that they can be put back. When
 * the tree's root exits, the values are let go.
 */
#include "scene_registry.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "design/walk.hpp"
#include "global_value.hpp"
#include "machine.hpp"
#include "timed_stats.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/window.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;
using namespace godot::running;

static Lasting<SceneRegistry> shared;

SceneRegistry &SceneRegistry::get() {
	SceneRegistry &registry = shared.get();
	// Tried again at each call until there is a root, since the registry may be needed before the
	// tree exists.
	if (!registry.root_id) {
		registry.watch_root();
	}
	return registry;
}

// Scripts end before the extension does, and a value may hold one of their lambdas.
static void let_go_of_global_values() {
	SceneRegistry &registry = SceneRegistry::get();
	// Empties the Dictionary in place, so a script that holds the same one finds it empty too.
	registry.global_values.clear();
	GlobalValue::let_go_of_all();
	registry.scene_start_values.clear();
}

void SceneRegistry::watch_root() {
	if (const SceneTree *tree = Object::cast_to<SceneTree>(Engine::get_singleton()->get_main_loop())) {
		if (Window *root = tree->get_root()) {
			root_id = root->get_instance_id();
			root->connect(TW_NAME("tree_exited"), callable_mp_static(&let_go_of_global_values));
		}
	}
}

// The editor can unload an extension and keep its tree.
SceneRegistry::~SceneRegistry() {
	// An id of 0 or of a freed root finds nothing. Otherwise the connection has to go, or the
	// signal would call into code that is no longer loaded.
	if (Object *root = ObjectDB::get_instance(root_id)) {
		root->disconnect(TW_NAME("tree_exited"), callable_mp_static(&let_go_of_global_values));
	}
}

void SceneRegistry::forget_transitions(bool p_waits_for_another) {
	running::ListVersion::forget_all();
	// Only the first request raises the flag and defers a call, so ten changes in a frame lead to
	// one pass over the machines.
	if (p_waits_for_another && !std::exchange(get().is_to_listen_again, true)) {
		callable_mp_static(&SceneRegistry::listen_again).call_deferred();
	}
}

void SceneRegistry::listen_again() {
	get().is_to_listen_again = false;
	for (const KeyValue<uint64_t, TWMachine *> &entry : get().machines) {
		entry.value->listen_again();
	}
}

// Needs shares_from, which is set from _register_globals() until _forget_globals().
void TWMachine::listen_again() {
	if (events.listen(design_facts()->events_heard, shares_from->global_events) && is_running()) {
		_connect_system_events();
	}
}

void TWMachine::_join_the_scene() {
	SceneRegistry::get().machines.insert(get_instance_id(), this);
	_register_globals();
}

void TWMachine::_leave_the_scene() {
	// Off the list first: listen_again() walks it and looks into shares_from, which is dropped
	// next.
	SceneRegistry::get().machines.erase(get_instance_id());
	_forget_globals();
}

std::shared_ptr<const DesignFacts> TWMachine::design_facts() const {
	const Ref<TWMachineState> start = start_state();
	// The states and variables are those of the design if there is one, else the machine's own.
	// The start state is asked of the machine in both cases.
	return design.is_valid() ? DesignFacts::of({ design->peek_states(), start, design->peek_variables(), design.ptr() })
							 : DesignFacts::of({ states, start, variables, nullptr });
}

TypedArray<TWMachine> TWMachine::machines_in_the_scene() {
	TypedArray<TWMachine> machines;
	for (const KeyValue<uint64_t, TWMachine *> &entry : SceneRegistry::get().machines) {
		machines.push_back(entry.value);
	}
	return machines;
}

int64_t TWMachine::machines_running() {
	// Counts those that have joined the scene, without asking is_running().
	return SceneRegistry::get().machines.size();
}

// What was registered before is replaced rather than forgotten first: a machine that restarts keeps its place among
// those that are being told of an event.
void TWMachine::_register_globals(const Array &p_states) {
	shares_from = design_facts();
	// No states given means all that the design hears. Otherwise only the events of the given
	// states count, while the global ones still come from the whole design.
	if (p_states.is_empty()) {
		events.listen(shares_from->events_heard, shares_from->global_events);
	} else {
		events.listen(events_heard_in(p_states), shares_from->global_events);
	}
	rules_have_changed();
}

void TWMachine::_forget_globals() {
	_core_forget_globals();
	shares_from.reset();
	rules_have_changed();
}

// Outside the tree it heard of no change, and its next write would undo them for everybody.
void TWMachine::take_up_global_values() {
	if (design.is_null()) {
		return;
	}
	const Dictionary globals = SceneRegistry::get().global_values;
	// Twice: one of them may be the limit of another that comes before it.
	for (int round = 0; round < 2; round++) {
		// Say a value of 120 comes before its limit, which is 100 here and 150 among the globals.
		// The first round can cut it to 100 before the limit rises, and the second then writes
		// 120.
		each<TWMachineVariable>(variables, [&](const TWMachineVariable *variable) {
			const StringName &name = variable->peek_variable_name();
			if (variable->get_is_global() && globals.has(name)) {
				_write(name, globals[name]);
			}
		});
	}
}

Variant TWMachine::global_value(const StringName &p_name, const Variant &p_fallback) {
	return SceneRegistry::get().global_values.get(p_name, p_fallback);
}

void TWMachine::set_global_value(const StringName &p_name, const Variant &p_value) {
	GlobalValue::of(p_name).write(p_name, p_value);
}

TypedArray<StringName> TWMachine::global_names() {
	return SceneRegistry::get().global_values.keys();
}

Dictionary TWMachine::_core_global_values() {
	// A Dictionary is a reference, so the caller gets the registry's own table and not a copy.
	return SceneRegistry::get().global_values;
}

void TWMachine::_note_scene_start() {
	const Node *scene = is_inside_tree() ? get_tree()->get_current_scene() : nullptr;
	SceneRegistry &registry = SceneRegistry::get();
	// The id is noted with the first machine, so later ones in the same scene leave the start
	// values alone.
	if (scene && scene->get_instance_id() != registry.scene_id) {
		registry.scene_id = scene->get_instance_id();
		// A deep copy, so later changes inside nested arrays and dictionaries don't reach it. The
		// lasting stats are merged over it and win where both have a name.
		registry.scene_start_values = unmoved(registry.global_values.duplicate(true));
		registry.scene_start_values.merge(lasting_stats(nullptr), true);
	}
}

void TWMachine::put_globals_back(const TypedArray<StringName> &p_keep) {
	SceneRegistry &registry = SceneRegistry::get();
	machine_events.quests_hear_next = true;
	// Copied again, so that what goes back into the game shares no array or dictionary with the
	// start values, which can then serve another time.
	const Dictionary before = registry.scene_start_values.duplicate(true);
	const Array kept = with_their_parts(p_keep);
	// The names are an array of their own, so erasing from global_values doesn't disturb the loop.
	for (const StringName name : global_names()) {
		if (kept.has(name)) {
			continue;
		}
		end_boosts(nullptr, name);
		// With 5 coins at the start and 12 now, the value goes back to 5. A global that only came
		// during the scene is erased.
		if (before.has(name)) {
			set_global_value(name, before[name]);
		} else {
			registry.global_values.erase(name);
		}
	}
}
