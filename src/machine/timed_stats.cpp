/*
 * Remembers which stat changes run out, and ends each when its timer does. run_out_later drops an
 * earlier time for the same stat and source, starts a timer and files a Boost under its owner: the
 * machine's id, or 0 for a global value. On timeout, end_each takes the Boost out and has the
 * stats script take the change away, or writes the global value itself if the machine is gone.
 * Forgetting only drops entries, so the change stays.
 */
#include "timed_stats.hpp"

#include "base/addon_scripts.hpp"
#include "base/lasting.hpp"
#include "base/late_call.hpp"
#include "game_clock.hpp"
#include "machine.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

#include <deque>

using namespace godot;

namespace {

struct Boost {
	// It may have gone.
	uint64_t machine = 0;
	StringName stat;
	String source;
	// Of a global value: where the node was that the machine drove. The script knows by that whose change it is.
	StringName place;
	// A timer can't be stopped. One that is no longer named here ends without effect.
	uint64_t timer = 0;
};

// The oldest mostly ends first.
using Boosts = std::deque<Boost>;

// By the machine that has the variable: those of a crowd may all end in one frame. 0 is for the global values.
Lasting<HashMap<uint64_t, Boosts>> boosts;

TWMachineBase *machine_with(uint64_t id) {
	return Object::cast_to<TWMachineBase>(ObjectDB::get_instance(id));
}

// Without a machine, a stat is a global value.
uint64_t owner_of(TWMachineBase *machine, const StringName &stat) {
	const TWMachine *node = machine ? machine->as_machine_node() : nullptr;
	return !machine || (node && node->is_global_value(stat)) ? 0 : machine->id();
}

// Empty for a variable of the machine's own.
StringName place_of(TWMachineBase *machine, const StringName &stat) {
	// An owner of 0 with a machine given means that owner_of found its machine node, so that isn't
	// null here. The machine itself must not be null.
	const Node *driven = owner_of(machine, stat) == 0 ? machine->as_machine_node()->get_target() : nullptr;
	return driven && driven->is_inside_tree() ? StringName(driven->get_path()) : StringName();
}

// Reads without adding an empty list for an unknown owner, as operator[] would.
const Boosts &of_owner(uint64_t owner) {
	static const Boosts none;
	const Boosts *all = boosts.get().getptr(owner);
	return all ? *all : none;
}

// Entries leave the list before anyone acts on them, so what the script does in turn can't upset a
// walk over it. Looking up an unknown owner adds an empty list, which the check at the end removes
// again.
template <typename F>
Boosts taken_out(uint64_t owner, F is_meant) {
	Boosts found;
	Boosts &all = boosts.get()[owner];
	for (auto boost = all.begin(); boost != all.end();) {
		if (is_meant(*boost)) {
			found.push_back(*boost);
			boost = all.erase(boost);
		} else {
			++boost;
		}
	}
	if (all.empty()) {
		boosts.get().erase(owner);
	}
	return found;
}

// Of a global value also that of another machine which drives the same node, as a template does.
auto by(TWMachineBase *machine, const StringName &stat, const String &source) {
	// For a machine's own variable both places are empty and match; there the owner's list keeps
	// other machines out.
	return [=, id = machine->id(), place = place_of(machine, stat)](const Boost &boost) {
		return (boost.machine == id || is_same(boost.place, place)) && is_same(boost.stat, stat) &&
				boost.source == source;
	};
}

Dictionary without(TWMachineBase *machine, const Boosts &ending) {
	Array changes;
	for (const Boost &boost : ending) {
		if (held_parts(machine, boost.stat)) {
			changes.push_back(Array::make(boost.stat, boost.source, NodePath(boost.place)));
		}
	}
	return changes.is_empty() ? Dictionary() : Dictionary(addon::stats.call(TW_NAME("without"), machine, changes));
}

template <typename F>
void end_each(uint64_t owner, F is_meant) {
	for (const Boost &boost : taken_out(owner, is_meant)) {
		TWMachineBase *machine = machine_with(boost.machine);
		// The stat may have become global, or ceased to be, since the boost was filed.
		if (machine && owner_of(machine, boost.stat) == owner) {
			addon::stats.call(TW_NAME("take_away"), machine, boost.stat, boost.source);
			continue;
		}
		// A machine's own variable needs nothing more here. Of a global value the script works out
		// what is left, and that is written below.
		const Dictionary values = owner == 0 ? without(nullptr, { boost }) : Dictionary();
		for (const Variant &name : values.keys()) {
			TWMachine::set_global_value(name, values[name]);
		}
	}
}

void run_out_with(SceneTreeTimer *timer, TWMachineBase *machine, const StringName &stat, const String &source) {
	const uint64_t owner = owner_of(machine, stat);
	boosts.get()[owner].push_back({ machine->id(), stat, source, place_of(machine, stat), timer->get_instance_id() });
	timer->connect(TW_NAME("timeout"),
			late_call(timer, "Modify Stat: run out", [owner](const SceneTreeTimer *over, const LateArguments &) {
				// Matches by timer, so a boost that has been given another time since isn't ended
				// by the old one.
				end_each(owner, [id = over->get_instance_id()](const Boost &each) { return each.timer == id; });
			}));
}

SceneTreeTimer *timer_of(const Boost &boost) {
	return Object::cast_to<SceneTreeTimer>(ObjectDB::get_instance(boost.timer));
}

} // namespace

void godot::run_out_later(TWMachineBase *machine, const StringName &stat, const String &source, double seconds) {
	ERR_FAIL_NULL(machine);
	forget_time(machine, stat, source);
	ERR_FAIL_COND(!machine->is_inside_tree());
	// The tree holds the timer until it runs out, so it outlives this Ref.
	const Ref<SceneTreeTimer> timer = machine->get_tree()->create_timer(seconds, runs_through_pause(machine));
	run_out_with(timer.ptr(), machine, stat, source);
}

void godot::forget_time(TWMachineBase *machine, const StringName &stat, const String &source) {
	ERR_FAIL_NULL(machine);
	taken_out(owner_of(machine, stat), by(machine, stat, source));
}

void godot::forget_times(TWMachineBase *machine) {
	ERR_FAIL_NULL(machine);
	boosts.get().erase(machine->id());
	taken_out(0, [&](const Boost &boost) { return boost.machine == machine->id(); });
}

TypedArray<Array> godot::running_out(TWMachineBase *machine) {
	TypedArray<Array> running;
	ERR_FAIL_NULL_V(machine, running);
	for (const uint64_t owner : { machine->id(), uint64_t(0) }) {
		for (const Boost &boost : of_owner(owner)) {
			// The list of global values is common to all machines, so the boosts of others are
			// skipped.
			const SceneTreeTimer *timer = boost.machine == machine->id() ? timer_of(boost) : nullptr;
			if (timer && timer->get_time_left() > 0) {
				running.push_back(Array::make(boost.stat, boost.source, timer->get_time_left()));
			}
		}
	}
	return running;
}

void godot::end_boosts(TWMachineBase *machine, const StringName &stat) {
	end_each(owner_of(machine, stat), [&](const Boost &boost) { return is_same(boost.stat, stat); });
}

void godot::end_boosts(const TWMachineBase *machine) {
	end_each(machine->id(), [](const Boost &) { return true; });
}

void godot::take_over_boosts(TWMachineBase *machine, TWMachineBase *from, const StringName &stat) {
	const auto is_meant = [&](const Boost &boost) { return boost.machine == from->id() && is_same(boost.stat, stat); };
	for (const Boost &boost : taken_out(owner_of(from, stat), is_meant)) {
		// First, so that the machine keeps one time per stat and source. The same timer then goes
		// on: with 4 of 10 seconds left, the boost ends in 4.
		forget_time(machine, stat, boost.source);
		if (SceneTreeTimer *timer = timer_of(boost)) {
			run_out_with(timer, machine, stat, boost.source);
		}
	}
}

StringName godot::parts_of(const StringName &stat) {
	return "parts of " + String(stat);
}

Variant godot::held_parts(TWMachineBase *machine, const StringName &stat) {
	return owner_of(machine, stat) == 0 ? TWMachine::global_value(parts_of(stat)) : machine->get_value(parts_of(stat));
}

// For speed and jump this gives speed, jump, parts of speed, parts of jump. The caller's array
// stays as it was.
Array godot::with_their_parts(const Array &names) {
	Array all = names.duplicate();
	for (const Variant &name : names) {
		all.push_back(parts_of(name));
	}
	return all;
}

// Takes nothing out: the boosts run on while the script works out the values without them.
Dictionary godot::lasting_stats(TWMachineBase *machine) {
	return without(machine, of_owner(machine ? machine->id() : 0));
}
