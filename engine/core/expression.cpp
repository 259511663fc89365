/*
 * Turns the text of a formula into a tree of steps and works that tree out. Parser reads the text
 * by recursive descent, with a turn for each operator, and every step owns the steps it needs as
 * its parts. Expression::parse keeps the root; execute calls work_out on it, which goes down to
 * the leaves and combines the values on the way back. Inputs, base and the first error travel in a
 * Run made for each execution, so the tree stays unchanged while it runs. parse has to succeed
 * before execute can give a value.
 */
#include <godot_cpp/classes/expression.hpp>
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

#include <core/call_error.hpp>
#include <core/letters.hpp>

#include <vector>

namespace godot {

namespace {

// What one execution hands down to all steps. A text in error is the only sign that it failed, as
// null is also a proper result.
struct Run {
	const Array inputs;
	const Variant base;
	String error;

	// The first error stays, since it is the nearest to the cause. The null returned lets a step
	// fail and return in one go.
	Variant fail(const String &p_error) {
		error = error.is_empty() ? p_error : error;
		return Variant();
	}
};

} // namespace

struct Expression::Step {
	std::vector<std::unique_ptr<Step>> parts;

	virtual ~Step() = default;
	virtual Variant work_out(Run &r_run) const = 0;

	// False once one of them has failed.
	bool work_out_parts(Run &r_run, std::vector<Variant> &r_values) const {
		// From left to right, and no further after a failure, so calls that stand behind it aren't
		// made.
		for (const std::unique_ptr<Step> &part : parts) {
			r_values.push_back(part->work_out(r_run));
			if (!r_run.error.is_empty()) {
				return false;
			}
		}
		return true;
	}
};

namespace {

typedef std::unique_ptr<Expression::Step> StepPtr;

struct Constant : Expression::Step {
	Variant value;
	explicit Constant(const Variant &p_value) : value(p_value) {}
	Variant work_out(Run &) const override { return value; }
};

struct Input : Expression::Step {
	int64_t index;
	explicit Input(int64_t p_index) : index(p_index) {}
	Variant work_out(Run &r_run) const override {
		// The index comes from the names given to parse; execute may be given fewer values than
		// that.
		return index < r_run.inputs.size() ? r_run.inputs[index]
										   : r_run.fail(vformat("Invalid input %d (not passed) in expression", index));
	}
};

struct Self : Expression::Step {
	Variant work_out(Run &r_run) const override {
		return r_run.base.is_null() ? r_run.fail("self can't be used because instance is null (not passed)")
									: r_run.base;
	}
};

struct Operation : Expression::Step {
	Variant::Operator op;
	String sign;
	Operation(Variant::Operator p_op, const String &p_sign) : op(p_op), sign(p_sign) {}
	Variant work_out(Run &r_run) const override {
		// Both sides are worked out before the operator is applied, for "and" and "or" as well: in
		// "a and f()" f is called even if a is false.
		std::vector<Variant> values;
		if (!work_out_parts(r_run, values)) {
			return Variant();
		}
		// A sign such as "-" has one part, but evaluate takes two values: the second becomes null.
		values.resize(2);
		Variant result;
		bool valid = false;
		Variant::evaluate(op, values[0], values[1], result, valid);
		return valid
				? result
				: r_run.fail(vformat("Invalid operands to operator %s, %s and %s.", sign,
						  Variant::get_type_name(values[0].get_type()), Variant::get_type_name(values[1].get_type())));
	}
};

struct List : Expression::Step {
	Variant work_out(Run &r_run) const override {
		std::vector<Variant> values;
		Array array;
		// After a failure the array stays empty; execute drops it because of the error.
		if (work_out_parts(r_run, values)) {
			for (const Variant &value : values) {
				array.push_back(value);
			}
		}
		return array;
	}
};

struct Book : Expression::Step {
	Variant work_out(Run &r_run) const override {
		std::vector<Variant> values;
		Dictionary dictionary;
		if (work_out_parts(r_run, values)) {
			// Keys and values take turns: "{1: 2, 3: 4}" has the parts 1, 2, 3, 4. Of two equal
			// keys the later value stays.
			for (size_t i = 0; i < values.size(); i += 2) {
				dictionary[values[i]] = values[i + 1];
			}
		}
		return dictionary;
	}
};

// The first part is what is looked into, the second is the index or key.
struct Entry : Expression::Step {
	Variant work_out(Run &r_run) const override {
		std::vector<Variant> values;
		if (!work_out_parts(r_run, values)) {
			return Variant();
		}
		bool valid = false;
		const Variant value = values[0].get(values[1], &valid);
		return valid
				? value
				: r_run.fail(vformat("Invalid index of type %s for base type %s",
						  Variant::get_type_name(values[1].get_type()), Variant::get_type_name(values[0].get_type())));
	}
};

struct Member : Expression::Step {
	StringName name;
	explicit Member(const StringName &p_name) : name(p_name) {}
	Variant work_out(Run &r_run) const override {
		std::vector<Variant> values;
		if (!work_out_parts(r_run, values)) {
			return Variant();
		}
		bool valid = false;
		const Variant value = values[0].get_named(name, valid);
		return valid ? value
					 : r_run.fail(vformat("Invalid named index '%s' for base type %s", name,
							   Variant::get_type_name(values[0].get_type())));
	}
};

// A method of the first part, a global function or a constructor, with the other parts for arguments.
struct Call : Expression::Step {
	enum Kind { METHOD, FUNCTION, CONSTRUCTOR };
	Kind kind;
	StringName name;
	// Read for a CONSTRUCTOR only.
	Variant::Type type = Variant::NIL;

	Call(Kind p_kind, const StringName &p_name) : kind(p_kind), name(p_name) {}

	Variant work_out(Run &r_run) const override {
		std::vector<Variant> values;
		if (!work_out_parts(r_run, values)) {
			return Variant();
		}
		std::vector<const Variant *> args;
		// Begins at 1 for a method, whose first value is what it is called on. "a.f(3)" has the
		// values a and 3, but one argument. The pointers lead into values, which must not grow
		// from here on.
		for (size_t i = kind == METHOD; i < values.size(); i++) {
			args.push_back(&values[i]);
		}
		const int count = int(args.size());
		Variant result;
		GDExtensionCallError error = {};
		switch (kind) {
			case METHOD:
				// A freed object still carries its id, while a plain null has none and goes on to
				// callp.
				if (values[0].get_type() == Variant::OBJECT && ObjectID(values[0]).is_valid() &&
						!values[0].get_validated_object()) {
					_crash("A formula calls a method of an object that was freed.");
				}
				values[0].callp(name, args.data(), count, result, error);
				break;
			case FUNCTION:
				UtilityFunctions::callp(name, args.data(), count, result, error);
				break;
			case CONSTRUCTOR:
				Variant::construct(type, result, args.data(), count, error);
				break;
		}
		if (error.error == GDEXTENSION_CALL_OK) {
			return result;
		}
		if (kind == CONSTRUCTOR) {
			return r_run.fail(vformat("Invalid arguments to construct '%s'", Variant::get_type_name(type)));
		}
		// Asked for again after the call, which may have freed the object.
		Object *base = kind == METHOD ? values[0].get_validated_object() : nullptr;
		return r_run.fail((kind == METHOD ? vformat("On call to '%s': ", name) : String("Builtin call failed: ")) +
				call_error_text(base, name, args.data(), count, error));
	}
};

// An entry of the two tables below. take_operator goes by their order, parse_sum by turn.
struct Operator {
	const char *text;
	Variant::Operator op;
	// The lower, the sooner it is done.
	int turn;
};

// Longer ones before those they begin with.
const Operator BINARY[] = {
	{ "**", Variant::OP_POWER, 0 },
	{ "*", Variant::OP_MULTIPLY, 3 },
	{ "/", Variant::OP_DIVIDE, 3 },
	{ "%", Variant::OP_MODULE, 3 },
	{ "+", Variant::OP_ADD, 4 },
	{ "-", Variant::OP_SUBTRACT, 4 },
	{ "<<", Variant::OP_SHIFT_LEFT, 5 },
	{ ">>", Variant::OP_SHIFT_RIGHT, 5 },
	{ "&&", Variant::OP_AND, 13 },
	{ "||", Variant::OP_OR, 14 },
	{ "&", Variant::OP_BIT_AND, 6 },
	{ "^", Variant::OP_BIT_XOR, 7 },
	{ "|", Variant::OP_BIT_OR, 8 },
	{ "<=", Variant::OP_LESS_EQUAL, 9 },
	{ ">=", Variant::OP_GREATER_EQUAL, 9 },
	{ "==", Variant::OP_EQUAL, 9 },
	{ "!=", Variant::OP_NOT_EQUAL, 9 },
	{ "<", Variant::OP_LESS, 9 },
	{ ">", Variant::OP_GREATER, 9 },
	{ "in", Variant::OP_IN, 11 },
	{ "and", Variant::OP_AND, 13 },
	{ "or", Variant::OP_OR, 14 },
};
// "-" comes after "**", so "-2 ** 2" is -(2 ** 2) = -4. "not" comes after comparisons, so "not a
// == b" denies the whole comparison.
const Operator UNARY[] = {
	{ "-", Variant::OP_NEGATE, 1 },
	{ "!", Variant::OP_NOT, 12 },
	{ "not", Variant::OP_NOT, 12 },
};
// Above the highest turn in the tables, so it lets every operator in.
constexpr int LAST_TURN = 15;

// Reads one formula, once. A null step means failure, with the reason in error, and each method
// passes it on instead of reading further.
class Parser {
	// Steps hold each other, and each one deeper takes its part of the stack: brackets and signs while they are read,
	// also sums and members in a row while they are worked out.
	static constexpr int DEEPEST = 1024;
	// in_a_row is never set back, so this limits the operators between values and the members,
	// calls and entries of the whole formula together: the 4096th fails.
	static constexpr int LONGEST = 4096;

	const String text;
	const PackedStringArray inputs;
	int64_t at = 0;
	int depth = 0;
	int in_a_row = 0;

	// Gives 0 behind the end, at which loops over digits or letters stop by themselves.
	char32_t look(int64_t p_further = 0) const { return at + p_further < text.length() ? text[at + p_further] : 0; }
	void skip_blanks() {
		// The end has to be checked here, because the 0 that look gives there would count as a
		// blank.
		while (at < text.length() && look() <= 32) {
			at++;
		}
	}
	// Errors are found from the inside out, so the first one is the most exact and later ones
	// don't replace it.
	StepPtr fail(const String &p_error) {
		error = error.is_empty() ? p_error : error;
		return nullptr;
	}
	bool is_no_token() const { return look() && String("?@#;`\\").contains(String::chr(look())); }
	// Moves past blanks even when the sign isn't there. A sign made of letters must end where the
	// word ends: "in" isn't taken from "index".
	bool take(const char *p_sign) {
		skip_blanks();
		const int64_t length = int64_t(strlen(p_sign));
		if (text.substr(at, length) != p_sign || (is_word_char(p_sign[0]) && is_word_char(look(length)))) {
			return false;
		}
		at += length;
		return true;
	}
	String take_word() {
		skip_blanks();
		const int64_t from = at;
		// Anything above 127 counts as part of a name. Digits do too, even in front, so callers
		// check the first letter where it matters.
		while (is_word_char(look()) || look() > 127) {
			at++;
		}
		return text.substr(from, at - from);
	}

	template <size_t N>
	const Operator *take_operator(const Operator (&p_operators)[N], int p_last_turn) {
		const int64_t from = at;
		for (const Operator &op : p_operators) {
			if (take(op.text)) {
				if (op.turn <= p_last_turn) {
					return &op;
				}
				// The first sign that matches decides. In "a == b && c" the right side of "==" is
				// read up to turn 8; "&&" has turn 13, and a longer search would take its first
				// half for "&" with turn 6.
				break;
			}
		}
		// Also gives back the blanks, and leaves the operator for a caller that allows later
		// turns.
		at = from;
		return nullptr;
	}

	StepPtr operation(const Operator &p_op, StepPtr p_first, StepPtr p_second) {
		// A sign has no second step, so a null there may be right; that reading it failed shows
		// only in error.
		if (!p_first || !error.is_empty()) {
			return nullptr;
		}
		StepPtr step(new Operation(p_op.op, p_op.text));
		step->parts.push_back(std::move(p_first));
		if (p_second) {
			step->parts.push_back(std::move(p_second));
		}
		return step;
	}

	// Whatever is done no later than the given turn.
	StepPtr parse_sum(int p_last_turn) {
		if (depth >= DEEPEST) {
			return fail("Expression is nested too deeply.");
		}
		depth++;
		// Read with any turn at first, to tell a misplaced sign from a missing operand: "2 * -x"
		// is fine, as 1 is within 2, but "2 * not x" fails, as 12 is not.
		const Operator *sign = take_operator(UNARY, LAST_TURN);
		if (sign && sign->turn > p_last_turn) {
			return fail("Unexpected two consecutive operators.");
		}
		StepPtr sum = sign ? operation(*sign, parse_sum(sign->turn), nullptr) : parse_operand();
		while (sum) {
			const Operator *op = take_operator(BINARY, p_last_turn);
			if (!op) {
				break;
			}
			// One turn less for the right side makes equal turns go from left to right. In "8 - 3
			// - 2" the right side is read up to turn 3 and ends at 3; the loop then takes the
			// second "-", which gives (8 - 3) - 2 = 3.
			sum = operation(*op, std::move(sum), parse_sum(op->turn - 1));
			sum = ++in_a_row < LONGEST ? std::move(sum) : fail("Expression is too long.");
		}
		depth--;
		return sum;
	}

	// Parted by commas, up to the closing sign; each read by p_read.
	template <typename F>
	bool parse_list(const char *p_close, F p_read) {
		// Looking for the closing sign before each item allows an empty list and a comma behind
		// the last item.
		while (!take(p_close)) {
			if (!p_read()) {
				return false;
			}
			if (!take(",")) {
				if (take(p_close)) {
					return true;
				}
				fail(vformat("Expected ',' or '%s'", p_close));
				return false;
			}
		}
		return true;
	}
	bool parse_parts(Expression::Step &r_step, const char *p_close) {
		return parse_list(p_close, [&] {
			// A failed part is stored as null, so whoever gets false has to throw the whole step
			// away.
			r_step.parts.push_back(parse());
			return r_step.parts.back() != nullptr;
		});
	}
	// The opening bracket must have been taken already. Arguments go behind the parts that are
	// there, which keeps the object of a method in front.
	StepPtr with_arguments(StepPtr p_step) { return parse_parts(*p_step, ")") ? std::move(p_step) : nullptr; }

	StepPtr parse_number() {
		const int64_t from = at;
		// Setting the bit 0x20 makes a letter small, so "0X" and "0B" work as well.
		if (look() == '0' && ((look(1) | 0x20) == 'x' || (look(1) | 0x20) == 'b')) {
			const bool hex = (look(1) | 0x20) == 'x';
			for (at += 2; hex_digit_value(look()) >= 0 && hex_digit_value(look()) < (hex ? 16 : 2); at++) {
			}
			const String digits = text.substr(from, at - from);
			return StepPtr(new Constant(hex ? digits.hex_to_int() : digits.bin_to_int()));
		}
		bool real = false;
		while (is_digit_char(look()) || look() == '.' || (look() | 0x20) == 'e') {
			// A second dot ends the number: of "1.2.3" this reads 1.2.
			if (look() == '.' && real) {
				break;
			}
			real = real || !is_digit_char(look());
			if ((look() | 0x20) == 'e') {
				// Steps onto the sign, if there is one; the loop then starts behind it. In "1e-3"
				// that goes from "e" to "-" to "3".
				at += look(1) == '+' || look(1) == '-';
				for (at++; is_digit_char(look()); at++) {
				}
				break;
			}
			at++;
		}
		const String number = text.substr(from, at - from);
		// A dot or an exponent makes it a float, even if the value is whole: "1e3" is 1000.0,
		// "1000" an int.
		return StepPtr(new Constant(real ? Variant(number.to_float()) : Variant(number.to_int())));
	}

	StepPtr parse_text(char32_t p_quote) {
		String result;
		for (at++; look() != p_quote; at++) {
			// Has to stand inside the loop: behind the end look gives 0, which is no quote and
			// wouldn't stop it.
			if (at >= text.length()) {
				return fail("Unterminated String");
			}
			// An escaped quote is consumed by add_escaped, so the loop doesn't take it for the end
			// of the text.
			if (look() != '\\') {
				result += look();
			} else if (!add_escaped(text, ++at, result)) {
				return fail("Malformed hex constant in string");
			}
		}
		at++;
		return StepPtr(new Constant(result));
	}

	// The order settles what a name means: constant, self, type or global function, method of
	// self, input, and at last member of self. An input named like an earlier kind can't be
	// reached.
	StepPtr parse_word(const String &p_word) {
		static const struct {
			const char *word;
			Variant value;
		} CONSTANTS[] = {
			{ "null", Variant() },
			{ "true", true },
			{ "false", false },
			{ "PI", Math::PI },
			{ "TAU", Math::TAU },
			{ "INF", Math::INF },
			{ "NAN", Math::NaN },
		};
		for (const auto &constant : CONSTANTS) {
			if (p_word == constant.word) {
				return StepPtr(new Constant(constant.value));
			}
		}
		if (p_word == "self") {
			return StepPtr(new Self);
		}
		const Variant::Type type = Variant::get_type_by_name(p_word);
		const bool is_type = type != Variant::VARIANT_MAX && type != Variant::NIL && type != Variant::OBJECT;
		const bool is_function = UtilityFunctions::has_function(p_word);
		// Takes the bracket as well, which with_arguments relies on.
		const bool is_call = take("(");
		if ((is_type || is_function) && !is_call) {
			return fail("Expected '('.");
		}
		if (is_type || is_function) {
			Call *call = new Call(is_type ? Call::CONSTRUCTOR : Call::FUNCTION, p_word);
			call->type = type;
			StepPtr whole = with_arguments(StepPtr(call));
			// The number of arguments is checked now only for functions with a fixed one. For
			// constructors and negative counts it is left to the call itself.
			const int wanted = is_type ? -1 : argument_count_of_utility(p_word);
			return whole && wanted >= 0 && wanted != int(whole->parts.size())
					? fail(vformat("Builtin func '%s' expects %d argument(s).", p_word, wanted))
					: std::move(whole);
		}
		if (is_call) {
			StepPtr call(new Call(Call::METHOD, p_word));
			// A call with nothing in front is made on the base instance, so "f(1)" equals
			// "self.f(1)".
			call->parts.emplace_back(new Self);
			return with_arguments(std::move(call));
		}
		const int64_t input = inputs.find(p_word);
		if (input != -1) {
			return StepPtr(new Input(input));
		}
		// Unknown names aren't an error yet: whether the base has such a member shows only when
		// the formula is worked out.
		StepPtr member(new Member(p_word));
		member->parts.emplace_back(new Self);
		return member;
	}

	StepPtr parse_first() {
		skip_blanks();
		const char32_t c = look();
		// A dot starts a number only with a digit behind it, as in ".5".
		if (is_digit_char(c) || (c == '.' && is_digit_char(look(1)))) {
			return parse_number();
		}
		if (c == '"' || c == '\'') {
			return parse_text(c);
		}
		if (take("(")) {
			StepPtr inside = parse();
			// If the inside failed, its error stands and the bracket isn't looked for.
			return inside && !take(")") ? fail("Expected ')'") : std::move(inside);
		}
		if (take("[")) {
			StepPtr list(new List);
			return parse_parts(*list, "]") ? std::move(list) : nullptr;
		}
		if (take("{")) {
			StepPtr book(new Book);
			const bool whole = parse_list("}", [&] {
				book->parts.push_back(parse());
				// When the key itself failed, fail keeps that error and this text is dropped.
				if (!book->parts.back() || !take(":")) {
					fail("Expected ':'");
					return false;
				}
				book->parts.push_back(parse());
				return book->parts.back() != nullptr;
			});
			return whole ? std::move(book) : nullptr;
		}
		const String word = take_word();
		if (!word.is_empty()) {
			return parse_word(word);
		}
		return fail(is_no_token() ? "Unexpected character." : "Expected expression.");
	}

	// With what hangs on it: members, methods and entries.
	StepPtr parse_operand() {
		StepPtr step = parse_first();
		while (step) {
			StepPtr next;
			// Each round wraps what was read so far as the first part of a new step: "a[0].b" is a
			// Member that holds an Entry that holds a. This take also skips the blanks, so that
			// look(1) below is what follows the dot.
			if (take("[")) {
				next.reset(new Entry);
				next->parts.push_back(std::move(step));
				next->parts.push_back(parse());
				if (next->parts.back() && !take("]")) {
					fail("Expected ']'");
				}
			} else if (!is_digit_char(look(1)) && take(".")) {
				const String name = take_word();
				if (name.is_empty() || is_digit_char(name[0])) {
					return fail("Expected identifier after '.'");
				}
				const bool is_call = take("(");
				// The cast gives both branches one pointer type.
				next.reset(is_call ? static_cast<Expression::Step *>(new Call(Call::METHOD, name)) : new Member(name));
				next->parts.push_back(std::move(step));
				if (is_call) {
					next = with_arguments(std::move(next));
				}
			} else {
				break;
			}
			// A part that failed may sit in next as null; the error makes sure that such a step
			// isn't kept.
			step = error.is_empty() ? std::move(next) : nullptr;
			step = ++in_a_row < LONGEST ? std::move(step) : fail("Expression is too long.");
		}
		return step;
	}

public:
	String error;

	Parser(const String &p_text, const PackedStringArray &p_inputs) : text(p_text), inputs(p_inputs) {}

	// Starts over with all operators allowed, as fits the inside of brackets, arguments and
	// entries.
	StepPtr parse() { return parse_sum(LAST_TURN); }

	StepPtr parse_all() {
		StepPtr step = parse();
		skip_blanks();
		// Whatever follows a whole formula is dropped, as long as its first sign is one that formulas have.
		if (step && (look() == '=' || is_no_token())) {
			return fail(look() == '=' ? "Expected '='" : "Unexpected character.");
		}
		return step;
	}
};

} // namespace

Expression::Expression() = default;
Expression::~Expression() = default;

Error Expression::parse(const String &p_expression, const PackedStringArray &p_input_names) {
	Parser parser(p_expression, p_input_names);
	// Replaces the former formula even when parsing fails, so execute then reports the parse error
	// instead of running the old one.
	formula = parser.parse_all();
	error = parser.error;
	parsed = true;
	failed = false;
	return formula ? OK : ERR_INVALID_PARAMETER;
}

Variant Expression::execute(
		const Array &p_inputs, Object *p_base_instance, bool p_show_error, bool p_const_calls_only) {
	ERR_FAIL_COND_V_MSG(!formula, Variant(),
			parsed ? "There was previously a parse error: " + error + "."
				   : String("There is no expression to execute."));
	// Refused outright, since nothing in the steps tells constant methods from others.
	ERR_FAIL_COND_V_MSG(p_const_calls_only, Variant(), "Calls can't be limited to constant methods here.");
	// What the formula calls may work it out again, or parse another one.
	const std::shared_ptr<const Step> kept = formula;
	// The error is gathered in run, not in the member, which a nested execute or parse may
	// overwrite meanwhile.
	Run run = { p_inputs, p_base_instance, String() };
	const Variant result = kept->work_out(run);
	// Set after the work is done, so the outcome of this execution replaces that of nested ones. A
	// success clears the error text.
	failed = !run.error.is_empty();
	error = run.error;
	// With p_show_error off a failure gives null without a report, and has_execute_failed tells it
	// from a null result.
	ERR_FAIL_COND_V_MSG(failed && p_show_error, Variant(), error);
	return failed ? Variant() : result;
}

void Expression::_bind_methods() {
	ClassDB::bind_method(
			D_METHOD("parse", "expression", "input_names"), &Expression::parse, DEFVAL(PackedStringArray()));
	// The defaults are for calls by name: with no arguments the formula runs without inputs or
	// base, and errors are shown.
	ClassDB::bind_method(D_METHOD("execute", "inputs", "base_instance", "show_error", "const_calls_only"),
			&Expression::execute, DEFVAL(Array()), DEFVAL(Variant()), DEFVAL(true), DEFVAL(false));
	ClassDB::bind_method(D_METHOD("has_execute_failed"), &Expression::has_execute_failed);
	ClassDB::bind_method(D_METHOD("get_error_text"), &Expression::get_error_text);
}

} // namespace godot
