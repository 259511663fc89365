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
	if (is_settled) {
		return;
	}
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

// Who is told may answer with a newer value. Then all are told of that, and nobody twice.
void GlobalValue::tell(const StringName &p_name, Interpreter *p_writer, Watchers p_watchers) {
	if (has_run_away) {
		return;
	}
	tellings++;
	LocalVector<uint64_t> ids;
	if (p_writer) {
		ids.push_back(p_writer->machine->id());
	}
	add_those_with_news(ids);
	for (uint32_t i = 0; i < ids.size() && !has_run_away; i++) {
		tell_one(p_name, ids[i], p_writer, p_watchers);
	}
	if (--tellings > 0 || !has_run_away) {
		return;
	}
	// Those who can't agree would go on for ever. So each may answer once more, and what it comes to by that stays
	// until all have heard of it.
	for (const bool is_last : { false, true }) {
		is_settled = is_last;
		ids.clear();
		add_those_with_news(ids);
		for (const uint64_t id : ids) {
			tell_one(p_name, id, nullptr, TELL_WATCHERS);
		}
	}
	has_run_away = is_settled = false;
}

void GlobalValue::add_those_with_news(LocalVector<uint64_t> &r_ids) const {
	for (const KeyValue<uint64_t, Follower> &follower : followers) {
		if (follower.value.has_news) {
			r_ids.push_back(follower.key);
		}
	}
}

void GlobalValue::tell_one(const StringName &p_name, uint64_t p_id, Interpreter *p_writer, Watchers p_watchers) {
	Follower *follower = followers.getptr(p_id);
	if (!follower || !std::exchange(follower->has_news, false)) {
		return;
	}
	AtWork work(*follower->interpreter);
	if (work->follows(p_name)) {
		work->hear_of(p_name, follower->interpreter == p_writer ? p_watchers : TELL_WATCHERS);
		// Each knows only how often it was told itself, and forgets it here: it still has to hear what it comes to.
		has_run_away |= work->runaways.erase(p_name);
	} else {
		followers.erase(p_id);
	}
}
