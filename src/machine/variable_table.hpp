#pragma once

#include "base/name.hpp"
#include "base/shared_by_key.hpp"
#include "global_value.hpp"

#include <godot_cpp/templates/local_vector.hpp>
#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <memory>
#include <optional>
#include <utility>

namespace godot {

namespace running {

// 1 and 1.0 are not the same.
inline bool is_just(const Variant &p_held, const Variant &p_value) {
	return p_held.get_type() == p_value.get_type() && p_held == p_value;
}

// The variables of one machine. What they hold lies in a row; where each lies is the same for all machines that have
// the same variables, as those of a design do, so these share one table of names.
class VariableTable {
public:
	// What has to be seen to when a variable is written.
	struct Rules {
		bool is_limited : 1;
		bool limits_others : 1;
		bool is_shared : 1;
		// As it was declared. NIL for a variable that has the type of what it holds.
		uint8_t type;

		bool any() const { return is_limited || limits_others || is_shared; }
	};
	struct Variable {
		Variant value;
		// Looked up when they are first needed.
		std::optional<Rules> rules;
		// Which one it is of those that the machine shares, counted from 1. Few are, and two lie in a line of memory.
		uint16_t shared = 0;

		Variable() = default;
		explicit Variable(const Variant &p_value) : value(p_value) {}
		void write(const Variant &p_value) {
			// Numbers and the like: the processor would wait for what it has just written to trade places.
			if (value.get_type() < Variant::OBJECT) {
				value = p_value;
				return;
			}
			// What it held may have something to say as it goes, so it goes last.
			Variant written(p_value);
			std::swap(value, written);
		}
	};

	// Null for one that the machine doesn't have. Good until another is added.
	Variable *find(const StringName &p_name) {
		const int32_t place = names ? names->find(p_name) : -1;
		return place >= 0 ? &variables[place] : nullptr;
	}
	void write(const StringName &p_name, const Variant &p_value);

	// Null for a variable that the machine shares with nobody.
	GlobalValue *global_of(const Variable &p_variable) const {
		return p_variable.shared ? shares[p_variable.shared - 1].global : nullptr;
	}
	void share(Variable &r_variable, GlobalValue &p_global);
	void stop_sharing();
	// Of a shared one, a value of the machine's own counts until the global value is written again.
	bool has_own_value(const Variable &p_variable) const {
		const Share *share = p_variable.shared ? &shares[p_variable.shared - 1] : nullptr;
		return !share || share->own_since_write == share->global->writes;
	}
	void keep_own_value(const Variable &p_variable);

	// Where they lie, to be fetched.
	const void *row() const { return variables.ptr(); }
	void fill(const Dictionary &p_values);
	void clear();

	// Calls p_visit(name, variable) in the order in which they were added.
	template <typename F>
	void each(F p_visit) {
		if (names) {
			for (uint32_t i = 0; i < names->in_order.size(); i++) {
				p_visit(names->in_order[i], variables[i]);
			}
		}
	}

private:
	struct Names {
		LocalVector<StringName> in_order;
		uint64_t fingerprint = 0;

		void add(const StringName &p_name);
		// -1 for one that isn't there.
		int32_t find(const StringName &p_name) const {
			const uintptr_t wanted = identity_of(p_name);
			uint32_t at = ByIdentity::hash(p_name);
			while (entry_at(at).place >= 0 && entry_at(at).name != wanted) {
				at++;
			}
			return entry_at(at).place;
		}

	private:
		// Each name lies where its hash leads, or, if others are there, in the next free entry. Half are free.
		struct Entry {
			uintptr_t name = 0;
			int32_t place = -1;
		};
		LocalVector<Entry> table;

		// The size is a power of two.
		const Entry &entry_at(uint32_t p_at) const { return table[p_at & (table.size() - 1)]; }
	};
	static SharedByKey<Names> &all_names();

	std::shared_ptr<Names> names;
	LocalVector<Variable> variables;
	struct Share {
		GlobalValue *global;
		uint32_t own_since_write;
	};
	LocalVector<Share> shares;

	void add_name(const StringName &p_name);
};

} // namespace running

} // namespace godot
