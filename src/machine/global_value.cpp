#include "global_value.hpp"

#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "debugger.hpp"
#include "interpreter.hpp"
#include "machine.hpp"
#include "scene_registry.hpp"

#include <godot_cpp/variant/callable_method_pointer.hpp>

#include <utility>

using namespace godot;
using namespace godot::running;

static Lasting<NameMap<GlobalValue>> all;

GlobalValue &GlobalValue::of(const StringName &p_name) {
	GlobalValue *known = all.get().getptr(p_name);
	if (!known) {
		known = &all.get().insert(p_name, GlobalValue())->value;
		known->value = SceneRegistry::get().global_values.get(p_name, Variant());
	}
	return *known;
}

void GlobalValue::let_go_of_all() {
	for (KeyValue<StringName, GlobalValue> &global : all.get()) {
		global.value.value = Variant();
	}
}

// The editor may look at any of the machines, which all have another value now.
static void report(const StringName &p_name) {
	GlobalValue::of(p_name).is_to_be_reported = false;
	for (const KeyValue<uint64_t, TWMachine *> &entry : SceneRegistry::get().machines) {
		if (entry.value->is_global_value(p_name)) {
			entry.value->_core_mark_values_changed();
		}
	}
}

void GlobalValue::write(const StringName &p_name, const Variant &p_value, Interpreter *p_writer, Watchers p_watchers) {
	for (const KeyValue<uint64_t, Interpreter *> &follower : followers) {
		follower.value->take_up_dependents(p_name);
	}
	Variant &held = SceneRegistry::get().global_values[p_name];
	held = as_variable_takes(held.get_type(), p_value);
	// What it held may have something to say as it goes, so it goes last.
	const Variant before = std::exchange(value, Variant(held));
	writes++;
	if (DebuggerLink::is_active() && !std::exchange(is_to_be_reported, true)) {
		callable_mp_static(&report).call_deferred(p_name);
	}
	const bool was_everybodys = std::exchange(is_everybodys, true);
	if (!followers.is_empty() && !(was_everybodys && is_just(before, value))) {
		tell(p_name, p_writer, p_watchers);
	}
}

// One telling lies within another, as whoever is told may write in turn.
static uint32_t tellings_under_way = 0;
static uint64_t outermost_telling = 0;

void GlobalValue::tell(const StringName &p_name, Interpreter *p_writer, Watchers p_watchers) {
	outermost_telling += tellings_under_way == 0;
	if (given_up_in == outermost_telling) {
		return;
	}
	tellings_under_way++;
	const uint32_t told = ++news;
	// Those who can't agree would go on for ever: each knows only how often it was told itself.
	const auto tell_one = [&](Interpreter &follower, Watchers watchers) {
		follower.hear_of(p_name, watchers);
		given_up_in = follower.runaways.has(p_name) ? outermost_telling : given_up_in;
	};
	LocalVector<uint64_t> others;
	for (const KeyValue<uint64_t, Interpreter *> &follower : followers) {
		if (follower.value != p_writer) {
			others.push_back(follower.key);
		}
	}
	if (p_writer) {
		tell_one(*p_writer, p_watchers);
	}
	// Who is told may answer with a newer value, and then all have been told of that.
	for (uint32_t i = 0; i < others.size() && news == told && given_up_in != outermost_telling; i++) {
		Interpreter **follower = followers.getptr(others[i]);
		if (!follower) {
			continue;
		}
		AtWork work(**follower);
		if (work->follows(p_name)) {
			tell_one(**follower, TELL_WATCHERS);
		} else {
			followers.erase(others[i]);
		}
	}
	tellings_under_way--;
}
