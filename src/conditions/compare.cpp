/*
 * Compares two numbers, each typed in or read from a variable. Both are fetched first, then the
 * test picks the operator, and only the two tests for equality allow for rounding.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/comparing.hpp"

using namespace godot;

class TWCompareCondition : public TWMachineCondition {
	TW_KIND(TWCompareCondition, TWMachineCondition,
			"Compare two numbers, either of them a variable. Try health below 30, score at least 10, or the distance stored by a raycast under 2.")

	TW_ENUM(Test, EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL)

	double first = 0.0;
	StringName first_variable;
	Test test = GREATER;
	double second = 0.0;
	StringName second_variable;

	String summary_default() const override {
		// The test is cast by its number, so Test and Comparison have to list their constants in
		// the same order.
		return vformat("%s %s %s", amount_in_line(first, first_variable), sign_of(Comparison(test)),
				amount_in_line(second, second_variable));
	}
	// Holds because the answer comes from the settings and the two variables alone. A test that
	// also read a node or a clock would make this untrue.
	bool depends_only_on_variables_default() const override { return true; }
};

// What was worked out in fractions is seldom exact. Whole numbers are, however large: one point decides a high score.
static bool are_equal(double a, double b) {
	const bool are_whole = a == std::floor(a) && b == std::floor(b);
	// The approximate test widens with the size of the numbers: it would take 1000000 and 1000001
	// for equal. It is still needed for 0.1 + 0.2 against 0.3.
	return are_whole ? a == b : Math::is_equal_approx(a, b);
}

static bool holds(Question<TWCompareCondition> &question) {
	const double a = question.number(question->first, question->first_variable);
	const double b = question.number(question->second, question->second_variable);
	switch (question->test) {
		case TWCompareCondition::EQUALS:
			return are_equal(a, b);
		case TWCompareCondition::NOT_EQUALS:
			return !are_equal(a, b);
		case TWCompareCondition::GREATER:
			// The orderings have no tolerance: 0.1 + 0.2 comes out a hair above 0.3 and counts as
			// greater.
			return a > b;
		case TWCompareCondition::GREATER_OR_EQUAL:
			return a >= b;
		case TWCompareCondition::LESS:
			return a < b;
		default:
			return a <= b;
	}
}

TW_DESCRIBE(TWCompareCondition) {
	kind.check<holds>();

	TW_SETTING(first, "The number on the left of the comparison. Type one in, or name a variable below.");
	TW_SETTING(first_variable, "Read the first number from this variable instead.");
	TW_SETTING(test, "How to compare them.");
	TW_SETTING(second, "The number compared against. Type one in, or name a variable below.");
	TW_SETTING(second_variable, "Read the second number from this variable instead.");
}
