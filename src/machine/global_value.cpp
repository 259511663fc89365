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
	Variant &held = SceneRegistry::get().global_values[p_name];
	held = as_variable_takes(held.get_type(), p_value);
	const Variant taken = held;
	// Each of a crowd may say in every frame that all is well.
	const bool is_news = is_followed() && (std::exchange(is_news_to_some, false) || !is_just(value, taken));
	if (is_news) {
		for (KeyValue<uint64_t, Follower> &follower : followers) {
			Interpreter &interpreter = *follower.value.interpreter;
			interpreter.take_up_dependents(p_name);
			// One that is still to be told may have looked meanwhile, so it is told even if all is as it was.
			follower.value.had = follower.value.had ? Variant() : interpreter.machine->get_value(p_name);
		}
	}
	// What it held may have something to say as it goes, so it goes last.
	const Variant before = std::exchange(value, taken);
	writes++;
	if (DebuggerLink::is_active() && !std::exchange(is_to_be_reported, true)) {
		callable_mp_static(&report).call_deferred(p_name);
	}
	if (is_news) {
		tell(p_name, p_writer, p_watchers);
	}
}

void GlobalValue::begin(const Variant &p_value) {
	const Variant before = std::exchange(value, p_value);
	writes++;
	is_news_to_some = is_followed();
	for (KeyValue<uint64_t, Follower> &follower : followers) {
		follower.value.had = Variant();
	}
}

void GlobalValue::tell(const StringName &p_name, Interpreter *p_writer, Watchers p_watchers) {
	LocalVector<uint64_t> ids;
	if (p_writer) {
		ids.push_back(p_writer->machine->id());
	}
	for (const KeyValue<uint64_t, Follower> &follower : followers) {
		ids.push_back(follower.key);
	}
	const bool is_first = !std::exchange(is_being_told, true);
	for (const uint64_t id : ids) {
		Follower *follower = followers.getptr(id);
		// Those who were told before it may have written a newer value, of which it has heard.
		if (!follower || !follower->had) {
			continue;
		}
		const Variant had = *std::exchange(follower->had, std::nullopt);
		AtWork work(*follower->interpreter);
		if (!work->follows(p_name)) {
			followers.erase(id);
		} else if (!work->holds(p_name, had)) {
			work->hear_of(p_name, follower->interpreter == p_writer ? p_watchers : TELL_WATCHERS);
		}
	}
	if (is_first) {
		is_being_told = is_settled = false;
	}
}
