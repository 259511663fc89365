/*
 * Runs a table of formulas through Expression and compares what comes out, as text, with what is
 * expected. One column of strings holds all three outcomes: a result as var_to_str() writes it, an
 * error from parsing, or an error from executing, told apart by their first character. The same
 * inputs and base object serve the whole table. After it come the cases that need a setup of their
 * own: no base object, formulas nested without measure, and executing what could not be parsed,
 * where the engine's printed messages are caught and read.
 */
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/expression.hpp>
#include <godot_cpp/classes/ref.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

// Many rows fix what binds tighter. In "1 | 6 & 3 ^ 8 << 1" the shift gives 16, 6 & 3 gives 2, 2 ^
// 16 gives 18 and 1 | 18 gives 19. A power goes before the sign in front of it, so "-speed ** 2"
// is -9.
TEST("formulas are worked out as the engine does it") {
	// The inputs are speed = 3, place = Vector2(3, 4) and names = ["a", "b"]; the base instance is a plain object.
	static const char *FORMULAS[][2] = {
		{ "speed * 2 + 1", "7" },
		{ "1 + 2 * 3 ** 2 - 4 / 2", "17" },
		{ "10 - 4 - 3", "3" },
		{ "-speed ** 2", "-9" },
		{ "2 * -speed", "-6" },
		{ "7 / 2.0", "3.5" },
		{ "0xff + 0b11 + 1e1", "268.0" },
		{ "not speed == 3 or true and false", "false" },
		{ "!false && 1 < 2", "true" },
		{ "1 | 6 & 3 ^ 8 << 1", "19" },
		{ "(1 + 2) * 3 % 4", "1" },
		{ "clamp(speed - 10, 0, 100)", "0" },
		{ "max(1, speed, 2)", "3" },
		{ "(place - Vector2(3, 0)).normalized() * speed", "Vector2(0, 3)" },
		{ "place.x + place[1]", "7.0" },
		{ "names[-1] + 'x'", "\"bx\"" },
		{ "\"a\" in names and not 'z' in names", "true" },
		{ "{'k': [1, 2, ]}['k'].size()", "2" },
		{ "'%d%%' % [speed]", "\"3%\"" },
		{ "Color('red').r8", "255" },
		{ "PI > 3 and TAU > 6 and INF > 0 and NAN != NAN", "true" },
		{ "get_class()", "\"Object\"" },
		{ "self.get_class().length()", "6" },
		{ "null", "null" },
		{ "snapped(7.3, 2)", "8" },
		{ "[seed(1), randf() < 0.4218 and randf() > 0.1591, seed(1), randf() < 1, randi()]",
				"[null, true, null, true, 683407368]" },
		{ "['a01'.naturalnocasecmp_to('a1'), 'a b'.naturalnocasecmp_to('a1'), '1E3'.is_valid_float()]",
				"[0, 1, true]" },
		// What follows a whole formula is dropped.
		{ "1,5", "1" },
		{ "3x", "3" },
		{ "1.2.3", "1.2" },
		{ "'a'.1", "\"a\"" },
		{ "1 + 2) * 3", "3" },
		{ "1 if false else 2", "1" },
		{ "'\\u00e4\\d\\n'.length()", "3" },
		{ "\"say \\\"hi\\\"\"", "\"say \\\"hi\\\"\"" },
		// What can't be parsed begins with an exclamation mark, what fails later with a question mark.
		{ "", "!Expected expression." },
		{ "1 +", "!Expected expression." },
		{ "(1", "!Expected ')'" },
		{ "[1 2]", "!Expected ',' or ']'" },
		{ "speed = 3", "!Expected '='" },
		{ "Vector2", "!Expected '('." },
		{ "1 ? 2", "!Unexpected character." },
		{ "+3", "!Expected expression." },
		{ "~5", "!Expected expression." },
		{ "2 ** -1", "!Unexpected two consecutive operators." },
		{ "true == not false", "!Unexpected two consecutive operators." },
		{ "sin(1, 2)", "!Builtin func 'sin' expects 1 argument(s)." },
		{ "'a' and 1", "?Invalid operands to operator and, String and int." },
		{ "String(1)", "?Invalid arguments to construct 'String'" },
		{ "bool('a')", "?Invalid arguments to construct 'bool'" },
		{ "lerp(0, 10.0, 0.25)", "?Cannot convert argument 2 from float to int" },
		{ "lerp('a', 'b', 0.5)", "?Cannot convert argument 1 from String to Nil" },
		{ "round('a')", "?Cannot convert argument 1 from String to Nil" },
		{ "min(true, 2)", "?Cannot convert argument 1 from bool to float" },
		{ "clamp('b', 0, 1)", "?Cannot convert argument 2 from int to String" },
		{ "'open", "!Unterminated String" },
		{ "1 / 0", "?Invalid operands to operator /, int and int." },
		{ "speed + 'a'", "?Invalid operands to operator +, int and String." },
		{ "'%d' % 'a'", "?Invalid operands to operator %, String and String." },
		{ "names[5]", "?Invalid index of type int for base type Array" },
		{ "unknown", "?Invalid named index 'unknown' for base type Object" },
		{ "unknown(1)", "?On call to 'unknown': " },
		{ "place.length(1, 2)", "?Method expected 0 argument(s), but called with 2" },
		{ "sin('a')", "?Cannot convert argument 1 from String to float" },
		{ "Vector2('a', 1)", "?Invalid arguments to construct 'Vector2'" },
	};
	Object *base = memnew(Object);
	// The values are matched by position with the names given to parse() below.
	const Array inputs = Array::make(3, Vector2(3, 4), Array::make("a", "b"));
	for (const auto &[formula, answer] : FORMULAS) {
		const Ref<Expression> expression = memnew(Expression);
		const Error parsed = expression->parse(formula, PackedStringArray{ "speed", "place", "names" });
		String is;
		if (parsed != OK) {
			is = "!" + expression->get_error_text();
		} else {
			// The false keeps a failure from being printed. Its text is read from the expression
			// instead.
			const Variant result = expression->execute(inputs, base, false);
			is = expression->has_execute_failed() ? "?" + expression->get_error_text()
												  : UtilityFunctions::var_to_str(result);
		}
		// After a question mark the expected text need only occur somewhere in the error, so a row
		// may give just the part that matters. Results and parse errors have to match in full.
		if (answer[0] == '?' ? !is.begins_with("?") || !is.contains(answer + 1) : is != answer) {
			test::fail(__FILE__, __LINE__, vformat("%s gives %s, not %s", formula, is, answer));
		}
	}
	// A plain Object is not counted by references, so it has to be freed by hand, after the last
	// formula that uses it.
	memdelete(base);

	test::Reports reports;
	const Ref<Expression> expression = memnew(Expression);
	// A function that is not built in is parsed as a method of the base object. So parsing
	// succeeds, and only executing finds that there is no object.
	expression->parse("sine(1)");
	CHECK(expression->execute() == Variant());
	CHECK(reports.take().contains("self can't be used because instance is null (not passed)"));
	// A parser that calls itself for every level would run out of stack here, so it has to give up
	// with an error. That goes even for "1+", which repeated makes a correct sum.
	for (const char *endless : { "(", "-", "not ", "1+", "a.", "a[" }) {
		CHECK_EQ(int(expression->parse(String(endless).repeat(100000) + "1")), int(ERR_INVALID_PARAMETER));
	}
	// The last parse failed, and the expression remembers it and refuses to run.
	expression->execute();
	CHECK(reports.take().contains("There was previously a parse error"));
}
