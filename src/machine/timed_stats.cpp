#include "timed_stats.hpp"

#include "base/addon_scripts.hpp"
#include "base/lasting.hpp"
#include "base/late_call.hpp"
#include "base/values.hpp"
#include "game_clock.hpp"
#include "machine.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

#include <algorithm>
#include <vector>

using namespace godot;

namespace {

struct Boost {
	StringName stat;
	String source;
	// For whom the add-on's script made it. 0 when the script knows nothing of it.
	uint64_t machine = 0;
	// A script brought it along from another scene, or other machines change the value meanwhile. What the stats script
	// makes of it in the end may not fit the value.
	bool may_not_fit = false;
	// What of the value goes with it.
	double share = 0;
	// A timer can't be stopped. One that is no longer named here ends without effect.
	uint64_t timer = 0;
	// Higher than that of all before it.
	uint64_t number = 0;
};

using Boosts = std::vector<Boost>;

// By the machine that has the variable, which may have gone. The global values have 0.
Lasting<HashMap<uint64_t, Boosts>> boosts;
uint64_t boosts_yet = 0;

TWMachineBase *machine_with(uint64_t id) {
	return Object::cast_to<TWMachineBase>(ObjectDB::get_instance(id));
}

uint64_t owner_of(TWMachineBase *machine, const StringName &stat) {
	const TWMachine *node = machine ? machine->as_machine_node() : nullptr;
	return !machine || (node && node->is_global_value(stat)) ? 0 : machine->id();
}

template <typename F>
void each_boost(uint64_t owner, F visit) {
	if (Boosts *all = boosts.get().getptr(owner)) {
		std::for_each(all->begin(), all->end(), visit);
	}
}

template <typename F>
Boosts taken_out(uint64_t owner, F is_meant) {
	Boosts taken;
	Boosts left;
	each_boost(owner, [&](const Boost &boost) { (is_meant(boost) ? taken : left).push_back(boost); });
	if (left.empty()) {
		boosts.get().erase(owner);
	} else {
		boosts.get()[owner] = left;
	}
	return taken;
}

// The machine's, and what one that has gone left behind.
auto by(const TWMachineBase *machine, const StringName &stat, const String &source) {
	return [=](const Boost &boost) {
		return is_same(boost.stat, stat) && boost.source == source &&
				(boost.machine == machine->id() || !machine_with(boost.machine));
	};
}

template <typename F>
Boosts left_behind(F is_meant) {
	for (const KeyValue<uint64_t, Boosts> &entry : boosts.get()) {
		if (entry.key && !machine_with(entry.key) && std::any_of(entry.value.begin(), entry.value.end(), is_meant)) {
			return taken_out(entry.key, is_meant);
		}
	}
	return Boosts();
}

Variant without(const Variant &value, double share) {
	if (value.get_type() == Variant::INT) {
		return int64_t(value) - to_whole(share);
	}
	return value.get_type() == Variant::FLOAT ? Variant(double(value) - share) : value;
}

void take_off(uint64_t owner, const StringName &stat, double share) {
	if (owner == 0) {
		TWMachine::set_global_value(stat, without(TWMachine::global_value(stat), share));
	} else if (TWMachineBase *machine = machine_with(owner)) {
		machine->set_value(stat, without(machine->get_value(stat), share));
	}
}

void end(uint64_t owner, const Boost &boost) {
	const MachineHandle machine(machine_with(boost.machine));
	if (!machine.get()) {
		return take_off(owner, boost.stat, boost.share);
	}
	const bool has_the_value = owner_of(machine.get(), boost.stat) == owner;
	const double lasting = as_number(lasting_stat(machine.get(), boost.stat)) - boost.share;
	addon::stats.call(TW_NAME("take_away"), machine.get(), boost.stat, boost.source);
	if (!has_the_value) {
		// Outside the tree it has the global value for itself.
		return take_off(owner, boost.stat, boost.share);
	}
	// What lasts stays as it was, so the difference belongs to those that still run.
	const double more = machine.get() ? as_number(lasting_stat(machine.get(), boost.stat)) - lasting : 0.0;
	Boost *other = nullptr;
	each_boost(owner, [&](Boost &each) { other = is_same(each.stat, boost.stat) ? &each : other; });
	if (other) {
		other->share += more;
		other->may_not_fit |= boost.may_not_fit;
	} else if (boost.may_not_fit && !Math::is_zero_approx(more)) {
		take_off(owner, boost.stat, more);
	}
}

template <typename F>
bool end_each(uint64_t owner, F is_meant) {
	const Boosts ending = taken_out(owner, is_meant);
	for (const Boost &boost : ending) {
		end(owner, boost);
	}
	return !ending.empty();
}

SceneTreeTimer *timer_of(const Boost &boost) {
	return Object::cast_to<SceneTreeTimer>(ObjectDB::get_instance(boost.timer));
}

void run_out_with(SceneTreeTimer *timer, uint64_t owner, Boost boost) {
	boost.timer = timer->get_instance_id();
	boost.number = ++boosts_yet;
	each_boost(owner, [&](Boost &other) {
		if (is_same(other.stat, boost.stat) && other.machine != boost.machine) {
			other.may_not_fit = boost.may_not_fit = true;
		}
	});
	boosts.get()[owner].push_back(boost);
	timer->connect(TW_NAME("timeout"),
			late_call(timer, "Modify Stat: run out", [owner](const SceneTreeTimer *over, const LateArguments &) {
				end_each(owner, [&](const Boost &each) { return each.timer == over->get_instance_id(); });
			}));
}

} // namespace

void godot::change_stats(TWMachineBase *machine, const Array &stats, const std::function<void()> &change) {
	const MachineHandle held(machine);
	const Dictionary lasting = lasting_values(machine, stats);
	const uint64_t before = boosts_yet;
	change();
	for (const uint64_t owner : { held.get_id(), uint64_t(0) }) {
		each_boost(owner, [&](Boost &boost) {
			if (boost.number > before && boost.machine == held.get_id() && held.get()) {
				boost.share += as_number(lasting_stat(machine, boost.stat)) - as_number(lasting.get(boost.stat, 0.0));
			}
		});
	}
}

void godot::run_out_later(TWMachineBase *machine, const StringName &stat, const String &source, double seconds) {
	ERR_FAIL_NULL(machine);
	if (!machine->is_inside_tree()) {
		forget_time(machine, stat, source);
	}
	ERR_FAIL_COND(!machine->is_inside_tree());
	const uint64_t owner = owner_of(machine, stat);
	Boosts earlier = taken_out(owner, by(machine, stat, source));
	Boost boost = { stat, source, machine->id() };
	// A script that takes a machine's variables along to the next scene goes on there before the first state.
	const bool is_brought = machine->_core_live_runs() == 0;
	boost.may_not_fit = is_brought;
	if (is_brought && earlier.empty()) {
		earlier = left_behind(by(machine, stat, source));
	}
	for (const Boost &one : earlier) {
		boost.may_not_fit |= one.may_not_fit;
		if (is_brought || one.machine == machine->id()) {
			boost.share += one.share;
		} else {
			// Unheard: the change is about to be made again.
			machine->_core_store_value(stat, without(machine->get_value(stat), one.share));
		}
	}
	run_out_with(machine->get_tree()->create_timer(seconds, runs_through_pause(machine)).ptr(), owner, boost);
}

void godot::forget_time(TWMachineBase *machine, const StringName &stat, const String &source) {
	ERR_FAIL_NULL(machine);
	const uint64_t owner = owner_of(machine, stat);
	for (const Boost &boost : taken_out(owner, by(machine, stat, source))) {
		if (boost.machine != machine->id()) {
			take_off(owner, stat, boost.share);
		}
	}
}

void godot::forget_times(TWMachineBase *machine) {
	ERR_FAIL_NULL(machine);
	taken_out(machine->id(), [](const Boost &) { return true; });
	taken_out(0, [&](const Boost &boost) { return boost.machine == machine->id(); });
	// Whoever puts saved values in their place doesn't know of these.
	end_each(0, [](const Boost &boost) { return !machine_with(boost.machine); });
}

TypedArray<Array> godot::running_out(TWMachineBase *machine) {
	TypedArray<Array> running;
	ERR_FAIL_NULL_V(machine, running);
	for (const uint64_t owner : { machine->id(), uint64_t(0) }) {
		each_boost(owner, [&](const Boost &boost) {
			const SceneTreeTimer *timer = timer_of(boost);
			if (timer && timer->get_time_left() > 0 && (owner || boost.machine == machine->id())) {
				running.push_back(Array::make(boost.stat, boost.source, timer->get_time_left()));
			}
		});
	}
	return running;
}

bool godot::end_boost(TWMachineBase *machine, const StringName &stat, const String &source) {
	return end_each(owner_of(machine, stat), by(machine, stat, source));
}

void godot::end_boosts(TWMachineBase *machine, const StringName &stat) {
	end_each(owner_of(machine, stat), [&](const Boost &boost) { return is_same(boost.stat, stat); });
}

void godot::end_boosts(const TWMachineBase *machine) {
	end_each(machine->id(), [](const Boost &) { return true; });
}

void godot::take_over_boosts(TWMachineBase *machine, const TWMachineBase *from, const StringName &stat) {
	for (Boost &boost : taken_out(from->id(), [&](const Boost &each) { return is_same(each.stat, stat); })) {
		if (SceneTreeTimer *timer = timer_of(boost)) {
			boost.machine = 0;
			run_out_with(timer, owner_of(machine, stat), boost);
		}
	}
}

Variant godot::lasting_stat(TWMachineBase *machine, const StringName &stat) {
	Variant value = machine ? machine->get_value(stat) : TWMachine::global_value(stat);
	each_boost(owner_of(machine, stat),
			[&](const Boost &boost) { value = is_same(boost.stat, stat) ? without(value, boost.share) : value; });
	return value;
}

Dictionary godot::lasting_values(TWMachineBase *machine, const Array &stats) {
	Dictionary values;
	for (const Variant &stat : stats) {
		values[stat] = lasting_stat(machine, stat);
	}
	return values;
}
