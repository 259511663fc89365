#pragma once

#include "base/few_list.hpp"
#include "base/name.hpp"

#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <memory>
#include <optional>
#include <utility>

namespace godot {

namespace running {

// The variables of one machine. What they hold lies in a row; where each lies is the same for all machines that have
// the same variables, as those of a design do, so these share one table of names.
class VariableTable {
public:
	// What has to be seen to when a variable is written.
	struct Rules {
		bool is_limited;
		bool limits_others;
		bool is_shared;

		bool any() const { return is_limited || limits_others || is_shared; }
	};
	struct Variable {
		Variant value;
		// Looked up at its first write.
		std::optional<Rules> rules;

		// What it held may have something to say as it goes, so it goes last.
		void write(const Variant &p_value) {
			Variant written(p_value);
			std::swap(value, written);
		}
	};

	// Null for one that the machine doesn't have. Good until another is added.
	Variable *find(const StringName &p_name) {
		const uint32_t *place = names ? names->places.getptr(p_name) : nullptr;
		return place ? &variables[*place] : nullptr;
	}
	void write(const StringName &p_name, const Variant &p_value);
	void fill(const Dictionary &p_values);
	void clear();

	// Calls p_visit(name, variable) in the order in which they were added.
	template <typename F>
	void each(F p_visit) {
		if (names) {
			for (const KeyValue<StringName, uint32_t> &place : names->places) {
				p_visit(place.key, variables[place.value]);
			}
		}
	}

	// For the extension's terminator.
	static void release_names();

private:
	struct Names {
		NameMap<uint32_t> places;
		uint64_t fingerprint = 0;

		~Names();
	};
	static std::shared_ptr<Names> known_names(uint64_t p_fingerprint);

	std::shared_ptr<Names> names;
	FewList<Variable, 4> variables;

	void add_name(const StringName &p_name);
};

} // namespace running

} // namespace godot
