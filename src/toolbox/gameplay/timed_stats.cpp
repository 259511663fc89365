#include "timed_stats.hpp"

#include "base/addon_scripts.hpp"
#include "base/beside.hpp"
#include "base/late_call.hpp"
#include "base/values.hpp"
#include "machine/machine.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/nodes/game_timer.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

#include <algorithm>

using namespace godot;

namespace {

struct TimedChange {
	StringName stat;
	String source;
	// A timer can't be stopped. One that is no longer named here ends without effect.
	uint64_t timer = 0;
};

using TimedChanges = std::vector<TimedChange>;

// By machine.
Beside<TimedChanges> timed;
// What a machine that has gone left in a global value, and what that was without the change. By the timer.
struct Left {
	Variant changed;
	Variant without;
};
Beside<Left> left_behind;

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
	for (const TimedChange &change : changes) {
		const Variant changed = stand_in->get_value(stat);
		take_away(stand_in, change);
		then(change, Left{ changed, stand_in->get_value(stat) });
	}
	memdelete(stand_in);
}

bool shares(TWMachineBase *machine, const StringName &stat) {
	const TWMachine *node = machine->as_machine_node();
	return node && node->is_global_value(stat);
}

// The machine and, for a global value, all that share it.
template <typename F>
void each_machine_with(TWMachineBase *machine, const StringName &stat, F then) {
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

void note_what_stays(TWMachineBase *machine, const LateArguments &) {
	for (const TimedChange &one : changes_of(machine)) {
		if (shares(machine, one.stat)) {
			each_without(machine, one.stat, [](const TimedChange &change, const Left &left) {
				if (const Object *timer = ObjectDB::get_instance(change.timer)) {
					left_behind.of(timer) = left;
				}
			});
		}
	}
}

void run_out(const SceneTreeTimer *timer, uint64_t machine_id, const TimedChange &change) {
	if (TWMachine *machine = Object::cast_to<TWMachine>(ObjectDB::get_instance(machine_id))) {
		for (const TimedChange &latest : changes_of(machine, change.stat)) {
			if (latest.timer == change.timer) {
				forget_time(machine, change.stat, change.source);
				return take_away(machine, change);
			}
		}
		return;
	}
	const Left *left = left_behind.find(timer);
	// Another scene may have put it back already.
	if (left && TWMachine::global_value(change.stat) == left->changed) {
		TWMachine::set_global_value(change.stat, Variant(left->without));
	}
}

} // namespace

void godot::run_out_later(TWMachineBase *machine, const StringName &stat, const String &source, double seconds) {
	forget_time(machine, stat, source);
	const Ref<SceneTreeTimer> timer = machine->get_tree()->create_timer(seconds, runs_through_pause(machine));
	const TimedChange change = { stat, source, timer->get_instance_id() };
	if (!timed.find(machine)) {
		machine->connect(TW_NAME("tree_exiting"), late_call(machine, "Modify Stat: machine leaves", &note_what_stays));
	}
	timed.of(machine).push_back(change);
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
		if (timer && timer->get_time_left() > 0) {
			running.push_back(Array::make(change.stat, change.source, timer->get_time_left()));
		}
	}
	return running;
}

Variant godot::lasting_stat(TWMachineBase *machine, const StringName &stat) {
	Variant value = machine ? machine->get_value(stat) : TWMachine::global_value(stat);
	each_machine_with(machine, stat, [&](const TWMachineBase *each) {
		each_without(each, stat, [&](const TimedChange &, const Left &left) {
			value = worked_out(
					value, Variant::OP_SUBTRACT, worked_out(left.changed, Variant::OP_SUBTRACT, left.without));
		});
	});
	return value;
}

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

void godot::end_timed_changes() {
	for (const Variant &entry : TWMachine::machines_in_the_scene()) {
		if (TWMachine *machine = Object::cast_to<TWMachine>(object_in(entry))) {
			end_each(machine, changes_of(machine));
		}
	}
}
