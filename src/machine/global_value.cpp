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
	LocalVector<Variant> had;
	for (const KeyValue<uint64_t, Follower> &follower : followers) {
		follower.value.interpreter->take_up_dependents(p_name);
		had.push_back(follower.value.interpreter->machine->get_value(p_name));
	}
	Variant &held = SceneRegistry::get().global_values[p_name];
	held = as_variable_takes(held.get_type(), p_value);
	// What it held may have something to say as it goes, so it goes last.
	const Variant before = std::exchange(value, Variant(held));
	writes++;
	if (DebuggerLink::is_active() && !std::exchange(is_to_be_reported, true)) {
		callable_mp_static(&report).call_deferred(p_name);
	}
	uint32_t i = 0;
	for (KeyValue<uint64_t, Follower> &follower : followers) {
		follower.value.has_news |= !follower.value.interpreter->holds(p_name, had[i++]);
	}
	if (!followers.is_empty()) {
		tell(p_name, p_writer, p_watchers);
	}
}

// One telling lies within another, as whoever is told may write in turn.
static uint32_t tellings_under_way = 0;
static uint64_t outermost_telling = 0;

// Who is told may answer with a newer value. Then all are told of that, and nobody twice.
void GlobalValue::tell(const StringName &p_name, Interpreter *p_writer, Watchers p_watchers) {
	outermost_telling += tellings_under_way == 0;
	tellings_under_way++;
	LocalVector<uint64_t> ids;
	if (p_writer) {
		ids.push_back(p_writer->machine->id());
	}
	Follower *writer = p_writer ? followers.getptr(ids[0]) : nullptr;
	if (writer && given_up_in == outermost_telling) {
		writer->last_word_in = outermost_telling;
	}
	for (const KeyValue<uint64_t, Follower> &follower : followers) {
		if (follower.value.has_news) {
			ids.push_back(follower.key);
		}
	}
	for (uint32_t i = 0; i < ids.size(); i++) {
		Follower *follower = followers.getptr(ids[i]);
		if (!follower || !std::exchange(follower->has_news, false) ||
				(follower->interpreter != p_writer && follower->last_word_in == outermost_telling)) {
			continue;
		}
		AtWork work(*follower->interpreter);
		if (work->follows(p_name)) {
			work->hear_of(p_name, follower->interpreter == p_writer ? p_watchers : TELL_WATCHERS);
			// Those who can't agree would go on for ever: each knows only how often it was told itself.
			given_up_in = work->runaways.has(p_name) ? outermost_telling : given_up_in;
		} else {
			followers.erase(ids[i]);
		}
	}
	tellings_under_way--;
}
