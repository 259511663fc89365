// What a machine's variables hold when it starts, the limits they keep to, and what an event may put in them.

#include "base/addon_script.hpp"
#include "base/node_paths.hpp"
#include "base/values.hpp"
#include "base/words.hpp"
#include "design/walk.hpp"
#include "machine.hpp"
#include "scene_registry.hpp"

#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

// Null if there is none. If two variables share a name, the first one counts.
static const TWMachineVariable *variable_named(const Array &p_variables, const StringName &p_name) {
	const TWMachineVariable *found = nullptr;
	each<TWMachineVariable>(p_variables, [&](const TWMachineVariable *variable) {
		if (!found && is_same(variable->peek_variable_name(), p_name)) {
			found = variable;
		}
	});
	return found;
}

// Later steps win over earlier ones: the design's values, then this machine's starting values,
// then what it was handed. The names of globals that didn't exist before go into r_made_globals,
// as start_attributes() may set only those.
void TWMachine::fill_values(LocalVector<StringName> &r_made_globals) {
	values.clear();
	_core_reset_values(values);

	// Where the design looks for a node there may be none once this machine has another.
	const auto is_given_a_node = [&](const TWMachineVariable *variable) {
		const StringName &name = variable->peek_variable_name();
		return variable->holds_node() &&
				((!handed_values.is_empty() && handed_values.get().has(name)) ||
						(!starting_values.is_empty() &&
								starting_values.get().get(name, Variant()).get_type() == Variant::NODE_PATH));
	};
	Dictionary &globals = SceneRegistry::get().global_values;
	each<TWMachineVariable>(variables, [&](const TWMachineVariable *variable) {
		const StringName &name = variable->peek_variable_name();
		if (!variable->get_is_global()) {
			values[name] = is_given_a_node(variable) ? Variant() : variable->starting_value_for(this);
			return;
		}
		if (!globals.has(name)) {
			globals[name] = variable->starting_value_for(this);
			r_made_globals.push_back(name);
		}
		// The global value may come from a machine whose variable has another type, so it is
		// fitted to this one's default before it is taken.
		values[name] = as_variable_takes(variable->peek_default_value().get_type(), globals[name]);
	});

	if (!starting_values.is_empty()) {
		put_in_starting_values();
	}
	if (!handed_values.is_empty()) {
		for (const Variant &name : handed_values.get().keys()) {
			// A name that values doesn't have is put in all the same, with NIL as the type it
			// should take.
			const Variant::Type was = values.get(name, Variant()).get_type();
			values[name] = as_variable_takes(was, handed_values.get()[name]);
		}
	}
}

void TWMachine::put_in_starting_values() {
	for (const StringName name : starting_values.get().keys()) {
		// Globals are left out, since one machine's starting value must not differ from what the
		// others share.
		if (!values.has(name) || _is_global_in(variables, name)) {
			continue;
		}
		const Variant::Type was = values[name].get_type();
		const Variant start = as_variable_takes(was, starting_values.get()[name]);
		// A path becomes the node it leads to from this machine. Anything else must be of the same
		// kind, and as same_kind() lets int and float mix, a value that is still a float is kept
		// out of an int variable here.
		if (start.get_type() == Variant::NODE_PATH && _holds_node_in(variables, name)) {
			values[name] = godot::node_at(this, start);
		} else if (same_kind(start, values[name]) && !(start.get_type() == Variant::FLOAT && was == Variant::INT)) {
			values[name] = own_copy(start);
		}
	}
}

void TWMachine::_learn_limits() {
	limits_from = shares_from ? shares_from : design_facts();
	rules_have_changed();

	const Dictionary &limits = limits_from->limits;
	if (limits.is_empty()) {
		return;
	}
	// A variable may be the limit of another and have one itself, so this goes round until nothing gives way.
	constexpr int most_rounds = 8;
	// Say a is limited by b and b by 10, with a at 50 and b at 20. The first round may make a 20
	// and then b 10, the second makes a 10, and the third changes nothing and ends it. The bound
	// on rounds stops limits that go in a circle.
	bool has_changed = true;
	for (int round = 0; has_changed && round < most_rounds; round++) {
		has_changed = false;
		for (const StringName name : limits.keys()) {
			if (!values.has(name)) {
				continue;
			}
			const Variant limited = _within_limits(name, values[name]);
			has_changed = has_changed || limited != values[name];
			values[name] = limited;
		}
	}
}

// Needs the limits and all values in place, as a bound may itself be a variable. A variable that
// was handed a value keeps it.
void TWMachine::start_attributes(const LocalVector<StringName> &p_made_globals) {
	const Dictionary limits = get_limits();
	if (limits.is_empty()) {
		return;
	}
	each<TWMachineVariable>(variables, [&](const TWMachineVariable *variable) {
		const StringName &name = variable->peek_variable_name();
		const TWMachineVariable::Starts starts = variable->get_starts();
		// The game has a global value from the first machine that has the variable, and it lasts.
		const bool is_made_here = !variable->get_is_global() || p_made_globals.has(name);
		if (starts == TWMachineVariable::AT_ITS_STARTING_VALUE || !variable->is_number() || !is_made_here ||
				(!handed_values.is_empty() && handed_values.get().has(name)) || !limits.has(name)) {
			return;
		}
		const Array bounds = limits_of(name);
		// Without an upper limit there is nothing to be full of or to take a share from, so the
		// value stays.
		if (bounds[1].get_type() == Variant::NIL) {
			return;
		}
		const double low = as_number(bounds[0]);
		const double share = starts == TWMachineVariable::FULL ? 1.0 : CLAMP(variable->get_share() / 100.0, 0.0, 1.0);
		// Between 20 and 120 a share of 25 gives 20 + 100 * 0.25 = 45, and FULL gives 120. A whole
		// number is turned back into one, so the variable keeps its type.
		const double start = low + (double(bounds[1]) - low) * share;
		const bool is_whole = values[name].get_type() == Variant::INT;
		values[name] = _within_limits(name, is_whole ? Variant(to_whole(start)) : Variant(start));
		if (variable->get_is_global()) {
			// The registry has to get the value too, or later machines would start with the one
			// from before.
			SceneRegistry::get().global_values[name] = values[name];
		}
	});
}

bool TWMachine::_core_store_event_data(const StringName &p_stored, const Variant &p_data) {
	const Variant now = get_value(p_stored);
	const Variant fitted = _fit_to(now, p_data);
	// Empty after fitting means one of two things: the event brought nothing, which passes in
	// silence, or it brought something of a wrong kind, which is worth a warning. The variable is
	// unchanged in both cases.
	if (!holds_nothing(fitted)) {
		return _core_store_value(p_stored, _within_limits(p_stored, fitted));
	}
	if (!holds_nothing(p_data)) {
		warn_once_for(this, vformat("event data:%s", p_stored),
				vformat("%s on %s holds %s, so Store Data In could not put %s in it, and it was left as it is. Store what the event brings in a variable of that kind.",
						p_stored, get_name(), kind_in_words(now), kind_in_words(p_data)));
	}
	return false;
}

// A null result tells the caller that the data doesn't fit. A variable that holds nothing takes
// whatever comes. Otherwise a float may go into an int by its whole part, a number into a float
// and text into text.
Variant TWMachine::_fit_to(const Variant &p_now, const Variant &p_data) {
	const Variant::Type wanted = p_now.get_type();
	const Variant taken = as_variable_takes(wanted, p_data);
	if (holds_nothing(p_now) || taken.get_type() == wanted) {
		return taken;
	}
	if (wanted == Variant::INT && p_data.get_type() == Variant::FLOAT) {
		return whole_part(p_data);
	}
	const bool fits = (wanted == Variant::FLOAT && is_number(p_data)) || (is_text(p_now) && is_text(p_data));
	return fits ? UtilityFunctions::type_convert(p_data, wanted) : Variant();
}

// An empty variable takes only nothing or an object, as one for a node does before it has any. Int
// and float count as one kind, so callers that care about the difference test it themselves.
bool TWMachine::same_kind(const Variant &p_value, const Variant &p_was) {
	if (holds_nothing(p_was)) {
		return holds_nothing(p_value) || p_value.get_type() == Variant::OBJECT;
	}
	const auto is_plain_number = [](const Variant &value) { return is_int_or_float(value); };
	return p_value.get_type() == p_was.get_type() || (is_plain_number(p_value) && is_plain_number(p_was));
}

// Goes by the default value and not by what the variable holds now, so the answer stays the same
// while the game runs.
bool TWMachine::holds_whole(const StringName &p_name) const {
	const TWMachineVariable *variable = variable_named(variables, p_name);
	return variable && variable->get_default_value().get_type() == Variant::INT;
}

bool TWMachine::_holds_node_in(const Array &p_variables, const StringName &p_name) {
	const TWMachineVariable *variable = variable_named(p_variables, p_name);
	return variable && variable->holds_node();
}

bool TWMachine::_is_global_in(const Array &p_variables, const StringName &p_name) {
	const TWMachineVariable *variable = variable_named(p_variables, p_name);
	return variable && variable->get_is_global();
}
