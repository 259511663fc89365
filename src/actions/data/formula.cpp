#include "formula.hpp"

#include "pattern.hpp"

#include "base/addon_scripts.hpp"
#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "machine/native_action.hpp"

namespace godot {

static Pattern text_or_braces(R"~("(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|\{([^{}]+)\})~");
// No function, no member after a point, and not the letter of a number's exponent.
static Pattern bare_name(R"~((?<![\w."])([A-Za-z_][A-Za-z0-9_]*)\b(?!\s*\())~");
static Pattern quoted_text(R"~("[^"]*")~");
static Pattern word_delta(R"~((?<![\w.])delta\b)~");
static Pattern if_or_else(R"~(\b(if|else)\b)~");

static constexpr const char *stand_in_prefix = "_braced_";

static String stand_in_for(int64_t braced_name) {
	return vformat("%s%d", stand_in_prefix, braced_name);
}

static String without_braces(const String &formula, PackedStringArray &r_names) {
	return text_or_braces.replace_each(formula, [&](const RegExMatch &match) {
		if (!match.get_string().begins_with("{")) {
			return match.get_string();
		}
		const String name = match.get_string(1).strip_edges();
		if (!r_names.has(name)) {
			r_names.push_back(name);
		}
		return stand_in_for(r_names.find(name));
	});
}

PackedStringArray braced_names_in(const String &formula) {
	PackedStringArray names;
	without_braces(formula, names);
	return names;
}

String plain_formula_of(const String &formula) {
	PackedStringArray names;
	return without_braces(formula, names);
}

static String without_texts(const String &plain) {
	return quoted_text->sub(plain, "\"\"", true);
}

PackedStringArray bare_names_in(const String &plain) {
	const PackedStringArray reserved = String("true false null PI TAU INF NAN and or not in delta").split(" ");
	const TypedArray<RegExMatch> matches = bare_name->search_all(without_texts(plain));
	PackedStringArray names;
	for (int64_t i = 0; i < matches.size(); i++) {
		const String name = Ref<RegExMatch>(matches[i])->get_string(1);
		if (!reserved.has(name) && !names.has(name)) {
			names.push_back(name);
		}
	}
	return names;
}

static bool mentions_delta(const String &plain) {
	return word_delta->search(plain).is_valid();
}

// The engine would work out what stands before the `if`, and drop the rest without a word.
static bool tries_to_choose(const String &plain) {
	return if_or_else->search(without_texts(plain)).is_valid();
}

String error_in_formula(const String &plain, const PackedStringArray &inputs) {
	if (tries_to_choose(plain)) {
		return "a formula cannot choose with if and else, so write choose(condition, when true, when false), such as choose(health < 30, 2, 1)";
	}
	Ref<Expression> expression;
	expression.instantiate();
	return expression->parse(plain, inputs) == OK ? String() : expression->get_error_text();
}

static Ref<Expression> parsed(const String &plain, const PackedStringArray &inputs) {
	static Cache<String, Ref<Expression>> expressions;
	return expressions.get(vformat("%s|%s", plain, String(",").join(inputs)), [&](const String &) {
		Ref<Expression> expression;
		expression.instantiate();
		return expression->parse(plain, inputs) == OK ? expression : Ref<Expression>();
	});
}

// The one object whose methods and properties a formula may name.
static Object *formula_helpers() {
	static Lasting<Variant> made;
	Object *helpers = object_in(made.get());
	return helpers ? helpers : object_in(made.get() = addon::calculate_helpers.call(TW_NAME("new")));
}

bool Formula::Reading::run(Array values, double delta, Variant &r_answer) const {
	if (takes_delta) {
		values.push_back(delta);
	}
	r_answer = expression->execute(values, formula_helpers(), false);
	if (expression->has_execute_failed()) {
		r_answer = expression->get_error_text();
		return false;
	}
	return true;
}

std::shared_ptr<Formula> Formula::of(const String &text) {
	static Cache<String, std::shared_ptr<Formula>> formulas;
	return formulas.get(text, [](const String &typed) { return std::make_shared<Formula>(typed); });
}

Formula::Formula(const String &text) :
		blank(text.strip_edges().is_empty()),
		plain(plain_formula_of(text)),
		braced(braced_names_in(text)),
		says_delta(mentions_delta(plain)) {
	for (const String &name : bare_names_in(plain)) {
		if (!name.begins_with(stand_in_prefix)) {
			names.push_back(name);
		}
	}
}

PackedStringArray Formula::names_read() const {
	PackedStringArray all;
	for (const StringName &name : names) {
		all.push_back(name);
	}
	all.append_array(braced);
	return all;
}

const Formula::Reading &Formula::read(uint64_t known) {
	Reading &reading = readings[known];
	PackedStringArray inputs;
	for (uint32_t i = 0; i < names.size(); i++) {
		if (i >= names_told_apart || (known >> i & 1)) {
			inputs.push_back(names[i]);
			reading.variables.push_back(names[i]);
		}
	}
	for (int64_t i = 0; i < braced.size(); i++) {
		inputs.push_back(stand_in_for(i));
		reading.variables.push_back(braced[i]);
	}
	reading.takes_delta = known & delta_bit;
	if (reading.takes_delta) {
		inputs.push_back(delta_name);
	}
	reading.error = error_in_formula(plain, inputs);
	if (reading.error.is_empty()) {
		reading.expression = parsed(plain, inputs);
	}
	return reading;
}

static Variant calculate_braced_names_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, PackedStringArray());
	return braced_names_in(p_arguments[0]);
}

static Variant calculate_plain_formula_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, String());
	return plain_formula_of(p_arguments[0]);
}

static Variant calculate_names_used_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, PackedStringArray());
	return bare_names_in(p_arguments[0]);
}

static Variant calculate_error_in_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, String());
	return error_in_formula(p_arguments[0], p_arguments[1]);
}

static Variant calculate_expression_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 2, Variant());
	const Ref<Expression> expression = parsed(p_arguments[0], p_arguments[1]);
	return expression.is_valid() ? Variant(expression) : Variant();
}

static Variant calculate_says_delta_helper(const Array &p_arguments) {
	ERR_FAIL_COND_V(p_arguments.size() != 1, false);
	return mentions_delta(p_arguments[0]);
}

static const NativeHelperEntry helper_entries[] = {
	{ "calculate_braced_names", calculate_braced_names_helper },
	{ "calculate_plain_formula", calculate_plain_formula_helper },
	{ "calculate_names_used", calculate_names_used_helper },
	{ "calculate_error_in", calculate_error_in_helper },
	{ "calculate_expression", calculate_expression_helper },
	{ "calculate_says_delta", calculate_says_delta_helper },
	{ "calculate_helpers", [](const Array &) { return Variant(formula_helpers()); } },
};

} // namespace godot
