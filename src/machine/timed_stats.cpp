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
	// The machine that has the variable, which may have gone. 0 is for a global value.
	uint64_t owner = 0;
	StringName stat;
	String source;
	// For whom the add-on's script made it. 0 when the script knows nothing of it.
	uint64_t machine = 0;
	// A script brought it along from another scene, or other machines change the value meanwhile. What the stats script
	// makes of it in the end may not fit the value.
	bool may_not_fit = false;
	// What it has made of the value below it: so many times as much, and so much more.
	double factor = 1;
	double more = 0;
	// A timer can't be stopped. One that is no longer named here ends without effect.
	uint64_t timer = 0;
	// Higher than that of all before it.
	uint64_t number = 0;

	bool is_on(uint64_t p_owner, const StringName &p_stat) const { return owner == p_owner && is_same(stat, p_stat); }
	bool is_of(const TWMachineBase *p_machine) const { return owner == p_machine->id() || machine == p_machine->id(); }
	double above(double p_below) const { return p_below * factor + more; }
	Variant below(const Variant &p_value) const;
};

using Boosts = std::vector<Boost>;

// The newest last.
Lasting<Boosts> boosts;
uint64_t boosts_yet = 0;

TWMachineBase *machine_with(uint64_t id) {
	return Object::cast_to<TWMachineBase>(ObjectDB::get_instance(id));
}

uint64_t owner_of(TWMachineBase *machine, const StringName &stat) {
	const TWMachine *node = machine ? machine->as_machine_node() : nullptr;
	return !machine || (node && node->is_global_value(stat)) ? 0 : machine->id();
}

template <typename F>
Boosts those(F is_meant) {
	Boosts found;
	std::copy_if(boosts.get().begin(), boosts.get().end(), std::back_inserter(found), is_meant);
	return found;
}

template <typename F>
Boosts taken_out(F is_meant) {
	const Boosts taken = those(is_meant);
	boosts.get() = those([&](const Boost &boost) { return !is_meant(boost); });
	return taken;
}

// The machine's, and what one that has gone left behind.
auto by(TWMachineBase *machine, const StringName &stat, const String &source) {
	return [=, owner = owner_of(machine, stat)](const Boost &boost) {
		return boost.is_on(owner, stat) && boost.source == source &&
				(boost.machine == machine->id() || !machine_with(boost.machine));
	};
}

// Whole if the value is.
Variant with_number(const Variant &value, double number) {
	const Variant::Type type = value.get_type();
	return type == Variant::INT ? Variant(to_whole(number)) : type == Variant::FLOAT ? Variant(number) : value;
}

Variant Boost::below(const Variant &p_value) const {
	return with_number(p_value, (as_number(p_value) - more) / factor);
}

Variant value_held(uint64_t owner, const StringName &stat) {
	const TWMachineBase *machine = machine_with(owner);
	return machine ? machine->get_value(stat) : TWMachine::global_value(stat);
}

Variant lasting_of(uint64_t owner, const StringName &stat, Variant value) {
	for (auto boost = boosts.get().rbegin(); boost != boosts.get().rend(); ++boost) {
		value = boost->is_on(owner, stat) ? boost->below(value) : value;
	}
	return value;
}

// The newest boost, if any runs, and what they all make of what lasts.
std::pair<Boost *, double> boosted(uint64_t owner, const StringName &stat, double lasting) {
	Boost *newest = nullptr;
	for (Boost &boost : boosts.get()) {
		if (boost.is_on(owner, stat)) {
			lasting = boost.above(lasting);
			newest = &boost;
		}
	}
	return { newest, lasting };
}

void end(const Boost &boost) {
	const StringName &stat = boost.stat;
	const double lasting = as_number(lasting_of(boost.owner, stat, value_held(boost.owner, stat)));
	if (taken_out([&](const Boost &each) { return each.number == boost.number; }).empty()) {
		return;
	}
	const MachineHandle machine(machine_with(boost.machine));
	// Outside the tree it has the global value for itself.
	const bool has_the_value = machine.get() && owner_of(machine.get(), stat) == boost.owner;
	if (machine.get()) {
		addon::stats.call(TW_NAME("take_away"), machine.get(), stat, boost.source);
	}
	const Variant now = value_held(boost.owner, stat);
	const auto [other, wanted] = boosted(boost.owner, stat, lasting);
	if (has_the_value && other) {
		// What lasts stays as it was, so the difference belongs to those that still run.
		other->more += as_number(now) - wanted;
		other->may_not_fit |= boost.may_not_fit;
	} else if (has_the_value && !boost.may_not_fit) {
		return;
	} else if (TWMachineBase *owner = machine_with(boost.owner)) {
		owner->set_value(stat, with_number(now, wanted));
	} else if (boost.owner == 0) {
		TWMachine::set_global_value(stat, with_number(now, wanted));
	}
}

template <typename F>
bool end_each(F is_meant) {
	const Boosts ending = those(is_meant);
	std::for_each(ending.begin(), ending.end(), &end);
	return !ending.empty();
}

SceneTreeTimer *timer_of(const Boost &boost) {
	return Object::cast_to<SceneTreeTimer>(ObjectDB::get_instance(boost.timer));
}

void run_out_with(SceneTreeTimer *timer, Boost boost) {
	boost.timer = timer->get_instance_id();
	boost.number = ++boosts_yet;
	for (Boost &other : boosts.get()) {
		if (other.is_on(boost.owner, boost.stat) && other.machine != boost.machine) {
			other.may_not_fit = boost.may_not_fit = true;
		}
	}
	boosts.get().push_back(boost);
	timer->connect(TW_NAME("timeout"),
			late_call(timer, "Modify Stat: run out", [](const SceneTreeTimer *over, const LateArguments &) {
				end_each([&](const Boost &each) { return each.timer == over->get_instance_id(); });
			}));
}

} // namespace

void godot::change_stats(
		TWMachineBase *machine, const Array &stats, bool multiplies, const std::function<void()> &change) {
	const MachineHandle held(machine);
	const Dictionary lasting = lasting_values(machine, stats);
	const uint64_t before = boosts_yet;
	change();
	const auto is_new = [&](const Boost &boost) { return boost.number > before && boost.machine == held.get_id(); };
	for (const Boost &made : held.get() ? those(is_new) : Boosts()) {
		const auto [newest, wanted] = boosted(made.owner, made.stat, as_number(lasting.get(made.stat, 0.0)));
		const double value = as_number(machine->get_value(made.stat));
		const double times = multiplies && wanted != 0 && value != 0 ? value / wanted : 1.0;
		newest->factor *= times;
		newest->more = newest->more * times + value - wanted * times;
	}
}

void godot::run_out_later(TWMachineBase *machine, const StringName &stat, const String &source, double seconds) {
	ERR_FAIL_NULL(machine);
	if (!machine->is_inside_tree()) {
		forget_time(machine, stat, source);
	}
	ERR_FAIL_COND(!machine->is_inside_tree());
	Boosts earlier = taken_out(by(machine, stat, source));
	// A script that takes a machine's variables along to the next scene goes on there before the first state.
	const bool is_brought = machine->_core_live_runs() == 0;
	if (is_brought && earlier.empty()) {
		const Boosts left_behind = those([&](const Boost &boost) {
			return is_same(boost.stat, stat) && boost.source == source && boost.owner && !machine_with(boost.owner);
		});
		earlier = taken_out(
				[&](const Boost &boost) { return !left_behind.empty() && boost.number == left_behind[0].number; });
	}
	Boost boost = { owner_of(machine, stat), stat, source, machine->id(), is_brought };
	for (const Boost &one : earlier) {
		boost.may_not_fit |= one.may_not_fit;
		if (is_brought || one.machine == machine->id()) {
			boost.more = one.above(boost.more);
			boost.factor *= one.factor;
		} else {
			// Unheard: the change is about to be made again.
			machine->_core_store_value(stat, one.below(machine->get_value(stat)));
		}
	}
	run_out_with(machine->get_tree()->create_timer(seconds, runs_through_pause(machine)).ptr(), boost);
}

void godot::forget_time(TWMachineBase *machine, const StringName &stat, const String &source) {
	ERR_FAIL_NULL(machine);
	const auto is_meant = by(machine, stat, source);
	taken_out([&](const Boost &boost) { return is_meant(boost) && boost.machine == machine->id(); });
	end_each(is_meant);
}

void godot::forget_times(TWMachineBase *machine) {
	ERR_FAIL_NULL(machine);
	taken_out([&](const Boost &boost) { return boost.is_of(machine); });
	// Whoever puts saved values in their place doesn't know of these.
	end_each([](const Boost &boost) { return boost.owner == 0 && !machine_with(boost.machine); });
}

TypedArray<Array> godot::running_out(TWMachineBase *machine) {
	TypedArray<Array> running;
	ERR_FAIL_NULL_V(machine, running);
	for (const Boost &boost : boosts.get()) {
		const SceneTreeTimer *timer = boost.is_of(machine) ? timer_of(boost) : nullptr;
		if (timer && timer->get_time_left() > 0) {
			running.push_back(Array::make(boost.stat, boost.source, timer->get_time_left()));
		}
	}
	return running;
}

bool godot::end_boost(TWMachineBase *machine, const StringName &stat, const String &source) {
	return end_each(by(machine, stat, source));
}

void godot::end_boosts(TWMachineBase *machine, const StringName &stat) {
	end_each([&, owner = owner_of(machine, stat)](const Boost &boost) { return boost.is_on(owner, stat); });
}

void godot::end_boosts(const TWMachineBase *machine) {
	end_each([&](const Boost &boost) { return boost.owner == machine->id(); });
}

void godot::take_over_boosts(TWMachineBase *machine, const TWMachineBase *from, const StringName &stat) {
	for (Boost &boost : taken_out([&](const Boost &each) { return each.is_on(from->id(), stat); })) {
		if (SceneTreeTimer *timer = timer_of(boost)) {
			boost.owner = owner_of(machine, stat);
			boost.machine = 0;
			run_out_with(timer, boost);
		}
	}
}

Variant godot::lasting_stat(TWMachineBase *machine, const StringName &stat) {
	return lasting_of(owner_of(machine, stat), stat, value_held(machine ? machine->id() : 0, stat));
}

Dictionary godot::lasting_values(TWMachineBase *machine, const Array &stats) {
	Dictionary values;
	for (const Variant &stat : stats) {
		values[stat] = lasting_stat(machine, stat);
	}
	return values;
}
