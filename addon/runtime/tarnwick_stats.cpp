/*
 * Lets several sources change one numeric variable of a machine so that the share of each can be
 * taken away again. The parts lie in the machine's metadata, and a Stat is a short-lived view of
 * them, made anew for each script call. Its constructor first moves outside writes into the base;
 * add, multiply and take_away then change the parts, and show works out the variable from them.
 * stats_of and take_up_stats copy the same parts out and in.
 */
#include "tarnwick_stats.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/variant/utility_functions.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

// The type that the variable holds now decides: 7.6 goes into an int as 8, into a float as 7.6.
void godot::set_number(Object *p_machine, const StringName &p_variable, double p_number) {
	const bool is_whole = p_machine->call("get_value", p_variable).get_type() == Variant::INT;
	p_machine->call(
			"set_value", p_variable, is_whole ? Variant(UtilityFunctions::roundi(p_number)) : Variant(p_number));
}

Dictionary godot::stats_of(Object *p_machine) {
	const Dictionary changes = p_machine->get_meta("tarnwick_stats", Dictionary());
	return Dictionary({ { "changes", changes.duplicate(true) },
			{ "running_out",
					ClassDBSingleton::get_singleton()->class_call_static(
							"TWModifyStatAction", "running_out", p_machine) } });
}

void godot::take_up_stats(Object *p_machine, const Dictionary &p_stats) {
	// Replaces all earlier changes. The deep copy keeps p_stats as it is when a Stat later writes
	// to the metadata.
	p_machine->set_meta("tarnwick_stats", Dictionary(p_stats.get("changes", Dictionary())).duplicate(true));
	for (const Variant &entry : Array(p_stats.get("running_out", Array()))) {
		const Array boost = entry;
		ClassDBSingleton::get_singleton()->class_call_static(
				"TWModifyStatAction", "run_out_later", p_machine, boost[0], boost[1], boost[2]);
	}
}

namespace {

// A stat is its base and all that was added, times all factors. The machine keeps the parts, and its variable the
// result.
class Stat {
public:
	Stat(Object *p_machine, const StringName &p_name) : machine(p_machine), name(p_name) {
		// Dictionaries are shared, not copied: whatever goes into record, added or factors is in
		// the metadata at once.
		Dictionary stats = machine->get_meta("tarnwick_stats", Dictionary());
		machine->set_meta("tarnwick_stats", stats);
		record = stats.get_or_add(name, Dictionary());
		added = record.get_or_add("added", Dictionary());
		factors = record.get_or_add("factors", Dictionary());

		// What others wrote to the variable since the last change goes to the base.
		const double now = machine->call("get_value", name, 0.0);
		const double written = now - double(record.get("shown", 0.0));
		// Base 10, 5 added and a factor of 2 show 30. If someone then takes off 6, the base falls
		// by 6 / 2 to 7, and (7 + 5) * 2 is the 24 they left. A factor of 0 can't be divided by,
		// so the difference goes in whole.
		record["base"] = double(record.get("base", 0.0)) + (factor() == 0 ? written : written / factor());
		// Without this, a take_away that finds nothing, and so never calls show, would leave the
		// same difference to be counted twice.
		record["shown"] = now;
	}

	// Adding 5 twice from one source gives 10 if it stacks; otherwise the second 5 replaces the
	// first.
	void add(const String &p_source, double p_amount, bool p_stack) {
		added[p_source] = p_amount + (p_stack ? double(added.get(p_source, 0.0)) : 0);
		show();
	}
	void multiply(const String &p_source, double p_factor, bool p_stack) {
		factors[p_source] = p_factor * (p_stack ? double(factors.get(p_source, 1.0)) : 1);
		show();
	}
	void take_away(const String &p_source) {
		// Erased on a line of its own, as a source may have both an amount and a factor, and ||
		// could skip the second erase.
		const bool had_added = added.erase(p_source);
		if (factors.erase(p_source) || had_added) {
			show();
		}
	}

private:
	Object *machine;
	StringName name;
	Dictionary record;
	// Both by source.
	Dictionary added;
	Dictionary factors;

	double factor() const {
		double product = 1;
		for (const Variant &each : factors.values()) {
			product *= double(each);
		}
		return product;
	}

	void show() {
		double sum = record["base"];
		for (const Variant &each : added.values()) {
			sum += double(each);
		}
		const bool is_whole = machine->call("get_value", name).get_type() == Variant::INT;
		// Rounded before it is noted: if 12.5 were noted for an int that then holds 13, the next
		// Stat would take the 0.5 for an outside write.
		const double result = is_whole ? Math::round(sum * factor()) : sum * factor();
		// Noted first: whoever watches the variable may change the stat again, or free the machine.
		record["shown"] = machine->call("_within_limits", name, result);
		set_number(machine, name, result);
	}
};

} // namespace

static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_stats.gd", "", [](ScriptBuilder &script) {
	script.static_method(D_METHOD("add", "machine", "stat", "source", "amount", "stack"),
			[](Object *machine, const StringName &stat, const String &source, double amount, bool stack) {
				Stat(machine, stat).add(source, amount, stack);
			});
	script.static_method(D_METHOD("multiply", "machine", "stat", "source", "amount", "stack"),
			[](Object *machine, const StringName &stat, const String &source, double amount, bool stack) {
				Stat(machine, stat).multiply(source, amount, stack);
			});
	script.static_method(D_METHOD("take_away", "machine", "stat", "source"),
			[](Object *machine, const StringName &stat, const String &source) {
				Stat(machine, stat).take_away(source);
			});
});
