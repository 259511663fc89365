#include "formula.hpp"

#include "formula_tokens.hpp"
#include "value_methods.hpp"

#include "base/addon_scripts.hpp"
#include "base/cache.hpp"
#include "base/lasting.hpp"
#include "base/late_call.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "base/words.hpp"
#include "kind/helper_of.hpp"
#include "toolbox/nodes/calls.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>
#include <godot_cpp/classes/engine.hpp>

using namespace godot;

static constexpr const char *stand_in_prefix = "_braced_";
// An input that formulas with method calls have besides: see MethodCalls.
static constexpr const char *caller_name = "_call";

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

PackedStringArray godot::braced_names_in(const String &formula) {
	PackedStringArray names;
	without_braces(formula, names);
	return names;
}

String godot::plain_formula_of(const String &formula) {
	PackedStringArray names;
	return without_braces(formula, names);
}

PackedStringArray godot::bare_names_in(const String &plain) {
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

// Or a table.
static bool changes_a_list(const String &plain) {
	const PackedStringArray changing = String(
			"append append_array assign clear erase fill get_or_add insert merge pop_at pop_back pop_front push_back push_front remove_at resize reverse set shuffle sort sort_custom")
											   .split(" ");
	return has_token(plain, [&](const FormulaTokens &tokens, uint32_t i) {
		return tokens.is_method_call(i) && changing.has(tokens[i + 1].text);
	});
}

// The engine would work out what stands before the `if`, and drop the rest without a word.
static bool tries_to_choose(const String &plain) {
	return has_token(
			plain, [](const FormulaTokens &tokens, uint32_t i) { return tokens[i].is("if") || tokens[i].is("else"); });
}

// Beside its own functions the engine offers the methods of the helpers object, also those that every object has.
static bool calls_an_object(const String &plain) {
	return has_token(plain, [](const FormulaTokens &tokens, uint32_t i) {
		return tokens.is_called(i) && !tokens.is_member(i) &&
				ClassDBSingleton::get_singleton()->class_has_method("RefCounted", tokens[i].text);
	});
}

// The engine's Expression would call a method of an object that is gone, or hand such an object to a method, and a
// released game doesn't even look how many values a method is given: each of these ends the game. So the text that the
// engine is given leaves every method to this:
//     goblin.look_at(archer) is _call.call(goblin, "look_at", archer)
class MethodCalls {
public:
	// Of the first call that can't be made. None is made after it.
	String error;

	Variant make(const LateArguments &p_call) {
		Variant receiver = p_call[0];
		const StringName method = p_call[1];
		LocalVector<Variant> values;
		for (int i = 2; i < p_call.size(); i++) {
			values.push_back(p_call[i]);
		}
		return error.is_empty() && is_sound(receiver, method, values) ? called(receiver, method, values) : Variant();
	}

private:
	static Dictionary record_of(const Variant &p_receiver, const StringName &p_method) {
		static Cache<StringName, Dictionary> of_values[Variant::VARIANT_MAX];
		const Variant::Type type = p_receiver.get_type();
		return type == Variant::OBJECT ? method_record_of(object_in(p_receiver), p_method)
									   : of_values[type].get(p_method, [type](const StringName &method) {
											 return record_of_value_method(type, method);
										 });
	}

	bool is_sound(const Variant &p_receiver, const StringName &p_method, LocalVector<Variant> &r_values) {
		if (holds_nothing(p_receiver)) {
			error = vformat("%s is asked of nothing, as what stands before it is empty or gone", p_method);
			return false;
		}
		if (!p_receiver.has_method(p_method)) {
			error = vformat("%s has nothing called %s", kind_in_words(p_receiver), p_method);
			return false;
		}
		const Dictionary record = record_of(p_receiver, p_method);
		if (Takes takes; !takes_count(record, r_values.size(), takes)) {
			error = vformat(
					"%s takes %s %s, not %d", p_method, takes.in_words("%d to %d"), takes.values(), r_values.size());
			return false;
		}
		// foes.erase(goblin) does no harm when the goblin is gone, and has to find it.
		const bool may_be_gone = p_receiver.get_type() >= Variant::DICTIONARY;
		const Array wanted = record.get("args", Array());
		for (uint32_t i = 0; i < r_values.size(); i++) {
			if (!may_be_gone && holds_nothing(r_values[i])) {
				r_values[i] = Variant();
			}
			if (i < wanted.size() && !make_fit(r_values[i], wanted[i])) {
				error = vformat("%s takes %s for value %d, not %s", p_method, wanted_in_words(wanted[i]), i + 1,
						kind_in_words(r_values[i]));
				return false;
			}
		}
		return true;
	}

	Variant called(Variant &r_receiver, const StringName &p_method, const LocalVector<Variant> &p_values) {
		LocalVector<const Variant *> pointers;
		for (const Variant &value : p_values) {
			pointers.push_back(&value);
		}
		Variant answer;
		GDExtensionCallError problem = {};
		r_receiver.callp(p_method, pointers.ptr(), pointers.size(), answer, problem);
		if (problem.error != GDEXTENSION_CALL_OK) {
			error = vformat("%s can't be done with these values", p_method);
		}
		return answer;
	}
};

// A formula as the engine is given it. Many a good name for a variable is that of a function there, such as exp, floor
// or str, so each input has a name that nothing else has.
class EngineText {
public:
	EngineText(const String &p_plain, const PackedStringArray &p_inputs) :
			tokens(p_plain), inputs(p_inputs), caller(p_inputs.find(caller_name)) {
		for (uint32_t i = 0; i < tokens.size(); i++) {
			write(i);
		}
	}

	String text() const { return String().join(pieces); }
	// A bracket that closes what was never opened.
	bool closes_too_often() const { return is_unbalanced; }
	static String name_of_input(int64_t p_index) { return vformat("_input_%d", p_index); }

private:
	const FormulaTokens tokens;
	const PackedStringArray inputs;
	const int64_t caller;
	PackedStringArray pieces;
	bool is_unbalanced = false;
	// Where the value begins that a point or a bracket belongs to: the last one, and those of the open brackets.
	int64_t operand = 0;
	LocalVector<int64_t> operands;

	bool is_call(uint32_t p_point) const { return caller >= 0 && tokens.is_method_call(p_point); }

	void write(uint32_t p_index) {
		const FormulaToken &token = tokens[p_index];
		if (is_call(p_index)) {
			// The word before it may be `not`.
			pieces.insert(operand, vformat(" %s.call(", name_of_input(caller)));
			return;
		}
		if (p_index > 0 && is_call(p_index - 1)) {
			pieces.push_back(vformat(", \"%s\"", token.text));
			return;
		}
		if (token.is("(") || token.is("[")) {
			operands.push_back(tokens.follows_operand(p_index) ? operand : pieces.size());
			if (p_index > 1 && is_call(p_index - 2)) {
				const bool has_values = p_index + 1 < tokens.size() && !tokens[p_index + 1].is(")");
				pieces.push_back(has_values ? "," : "");
				return;
			}
		} else if (token.is(")") || token.is("]")) {
			is_unbalanced = is_unbalanced || operands.is_empty();
			if (!operands.is_empty()) {
				operand = operands[operands.size() - 1];
				operands.resize(operands.size() - 1);
			}
		} else if (token.kind != FormulaToken::SIGN && !tokens.is_member(p_index)) {
			operand = pieces.size();
		}
		const int64_t input = tokens.is_name(p_index) ? inputs.find(token.text) : -1;
		pieces.push_back(token.blanks_before + (input < 0 ? token.text : name_of_input(input)));
	}
};

// Answers what is wrong, or nothing.
static String parse(const Ref<Expression> &expression, const String &plain, const PackedStringArray &inputs) {
	PackedStringArray names;
	for (int64_t i = 0; i < inputs.size(); i++) {
		names.push_back(EngineText::name_of_input(i));
	}
	const EngineText engine(plain, inputs);
	// The engine reads a complete formula and drops whatever follows it, but not in brackets.
	if (!engine.closes_too_often() && expression->parse(vformat("(%s)", engine.text()), names) == OK) {
		return String();
	}
	if (expression->parse(engine.text(), names) != OK) {
		return expression->get_error_text();
	}
	return "it is complete before its end, and the rest would be left out. Put an operator such as + between two values, and write 1200 for 1,200";
}

String godot::error_in_formula(const String &plain, const PackedStringArray &inputs) {
	if (tries_to_choose(plain)) {
		return "a formula cannot choose with if and else, so write choose(condition, when true, when false), such as choose(health < 30, 2, 1)";
	}
	if (calls_an_object(plain)) {
		return "it calls what only objects have, so write the object and a point before it";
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

// The one object whose methods and properties a formula may name. It may be of any kind.
struct Helpers {
	Variant made;
	// Null for one that may be freed behind our back. Every formula asks, and the engine would have to look for it.
	Object *counted = nullptr;
};
static Lasting<Helpers> made_helpers;

static Object *formula_helpers() {
	auto &[made, counted] = made_helpers.get();
	if (counted) {
		return counted;
	}
	if (!object_in(made)) {
		made = addon::calculate_helpers.call(TW_NAME("new"));
		counted = Object::cast_to<RefCounted>(object_in(made));
	}
	return object_in(made);
}

static const AtTheEnd free_helpers([] {
	Object *made = object_in(made_helpers.get().made);
	if (made && !Object::cast_to<RefCounted>(made)) {
		memdelete(made);
	}
});

bool Formula::Reading::run_with(Array &r_inputs, Variant &r_answer) const {
	std::optional<MethodCalls> calls;
	if (calls_methods) {
		calls.emplace();
		r_inputs[r_inputs.size() - 1] = late_call(Engine::get_singleton(), "Expression: call",
				[&calls](Engine *, const LateArguments &call) { return calls->make(call); });
	}
	r_answer = expression->execute(r_inputs, formula_helpers(), false);
	if (calls && !calls->error.is_empty()) {
		r_answer = calls->error;
		return false;
	}
	const bool has_failed = expression->has_execute_failed();
	if (has_failed) {
		r_answer = expression->get_error_text();
	}
	return !has_failed;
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
		calls_methods(calls_a_method(plain)),
		changes_lists(changes_a_list(plain)) {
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
	reading.changes_lists = changes_lists;
	if (calls_methods) {
		inputs.push_back(caller_name);
	}
	reading.error = error_in_formula(plain, inputs);
	if (reading.error.is_empty()) {
		reading.expression = parsed(plain, inputs);
	}
	return reading;
}

static const NativeHelperEntry helper_entries[] = {
	{ "calculate_braced_names", helper_of<&braced_names_in> },
	{ "calculate_plain_formula", helper_of<&plain_formula_of> },
	{ "calculate_names_used", helper_of<&bare_names_in> },
	{ "calculate_error_in", helper_of<&error_in_formula> },
	{ "calculate_expression", helper_of<&parsed> },
	{ "calculate_says_delta", helper_of<&mentions_delta> },
	{ "calculate_helpers", helper_of<&formula_helpers> },
};
