#pragma once

#include "base/lists.hpp"

#include <godot_cpp/classes/expression.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <memory>
#include <optional>

namespace godot {

class TWMachineBase;

// A formula is what the engine's Expression reads, and beside that: variables by their names, in braces when these hold
// blanks; `delta` for the frame's seconds; and the functions of the add-on's helpers, such as choose() and sine().

// {time left} is "time left". Each comes once, and none from between quotes.
PackedStringArray braced_names_in(const String &formula);
// With a name that the engine can read in place of each of those.
String plain_formula_of(const String &formula);
// The words that may be variables.
PackedStringArray bare_names_in(const String &plain);
// Empty for one that can be read with these inputs.
String error_in_formula(const String &plain, const PackedStringArray &inputs);

// Translated once for all who use the same text.
class Formula {
public:
	// Which words are variables depends on who asks. The others are left to the helpers.
	struct Reading {
		// Null when it can't be read.
		Ref<Expression> expression;
		String error;
		LocalVector<StringName> variables;
		bool takes_delta = false;
		bool calls_methods = false;
		bool changes_lists = false;

		// The first function gives the value of a variable, the second is given what the formula has made of a list or
		// a table. False when the engine can't work it out: the answer then says why, and nothing has changed.
		template <typename F, typename W>
		bool run(F value_of, W write, double delta, Variant &r_answer) const {
			// What a formula calls may have the same one worked out again.
			const bool is_outermost = !std::exchange(is_running, true);
			std::optional<Array> own;
			Array &values = is_outermost ? inputs : own.emplace();
			values.resize(variables.size() + takes_delta + calls_methods);
			LocalVector<Variant> handed_over;
			for (uint32_t i = 0; i < variables.size(); i++) {
				values[i] = changes_lists ? lazy_copy(value_of(variables[i])) : value_of(variables[i]);
				if (changes_lists) {
					handed_over.push_back(lazy_copy(values[i]));
				}
			}
			if (takes_delta) {
				values[variables.size()] = delta;
			}
			const bool is_answered = run_with(values, r_answer);
			// A method that the formula calls may have written the variable itself, and has the last word then.
			for (uint32_t i = 0; is_answered && i < handed_over.size(); i++) {
				if (values[i].get_type() >= Variant::DICTIONARY && !same_value(values[i], handed_over[i]) &&
						same_value(value_of(variables[i]), handed_over[i])) {
					write(variables[i], values[i]);
				}
			}
			values.fill(Variant());
			is_running = !is_outermost;
			return is_answered;
		}

	private:
		// Room for the values, of which none stays there.
		mutable Array inputs;
		mutable bool is_running = false;

		bool run_with(Array &r_inputs, Variant &r_answer) const;
	};

	// Hold it while it runs: what a formula calls may ask for so many others that this one is forgotten.
	static std::shared_ptr<Formula> of(const String &text);
	explicit Formula(const String &text);

	bool is_blank() const { return blank; }
	// The bare names, then the braced ones.
	PackedStringArray names_read() const;

	// The function tells whether there is a variable by a name. The answer stays where it is.
	template <typename F>
	const Reading &reading_for(F has_variable) {
		uint64_t known = says_delta && !has_variable(delta_name) ? delta_bit : 0;
		for (uint32_t i = 0; i < names.size() && i < names_told_apart; i++) {
			known |= uint64_t(has_variable(names[i])) << i;
		}
		const Reading *reading = readings.getptr(known);
		return reading ? *reading : read(known);
	}

private:
	// Those beyond count as variables.
	static constexpr uint32_t names_told_apart = 60;
	static constexpr uint64_t delta_bit = uint64_t(1) << 62;

	const StringName delta_name = "delta";
	const bool blank;
	const String plain;
	const PackedStringArray braced;
	const bool says_delta;
	const bool calls_methods;
	const bool changes_lists;
	LocalVector<StringName> names;
	HashMap<uint64_t, Reading> readings;

	const Reading &read(uint64_t known);
};

} // namespace godot
