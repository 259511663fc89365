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
#include <iterator>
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

	double above(double p_below) const { return p_below * factor + more; }
	Variant below(const Variant &p_value) const;
};

using Boosts = std::vector<Boost>;

// By their owners, the newest last.
Lasting<HashMap<uint64_t, Boosts>> boosts;
uint64_t boosts_yet = 0;

TWMachineBase *machine_with(uint64_t id) {
	return Object::cast_to<TWMachineBase>(ObjectDB::get_instance(id));
}

uint64_t owner_of(TWMachineBase *machine, const StringName &stat) {
	const TWMachine *node = machine ? machine->as_machine_node() : nullptr;
	return !machine || (node && node->is_global_value(stat)) ? 0 : machine->id();
}

const Boosts &of_owner(uint64_t owner) {
	static const Boosts none;
	const Boosts *all = boosts.get().getptr(owner);
	return all ? *all : none;
}

template <typename F>
Boosts those(uint64_t owner, F is_meant) {
	Boosts found;
	const Boosts &all = of_owner(owner);
	std::copy_if(all.begin(), all.end(), std::back_inserter(found), is_meant);
	return found;
}

template <typename F>
Boosts taken_out(uint64_t owner, F is_meant) {
	const Boosts taken = those(owner, is_meant);
	Boosts *all = taken.empty() ? nullptr : boosts.get().getptr(owner);
	if (all && taken.size() == all->size()) {
		boosts.get().erase(owner);
	} else if (all) {
		all->erase(std::remove_if(all->begin(), all->end(), is_meant), all->end());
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
	const Boosts &all = of_owner(owner);
	for (auto boost = all.rbegin(); boost != all.rend(); ++boost) {
		value = is_same(boost->stat, stat) ? boost->below(value) : value;
	}
	return value;
}

// The newest boost, if any runs, and what they all make of what lasts.
std::pair<Boost *, double> boosted(uint64_t owner, const StringName &stat, double lasting) {
	Boost *newest = nullptr;
	if (Boosts *all = boosts.get().getptr(owner)) {
		for (Boost &boost : *all) {
			lasting = is_same(boost.stat, stat) ? boost.above(lasting) : lasting;
			newest = is_same(boost.stat, stat) ? &boost : newest;
		}
	}
	return { newest, lasting };
}

void end(const Boost &boost) {
	const StringName &stat = boost.stat;
	const double lasting = as_number(lasting_of(boost.owner, stat, value_held(boost.owner, stat)));
	if (taken_out(boost.owner, [&](const Boost &each) { return each.number == boost.number; }).empty()) {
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
bool end_each(uint64_t owner, F is_meant) {
	const Boosts ending = those(owner, is_meant);
	std::for_each(ending.begin(), ending.end(), &end);
	return !ending.empty();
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

SceneTreeTimer *timer_of(const Boost &boost) {
	return Object::cast_to<SceneTreeTimer>(ObjectDB::get_instance(boost.timer));
}

void run_out_with(SceneTreeTimer *timer, Boost boost) {
	boost.timer = timer->get_instance_id();
	boost.number = ++boosts_yet;
	Boosts &all = boosts.get()[boost.owner];
	for (Boost &other : all) {
		if (is_same(other.stat, boost.stat) && other.machine != boost.machine) {
			other.may_not_fit = boost.may_not_fit = true;
		}
	}
	all.push_back(boost);
	timer->connect(TW_NAME("timeout"),
			late_call(timer, "Modify Stat: run out",
					[owner = boost.owner](const SceneTreeTimer *over, const LateArguments &) {
						end_each(owner, [&](const Boost &each) { return each.timer == over->get_instance_id(); });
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
	for (const uint64_t owner : { held.get_id(), uint64_t(0) }) {
		for (const Boost &made : held.get() ? those(owner, is_new) : Boosts()) {
			const auto [newest, wanted] = boosted(made.owner, made.stat, as_number(lasting.get(made.stat, 0.0)));
			const double value = as_number(machine->get_value(made.stat));
			const double times = multiplies && wanted != 0 && value != 0 ? value / wanted : 1.0;
			newest->factor *= times;
			newest->more = newest->more * times + value - wanted * times;
		}
	}
}

void godot::run_out_later(TWMachineBase *machine, const StringName &stat, const String &source, double seconds) {
	ERR_FAIL_NULL(machine);
	if (!machine->is_inside_tree()) {
		forget_time(machine, stat, source);
	}
	ERR_FAIL_COND(!machine->is_inside_tree());
	const uint64_t owner = owner_of(machine, stat);
	const auto is_meant = by(machine, stat, source);
	Boosts earlier = taken_out(owner, is_meant);
	// A script that takes a machine's variables along to the next scene goes on there before the first state.
	const bool is_brought = machine->_core_live_runs() == 0;
	if (is_brought && earlier.empty()) {
		earlier = left_behind(is_meant);
	}
	Boost boost = { owner, stat, source, machine->id(), is_brought && !earlier.empty() };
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
	const uint64_t owner = owner_of(machine, stat);
	const auto is_meant = by(machine, stat, source);
	taken_out(owner, [&](const Boost &boost) { return is_meant(boost) && boost.machine == machine->id(); });
	end_each(owner, is_meant);
}

void godot::forget_times(TWMachineBase *machine) {
	ERR_FAIL_NULL(machine);
	boosts.get().erase(machine->id());
	taken_out(0, [&](const Boost &boost) { return boost.machine == machine->id(); });
	// Whoever puts saved values in their place doesn't know of these.
	end_each(0, [](const Boost &boost) { return !machine_with(boost.machine); });
}

TypedArray<Array> godot::running_out(TWMachineBase *machine) {
	TypedArray<Array> running;
	ERR_FAIL_NULL_V(machine, running);
	for (const uint64_t owner : { machine->id(), uint64_t(0) }) {
		for (const Boost &boost : of_owner(owner)) {
			const SceneTreeTimer *timer = owner || boost.machine == machine->id() ? timer_of(boost) : nullptr;
			if (timer && timer->get_time_left() > 0) {
				running.push_back(Array::make(boost.stat, boost.source, timer->get_time_left()));
			}
		}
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
			boost.owner = owner_of(machine, stat);
			boost.machine = 0;
			run_out_with(timer, boost);
		}
	}
}

Variant godot::lasting_stat(TWMachineBase *machine, const StringName &stat) {
	return lasting_of(owner_of(machine, stat), stat, value_held(machine ? machine->id() : 0, stat));
}

Variant godot::boosted_stat(TWMachineBase *machine, const StringName &stat, const Variant &lasting) {
	const auto [newest, value] = boosted(owner_of(machine, stat), stat, as_number(lasting));
	return newest ? with_number(lasting, value) : lasting;
}

Dictionary godot::lasting_values(TWMachineBase *machine, const Array &stats) {
	Dictionary values;
	for (const Variant &stat : stats) {
		values[stat] = lasting_stat(machine, stat);
	}
	return values;
}
