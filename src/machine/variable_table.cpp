/*
 * Adds, fills and shares the variables of a machine. Values lie in the machine's own row, while
 * the table that leads from a name to its place is found by a fingerprint of the names and used by
 * several machines. A shared variable also points to its global value, and a count of writes
 * decides which of the two holds.
 */
#include "variable_table.hpp"

#include "fingerprint.hpp"

#include <godot_cpp/variant/array.hpp>

using namespace godot;
using namespace godot::running;

// By their fingerprint.
SharedByKey<VariableTable::Names> &VariableTable::all_names() {
	static SharedByKey<Names> all;
	return all;
}

void VariableTable::Names::add(const StringName &p_name) {
	in_order.push_back(p_name);
	uint32_t first = in_order.size() - 1;
	// At least twice as many entries as names, so a search always meets a free one: the third name
	// turns 4 entries into 8. All names are then placed anew, as their places depend on the size.
	if (table.size() < 2 * in_order.size()) {
		const uint32_t size = MAX(4u, 2 * table.size());
		table.clear();
		table.resize(size);
		first = 0;
	}
	for (uint32_t i = first; i < in_order.size(); i++) {
		uint32_t at = ByIdentity::hash(in_order[i]);
		while (entry_at(at).place >= 0) {
			at++;
		}
		table[at & (table.size() - 1)] = { identity_of(in_order[i]), int32_t(i) };
	}
}

void VariableTable::share(Variable &r_variable, GlobalValue &p_global) {
	// Any count other than the present one makes has_own_value false, so the global value holds at
	// first.
	shares.push_back({ &p_global, p_global.writes - 1 });
	r_variable.shared = shares.size();
	if (is_just(r_variable.value, p_global.value)) {
		// Nor does it hold on to a list, which could then only be written as a copy.
		r_variable.value = Variant();
	} else {
		keep_own_value(r_variable);
		p_global.is_news_to_some = true;
	}
}

// A variable may have given up its value in share, so Interpreter::stop_sharing stores the last
// one before it calls this.
void VariableTable::stop_sharing() {
	each([](const StringName &, Variable &variable) { variable.shared = 0; });
	shares.clear();
}

void VariableTable::keep_own_value(const Variable &p_variable) {
	Share &share = shares[p_variable.shared - 1];
	share.own_since_write = share.global->writes;
}

void VariableTable::write(const StringName &p_name, const Variant &p_value) {
	if (Variable *variable = find(p_name)) {
		if (variable->shared) {
			keep_own_value(*variable);
			global_of(*variable)->is_news_to_some = true;
		}
		variable->write(p_value);
		return;
	}
	// First the value: it may be that of another variable, which moves as the list grows.
	variables.push_back(Variable(p_value));
	add_name(p_name);
}

void VariableTable::add_name(const StringName &p_name) {
	uint64_t fingerprint = names ? names->fingerprint : 0;
	mix(fingerprint, identity_of(p_name));
	if (std::shared_ptr<Names> known = all_names().find(fingerprint)) {
		names = std::move(known);
		return;
	}
	// Nobody else uses this table, so it may change, but must first leave its old fingerprint.
	// Otherwise a copy grows.
	if (names && names.use_count() == 1) {
		all_names().forget(names->fingerprint);
	} else {
		names = names ? std::make_shared<Names>(*names) : std::make_shared<Names>();
	}
	names->add(p_name);
	names->fingerprint = fingerprint;
	all_names().share(fingerprint, names);
}

void VariableTable::fill(const Dictionary &p_values) {
	clear();
	const Array filled = p_values.keys();
	uint64_t fingerprint = 0;
	for (int64_t i = 0; i < filled.size(); i++) {
		mix(fingerprint, identity_of(filled[i]));
	}
	const std::shared_ptr<Names> known = all_names().find(fingerprint);
	for (int64_t i = 0; i < filled.size(); i++) {
		if (known) {
			// The known table was found by these keys in this order, so each value lands in its
			// place.
			variables.push_back(Variable(p_values[filled[i]]));
		} else {
			write(filled[i], p_values[filled[i]]);
		}
	}
	if (known) {
		names = known;
	}
}

void VariableTable::clear() {
	names.reset();
	variables.clear();
	shares.clear();
}
