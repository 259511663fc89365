/*
 * Lets a change to a stat run out after some seconds. Each machine has a list of its timed
 * changes, and each change names the timer that ends it. When that timer is over, run_out takes
 * the change away only if the list still names the timer. A machine that leaves the tree notes by
 * timer what has to be put back in values that outlive it. The values without these changes can be
 * worked out while the changes go on, or put in place for as long as a TimedChangesOff exists.
 */
#include "timed_stats.hpp"

#include "base/addon_scripts.hpp"
#include "base/beside.hpp"
#include "base/late_call.hpp"
#include "base/values.hpp"
#include "kind/readers.hpp"
#include "machine/before_start.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/nodes/game_timer.hpp"
#include "toolbox/variables/shared.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

#include <algorithm>

using namespace godot;

namespace {

// Stat and source together name a change. run_out_later forgets the pair before it adds it, so a
// list holds each pair once at most.
struct TimedChange {
	StringName stat;
	String source;
	// A timer can't be stopped. One that is no longer named here ends without effect.
	uint64_t timer = 0;
};

using TimedChanges = std::vector<TimedChange>;

// By machine.
Beside<TimedChanges> timed;
// What a machine that has gone left behind in a global value, or in one that its design carries over to the next scene.
// By the timer.
struct Left {
	// The value with the change still in it. clear_away writes only where it finds this one.
	Variant changed;
	Variant without;
	// Of a design that carries over, and the name of the node that the machine worked on.
	uint64_t design = 0;
	StringName target;
};
Beside<Left> left_behind;

// Hands out a copy, so that callers can go through it while forget_time erases from the machine's
// own list.
TimedChanges changes_of(const TWMachineBase *machine) {
	const TimedChanges *all = timed.find(machine);
	return all ? *all : TimedChanges();
}

TimedChanges changes_of(const TWMachineBase *machine, const StringName &stat) {
	TimedChanges changes = changes_of(machine);
	changes.erase(std::remove_if(changes.begin(), changes.end(),
						  [&](const TimedChange &change) { return !is_same(change.stat, stat); }),
			changes.end());
	return changes;
}

void take_away(TWMachineBase *machine, const TimedChange &change) {
	addon::stats.call(TW_NAME("take_away"), machine, change.stat, change.source);
}

// What the stat would be without one change after the other. A stand-in with the machine's records is asked: nobody who
// watches the machine may hear of it.
template <typename F>
void each_without(const TWMachineBase *machine, const StringName &stat, F then) {
	const TimedChanges changes = changes_of(machine, stat);
	if (changes.empty()) {
		return;
	}
	TWMachine *stand_in = memnew(TWMachine);
	for (const Variant &name : machine->get_meta_list()) {
		stand_in->set_meta(name, own_copy(machine->get_meta(name)));
	}
	stand_in->set_value(stat, machine->get_value(stat));
	// None is put back before the next comes off, so each pair begins where the last one ended.
	// With a value of 15 that holds additions of 3 and then 2, the pairs are 15 and 12, then 12
	// and 10.
	for (const TimedChange &change : changes) {
		const Variant changed = stand_in->get_value(stat);
		take_away(stand_in, change);
		then(change, Left{ changed, stand_in->get_value(stat), 0, StringName() });
	}
	memdelete(stand_in);
}

// The machine and, for a global value, all that share it.
template <typename F>
void each_machine_with(TWMachineBase *machine, const StringName &stat, F then) {
	// A value that isn't shared concerns this machine alone. Without a machine the name is taken
	// for a global value's.
	if (machine && !shares(machine, stat)) {
		return then(machine);
	}
	for (const Variant &entry : TWMachine::machines_in_the_scene()) {
		TWMachine *other = Object::cast_to<TWMachine>(object_in(entry));
		if (other && shares(other, stat)) {
			then(other);
		}
	}
}

// Runs on tree_exiting, while the machine's values and the node it works on can still be asked. A
// change to a value that is neither global nor carried over needs no record.
void note_what_stays(TWMachineBase *leaving, const LateArguments &) {
	const TWMachine *machine = leaving->as_machine_node();
	const Ref<TWMachineTemplate> design = machine ? machine->get_template() : Ref<TWMachineTemplate>();
	const Node *target = worked_on_by(leaving);
	const bool is_carried = design.is_valid() && design->get_carries_over() && target;
	for (const TimedChange &one : changes_of(leaving)) {
		const bool is_global = shares(leaving, one.stat);
		if (!is_global && !is_carried) {
			continue;
		}
		each_without(leaving, one.stat, [&](const TimedChange &change, Left left) {
			if (!is_global) {
				left.design = design->get_instance_id();
				left.target = target->get_name();
			}
			// The record hangs on the timer, since the timer is what comes back for it. The
			// machine may be gone by then.
			if (const Object *timer = ObjectDB::get_instance(change.timer)) {
				left_behind.of(timer) = left;
			}
		});
	}
}

// Another scene may have put it back already.
void clear_away(const StringName &stat, const Left &left) {
	// A design of 0 marks a global value. If 15 was noted as changed and 12 as without, 15 goes
	// back to 12, but a value that has become 20 since stays.
	if (left.design == 0) {
		if (TWMachine::global_value(stat) == left.changed) {
			TWMachine::set_global_value(stat, left.without);
		}
		return;
	}
	for (const Variant &entry : TWMachine::machines_in_the_scene()) {
		TWMachine *heir = Object::cast_to<TWMachine>(object_in(entry));
		const Node *target = heir ? worked_on_by(heir) : nullptr;
		// The heir must have the same design, work on a node of the same name and still hold the
		// changed value. Otherwise it is left alone.
		if (target && target->get_name() == left.target && heir->get_template().is_valid() &&
				heir->get_template()->get_instance_id() == left.design && heir->get_value(stat) == left.changed) {
			heir->set_value(stat, left.without);
		}
	}
}

void run_out(const SceneTreeTimer *timer, uint64_t machine_id, const TimedChange &change) {
	TWMachine *machine = Object::cast_to<TWMachine>(ObjectDB::get_instance(machine_id));
	// The record counts only once the machine no longer exists. One that merely left the tree
	// still has its own list.
	if (const Left *left = machine ? nullptr : left_behind.find(timer)) {
		return clear_away(change.stat, Left(*left));
	}
	for (const TimedChange &latest : machine ? changes_of(machine, change.stat) : TimedChanges()) {
		// A renewed change has the same stat and source but another timer, so the earlier timer
		// finds no match here and does nothing.
		if (latest.timer == change.timer) {
			forget_time(machine, change.stat, change.source);
			return take_away(machine, change);
		}
	}
}

} // namespace

void godot::run_out_later(TWMachineBase *machine, const StringName &stat, const String &source, double seconds) {
	// Drops the earlier entry without touching the stat. Its timer still fires, but finds itself
	// no longer named.
	forget_time(machine, stat, source);
	const Ref<SceneTreeTimer> timer = machine->get_tree()->create_timer(seconds, runs_through_pause(machine));
	const TimedChange change = { stat, source, timer->get_instance_id() };
	// Must come before the list is made below: a missing list is the sign that the machine isn't
	// connected yet. forget_times empties the list but leaves it there, so the signal isn't
	// connected twice.
	if (!timed.find(machine)) {
		machine->connect(TW_NAME("tree_exiting"), late_call(machine, "Modify Stat: machine leaves", &note_what_stays));
	}
	timed.of(machine).push_back(change);
	// Takes the machine's id and not its pointer, as the machine may be freed before the time is
	// up.
	timer->connect(TW_NAME("timeout"),
			late_call(timer.ptr(), "Modify Stat: run out",
					[machine_id = machine->get_instance_id(), change](
							SceneTreeTimer *over, const LateArguments &) { run_out(over, machine_id, change); }));
}

void godot::forget_time(const TWMachineBase *machine, const StringName &stat, const String &source) {
	if (TimedChanges *all = timed.find(machine)) {
		all->erase(std::remove_if(all->begin(), all->end(),
						   [&](const TimedChange &change) {
							   return is_same(change.stat, stat) && change.source == source;
						   }),
				all->end());
	}
}

void godot::forget_times(const TWMachineBase *machine) {
	if (TimedChanges *all = timed.find(machine)) {
		all->clear();
	}
}

TypedArray<Array> godot::running_out(const TWMachineBase *machine) {
	TypedArray<Array> running;
	for (const TimedChange &change : changes_of(machine)) {
		const SceneTreeTimer *timer = Object::cast_to<SceneTreeTimer>(ObjectDB::get_instance(change.timer));
		// A timer that is gone or has reached 0 is left out, even if its change is still listed.
		if (timer && timer->get_time_left() > 0) {
			running.push_back(Array::make(change.stat, change.source, timer->get_time_left()));
		}
	}
	return running;
}

Variant godot::lasting_stat(TWMachineBase *machine, const StringName &stat) {
	Variant value = machine ? machine->get_value(stat) : TWMachine::global_value(stat);
	// Subtracts what each change added, because several machines may have changed one global
	// value. If it is 20 and one machine's change added 5 and another's 3, each machine alone
	// would give 15 or 17, but the differences give 12.
	each_machine_with(machine, stat, [&](const TWMachineBase *each) {
		each_without(each, stat, [&](const TimedChange &, const Left &left) {
			value = worked_out(
					value, Variant::OP_SUBTRACT, worked_out(left.changed, Variant::OP_SUBTRACT, left.without));
		});
	});
	return value;
}

TimedChangesOff::TimedChangesOff() {
	for (const Variant &entry : TWMachine::machines_in_the_scene()) {
		TWMachine *machine = Object::cast_to<TWMachine>(object_in(entry));
		const TimedChanges changes = machine ? changes_of(machine) : TimedChanges();
		if (changes.empty()) {
			continue;
		}
		// The values are kept as they are now, for the destructor to put back. Machines without
		// timed changes are left out.
		values.emplace_back(MachineHandle(machine), machine->get_values());
		// Works on a duplicate, or the lasting values would overwrite the ones that were just
		// kept.
		Dictionary lasting = values.back().second.duplicate();
		for (const TimedChange &change : changes) {
			lasting[change.stat] = lasting_stat(machine, change.stat);
		}
		machine->set(TW_NAME("values"), lasting);
	}
}

TimedChangesOff::~TimedChangesOff() {
	for (const auto &[machine, all] : values) {
		// A machine may have been freed in the meantime.
		if (machine.get()) {
			machine.get()->set(TW_NAME("values"), all);
		}
	}
}

// The list must be a copy, since forget_time erases from the machine's own while this goes through
// it. The handle is asked before each step, in case taking a change away ends the machine.
static void end_each(TWMachineBase *machine, const TimedChanges &changes) {
	const MachineHandle held(machine);
	for (const TimedChange &change : changes) {
		if (held.get()) {
			forget_time(held.get(), change.stat, change.source);
			take_away(held.get(), change);
		}
	}
}

void godot::end_timed_changes(TWMachineBase *machine, const StringName &stat) {
	each_machine_with(machine, stat, [&](TWMachineBase *each) { end_each(each, changes_of(each, stat)); });
}

// A global value goes on as it is.
static const BeforeStart with_timed_changes([](TWMachineBase *machine) {
	// Only this copy loses the global ones. They stay in the machine's own list, and their timers
	// go on.
	TimedChanges changes = changes_of(machine);
	changes.erase(std::remove_if(changes.begin(), changes.end(),
						  [&](const TimedChange &change) { return shares(machine, change.stat); }),
			changes.end());
	end_each(machine, changes);
});

void godot::end_timed_changes() {
	for (const Variant &entry : TWMachine::machines_in_the_scene()) {
		if (TWMachine *machine = Object::cast_to<TWMachine>(object_in(entry))) {
			end_each(machine, changes_of(machine));
		}
	}
}
