/*
 * Keeps one compiled form for each state that is asked for, under its instance ID, so that
 * machines needn't read the state's lists anew each time. of() finds or makes the form, and
 * actions() and transitions() compile a list at first use and again once its ListVersion no longer
 * fits. HeldState counts the holders and keeps the state alive for them, and forget() deletes the
 * form. The map belongs to the machines' thread: IDs that come from other threads wait in a list
 * for the next of().
 */
#include "compiled_state.hpp"

#include "base/lasting.hpp"
#include "design/kind_record.hpp"
#include "design/walk.hpp"
#include "scene_registry.hpp"

#include <atomic>
#include <mutex>
#include <thread>
#include <vector>

using namespace godot;
using namespace godot::running;

static HashMap<uint64_t, CompiledState *> *states = nullptr;
// Its keys stay where they are as it grows.
static Lasting<NameMap<bool>> lasting_names;

LastingName::LastingName(const StringName &p_name) : name(&lasting_names.get().insert(p_name, true)->key) {}

// The first holder takes the reference that serves for all. Later ones find it set and only add to
// the count.
HeldState::HeldState(Resource *p_state) : Held(p_state ? &CompiledState::of(p_state) : nullptr) {
	if (p_state && (*this)->held.is_null()) {
		(*this)->held = Ref<Resource>(p_state);
	}
}

// The state may end with this, and take its compiled form along.
void CompiledState::let_go() {
	// With this second reference the state can't end before the function returns. Otherwise
	// unref() could delete this object while still working on its member.
	const Ref<Resource> last = held;
	held.unref();
}

// Machines run on one thread, which loads the library. A design that they have run may end on any other.
static const std::thread::id machines_thread = std::this_thread::get_id();
static std::mutex mutex;
static std::vector<uint64_t> ended_elsewhere;
static std::atomic<bool> some_ended_elsewhere = false;

static void forget_those_ended_elsewhere() {
	std::unique_lock<std::mutex> lock(mutex);
	const std::vector<uint64_t> ended = std::exchange(ended_elsewhere, {});
	some_ended_elsewhere = false;
	// Unlocked before anything is deleted: the mutex isn't recursive, and other threads shouldn't
	// wait for the deleting.
	lock.unlock();
	for (const uint64_t id : ended) {
		CompiledState::forget(id);
	}
}

CompiledState &CompiledState::of(Resource *p_state) {
	if (!states) {
		states = memnew((HashMap<uint64_t, CompiledState *>));
	}
	// A flag that is seen late only puts the cleanup off until a later call.
	if (unlikely(some_ended_elsewhere.load(std::memory_order_relaxed))) {
		forget_those_ended_elsewhere();
	}
	CompiledState *&compiled = (*states)[p_state->get_instance_id()];
	if (!compiled) {
		compiled = memnew(CompiledState(p_state));
	}
	return *compiled;
}

// What is deleted here may hold the last reference to other states, which then come here in turn.

void CompiledState::forget(uint64_t p_state_id) {
	if (std::this_thread::get_id() != machines_thread) {
		const std::lock_guard<std::mutex> lock(mutex);
		ended_elsewhere.push_back(p_state_id);
		some_ended_elsewhere = true;
		return;
	}
	CompiledState **found = states ? states->getptr(p_state_id) : nullptr;
	if (found) {
		// Taken out of the map before it is deleted, since deleting may come back here for other
		// states and change the map. `found` must not be used after the erase.
		CompiledState *compiled = *found;
		states->erase(p_state_id);
		memdelete(compiled);
	}
}

static const AtTheEnd forget_states([] {
	HashMap<uint64_t, CompiledState *> *released = states;
	// Cleared first, so that a forget() set off by the deletes below finds no map. It would
	// otherwise erase entries from the one being walked.
	states = nullptr;
	if (released) {
		for (const KeyValue<uint64_t, CompiledState *> &entry : *released) {
			memdelete(entry.value);
		}
		memdelete(released);
	}
});

CompiledState::CompiledState(Resource *p_state) : state(p_state), ours(Object::cast_to<TWMachineState>(p_state)) {
	if (ours) {
		ours->forget = &CompiledState::forget;
	}
}

ListVersion::ListVersion(const Array &p_list) : kept(p_list.duplicate()) {
	entries.resize(p_list.size());
	for (uint32_t i = 0; i < entries.size(); i++) {
		std::memcpy(entries[i].of_entry, static_cast<const void *>(&p_list[i]), sizeof(Variant));
	}
}

// Equal bytes settle it quickly, and `kept` makes sure that they still mean the same object.
// Different bytes only lead to a real comparison: [A, B] turned into [B, A] differs at entry 0,
// and then as a whole too.
bool ListVersion::is_of(const Array &p_list) const {
	if (edit != newest_edit || p_list.size() != int64_t(entries.size())) {
		return false;
	}
	for (uint32_t i = 0; i < entries.size(); i++) {
		if (std::memcmp(entries[i].of_entry, static_cast<const void *>(&p_list[i]), sizeof(Variant)) != 0) {
			return p_list == kept;
		}
	}
	return true;
}

// Replaces only this pointer's share. Old actions live on with whoever holds them, but old
// transitions are deleted at once, so a reference from transitions() mustn't be kept across
// another call.
template <typename Compiled, template <typename...> class Pointer>
static void compile(Pointer<Compiled> &r_compiled, const Array &p_list) {
	if (!r_compiled || !r_compiled->version.is_of(p_list)) {
		r_compiled = Pointer<Compiled>(new Compiled(p_list));
	}
}

const Held<const CompiledActions> &CompiledState::actions() {
	if (ours) {
		compile(compiled_actions, ours->actions);
	} else {
		compile(compiled_actions, state->get(TW_NAME("actions")));
	}
	return compiled_actions;
}

const CompiledTransitions &CompiledState::transitions() {
	if (ours) {
		compile(compiled_transitions, ours->transitions);
	} else {
		compile(compiled_transitions, state->get(TW_NAME("transitions")));
	}
	return *compiled_transitions;
}

StringName CompiledState::name() const {
	return ours ? ours->get_state_name() : StringName(state->get(TW_NAME("state_name")));
}

bool CompiledState::is_named(const StringName &p_name) const {
	return ours ? is_same(ours->peek_state_name(), p_name) : is_same(name(), p_name);
}

bool CompiledState::is_end_state() const {
	return ours ? ours->get_is_end_state() : bool(state->get(TW_NAME("is_end_state")));
}

bool CompiledState::pauses_here() const {
	return ours ? ours->get_pause_here() : bool(state->get(TW_NAME("pause_here")));
}

// Groups of parallel states count one region each, and sub-states beside them add none. Sub-states
// alone make a single region, however many they are.
uint32_t CompiledState::region_count() const {
	if (!ours) {
		return Array(state->call(TW_NAME("inner_starts"))).size();
	}
	if (ours->parallel_states.is_empty()) {
		return !ours->sub_states.is_empty();
	}
	uint32_t groups = 0;
	each<TWMachineParallelState>(ours->parallel_states, [&](const TWMachineParallelState *) { groups++; });
	return groups;
}

HeldState CompiledState::start_of_region(uint32_t p_region) const {
	if (!ours) {
		return HeldState(Ref<Resource>(Array(state->call(TW_NAME("inner_starts")))[p_region]).ptr());
	}
	if (ours->parallel_states.is_empty()) {
		return HeldState(ours->first_sub_state().ptr());
	}
	HeldState start;
	uint32_t region = 0;
	each<TWMachineParallelState>(ours->parallel_states, [&](const TWMachineParallelState *group) {
		if (region++ == p_region) {
			start = HeldState(group->first_state().ptr());
		}
	});
	return start;
}

// Sub-state A beside the groups [B, C] and [D] gives A -1, B and C 0, and D 1. Without the groups,
// A gets 0.
LocalVector<CompiledState::Inner> CompiledState::inner_states() const {
	LocalVector<Inner> inner;
	if (ours && ours->sub_states.is_empty() && ours->parallel_states.is_empty()) {
		return inner;
	}
	const Array groups = ours ? Array(ours->parallel_states) : Array(state->get(TW_NAME("parallel_states")));
	const Array sub_states = ours ? Array(ours->sub_states) : Array(state->get(TW_NAME("sub_states")));
	each<Resource>(sub_states, [&](Resource *sub_state) {
		inner.push_back({ HeldState(sub_state), groups.is_empty() ? 0 : -1 });
	});
	int32_t region = 0;
	each<Resource>(groups, [&](Resource *group) {
		each<Resource>(group->get(TW_NAME("states")), [&](Resource *parallel) {
			inner.push_back({ HeldState(parallel), region });
		});
		region++;
	});
	return inner;
}

CompiledActions::CompiledActions(const Array &p_actions) : version(p_actions) {
	for (uint32_t i = 0; i < version.kept.size(); i++) {
		Object *action = version.kept[i];
		// An empty place gets a slot too, so that slot numbers stay the same as places in the
		// list.
		slots.push_back(CompiledAction(action));
		if (action) {
			const TWMachineAction *ours = slots[i].ours;
			const PackedStringArray variables = ours ? ours->variables_to_watch()
					: action->has_method(TW_NAME("variables_to_watch"))
					? PackedStringArray(action->call(TW_NAME("variables_to_watch")))
					: PackedStringArray();
			for (const String &variable : variables) {
				watch(variable, i);
			}
		}
	}
}

// If slot 0 watches hp and slot 2 watches hp and ammo, the result is hp by 0 and 2, and ammo by 2.
void CompiledActions::watch(const StringName &p_variable, uint32_t p_slot) {
	for (Watched &one : watched) {
		if (is_same(one.variable.get(), p_variable)) {
			one.by.push_back(p_slot);
			return;
		}
	}
	watched.push_back({ LastingName(p_variable), {} });
	watched[watched.size() - 1].by.push_back(p_slot);
}

// These answers are asked for once and stay until the list is compiled again, which a changed
// setting of the action doesn't bring about by itself. An empty place keeps every flag false.
CompiledAction::CompiledAction(Object *p_action) : action(p_action), ours(Object::cast_to<TWMachineAction>(p_action)) {
	if (!action) {
		return;
	}
	kind = record_behind(action);
	if (ours) {
		wants_physics = ours->wants_physics();
		wants_updates = ours->has_update() && ours->needs_every_tick();
		works_after_finishing = ours->has_update() && ours->works_after_finishing();
		has_exit = ours->has_exit();
		return;
	}
	const auto says = [&](const StringName &question, bool otherwise) {
		return action->has_method(question) ? bool(action->call(question)) : otherwise;
	};
	wants_physics = says(TW_NAME("wants_physics"), false);
	wants_updates = action->has_method(TW_NAME("update")) && says(TW_NAME("needs_every_tick"), true);
	works_after_finishing = says(TW_NAME("works_after_finishing"), false);
	has_exit = action->has_method(TW_NAME("exit"));
}

CompiledTransitions::CompiledTransitions(const Array &p_transitions) : version(p_transitions) {
	each<Resource>(p_transitions, [&](Resource *transition) {
		// A transition's settings are copied below, and ListVersion can't see them change by
		// comparing entries. This callback is for that.
		if (TWMachineTransition *ours = Object::cast_to<TWMachineTransition>(transition)) {
			ours->forget = &SceneRegistry::forget_transitions;
		}
		const StringName event = transition->get(TW_NAME("event"));
		// Transitions without an event are left out, so a place in `entries` may differ from the
		// one in the list.
		if (!is_empty(event)) {
			entries.push_back({ LastingName(event), LastingName(transition->get(TW_NAME("store_data_in"))),
					transition->get(TW_NAME("to_state")) });
		}
	});
}
