#include "formula.hpp"

#include "formula_tokens.hpp"

#include "base/addon_scripts.hpp"
#include "base/lasting.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "machine/native_action.hpp"

#include <godot_cpp/variant/callable_method_pointer.hpp>

namespace godot {

static constexpr const char *stand_in_prefix = "_braced_";
// An input that formulas with method calls have besides: see alive().
static constexpr const char *alive_name = "_alive";

static String stand_in_for(int64_t braced_name) {
	return vformat("%s%d", stand_in_prefix, braced_name);
}

static String without_braces(const String &formula, PackedStringArray &r_names) {
	const FormulaTokens tokens(formula);
	String plain;
	for (uint32_t i = 0; i < tokens.size(); i++) {
		const String &text = tokens[i].text;
		if (tokens[i].kind != FormulaToken::IN_BRACES) {
			plain += tokens[i].blanks_before + text;
			continue;
		}
		const String name = text.substr(1, text.length() - 2).strip_edges();
		if (!r_names.has(name)) {
			r_names.push_back(name);
		}
		plain += tokens[i].blanks_before + stand_in_for(r_names.find(name));
	}
	return plain;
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

PackedStringArray bare_names_in(const String &plain) {
	const PackedStringArray reserved = String("true false null PI TAU INF NAN and or not in delta").split(" ");
	const FormulaTokens tokens(plain);
	PackedStringArray names;
	for (uint32_t i = 0; i < tokens.size(); i++) {
		const String &word = tokens[i].text;
		if (tokens.is_name(i) && !reserved.has(word) && !names.has(word)) {
			names.push_back(word);
		}
	}
	return names;
}

template <typename F>
static bool has_token(const String &plain, F is_wanted) {
	const FormulaTokens tokens(plain);
	for (uint32_t i = 0; i < tokens.size(); i++) {
		if (is_wanted(tokens, i)) {
			return true;
		}
	}
	return false;
}

static bool mentions_delta(const String &plain) {
	return has_token(plain,
			[](const FormulaTokens &tokens, uint32_t i) { return tokens[i].is("delta") && !tokens.is_member(i); });
}

static bool calls_a_method(const String &plain) {
	return has_token(plain, [](const FormulaTokens &tokens, uint32_t i) { return tokens.is_method_call(i); });
}

// The engine would work out what stands before the `if`, and drop the rest without a word.
static bool tries_to_choose(const String &plain) {
	return has_token(
			plain, [](const FormulaTokens &tokens, uint32_t i) { return tokens[i].is("if") || tokens[i].is("else"); });
}

// The engine's Expression would call a method of an object that is gone, or hand such an object to a method, and crash
// the game. So the text that it is given passes both through this first, and it finds nothing there instead:
//     goblin.look_at(archer) is _alive.call(goblin).look_at(_alive.call(archer))
static Variant alive(const Variant &value) {
	return holds_nothing(value) ? Variant() : value;
}

// foes.erase(goblin) does no harm, and would no longer find it.
static bool may_ask_a_list(const StringName &method) {
	return Variant(Array()).has_method(method) || Variant(Dictionary()).has_method(method);
}

// A formula as the engine is given it. Many a good name for a variable is that of a function there, such as exp, floor
// or str, so each input has a name that nothing else has.
class EngineText {
public:
	EngineText(const String &p_plain, const PackedStringArray &p_inputs) :
			tokens(p_plain), inputs(p_inputs), alive_input(p_inputs.find(alive_name)) {
		for (uint32_t i = 0; i < tokens.size(); i++) {
			write(i);
		}
	}

	String text() const { return String().join(pieces); }
	static String name_of_input(int64_t p_index) { return vformat("_input_%d", p_index); }

private:
	struct Bracket {
		// Where the value begins that the bracket and what follows it belong to.
		int64_t operand;
		bool checks_arguments;
		int64_t argument;
	};

	const FormulaTokens tokens;
	const PackedStringArray inputs;
	const int64_t alive_input;
	PackedStringArray pieces;
	LocalVector<Bracket> brackets;
	int64_t operand = 0;

	void check_from(int64_t p_piece) {
		pieces.insert(p_piece, name_of_input(alive_input) + ".call(");
		pieces.push_back(")");
	}

	void write(uint32_t p_index) {
		const FormulaToken &token = tokens[p_index];
		if (token.is("(") || token.is("[")) {
			open(p_index);
		} else if (!brackets.is_empty() && (token.is(",") || token.is(")") || token.is("]"))) {
			end_argument(!token.is(","));
		} else if (alive_input >= 0 && tokens.is_method_call(p_index)) {
			check_from(operand);
		} else if (token.kind != FormulaToken::SIGN && !tokens.is_member(p_index)) {
			operand = pieces.size();
		}
		const int64_t input = tokens.is_name(p_index) ? inputs.find(token.text) : -1;
		pieces.push_back(token.blanks_before + (input < 0 ? token.text : name_of_input(input)));
	}

	void open(uint32_t p_index) {
		if (!tokens.follows_operand(p_index)) {
			operand = pieces.size();
		}
		const bool calls_method = alive_input >= 0 && p_index > 1 && tokens.is_method_call(p_index - 2);
		brackets.push_back({ operand, calls_method && !may_ask_a_list(tokens[p_index - 1].text), pieces.size() + 1 });
	}

	void end_argument(bool p_is_last) {
		Bracket &bracket = brackets[brackets.size() - 1];
		if (bracket.checks_arguments && pieces.size() > bracket.argument) {
			check_from(bracket.argument);
		}
		bracket.argument = pieces.size() + 1;
		if (p_is_last) {
			operand = bracket.operand;
			brackets.resize(brackets.size() - 1);
		}
	}
};

// Answers what is wrong, or nothing.
static String parse(const Ref<Expression> &expression, const String &plain, const PackedStringArray &inputs) {
	PackedStringArray names;
	for (int64_t i = 0; i < inputs.size(); i++) {
		names.push_back(EngineText::name_of_input(i));
	}
	return expression->parse(EngineText(plain, inputs).text(), names) == OK ? String() : expression->get_error_text();
}

String error_in_formula(const String &plain, const PackedStringArray &inputs) {
	if (tries_to_choose(plain)) {
		return "a formula cannot choose with if and else, so write choose(condition, when true, when false), such as choose(health < 30, 2, 1)";
	}
	Ref<Expression> expression;
	expression.instantiate();
	return parse(expression, plain, inputs);
}

static Ref<Expression> parsed(const String &plain, const PackedStringArray &inputs) {
	static Cache<String, Ref<Expression>> expressions;
	return expressions.get(vformat("%s|%s", plain, String(",").join(inputs)), [&](const String &) {
		Ref<Expression> expression;
		expression.instantiate();
		return parse(expression, plain, inputs).is_empty() ? expression : Ref<Expression>();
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
	if (calls_methods) {
		values.push_back(callable_mp_static(&alive));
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
		says_delta(mentions_delta(plain)),
		calls_methods(calls_a_method(plain)) {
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
	reading.calls_methods = calls_methods;
	if (calls_methods) {
		inputs.push_back(alive_name);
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
