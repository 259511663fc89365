/*
 * Compares the present value of one named variable with a fixed value, and words the same test for
 * the caption. Both the check and the caption cast the test straight to a Comparison, so the two
 * enums have to agree in their order.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/comparing.hpp"

using namespace godot;

class TWVariableCondition : public TWMachineCondition {
	TW_KIND(TWVariableCondition, TWMachineCondition, "Compare one of the machine's variables with a value.")

	TW_ENUM(Test, EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL, IS_TRUE, IS_FALSE)

	StringName variable_name;
	Test test = EQUALS;
	Variant value = 0.0;

	String summary_default() const override {
		if (test == IS_TRUE || test == IS_FALSE) {
			return vformat(test == IS_TRUE ? "%s is true" : "%s is false", variable_name);
		}
		// An empty text gets words of its own, for the two equality tests only: NOT_EQUALS with ""
		// gives "name is not empty".
		if ((test == EQUALS || test == NOT_EQUALS) && is_text(value) && String(value).is_empty()) {
			return vformat(test == EQUALS ? "%s is empty" : "%s is not empty", variable_name);
		}
		const String sign = sign_of(Comparison(test));
		return vformat("%s %s %s", variable_name, name_or(sign, "=="), said(value));
	}
	bool depends_only_on_variables_default() const override { return true; }
};

static bool holds(Question<TWVariableCondition> &question) {
	return compares(question.variable(question->variable_name), Comparison(question->test), question->value);
}

TW_DESCRIBE(TWVariableCondition) {
	kind.check<holds>();

	TW_SETTING(variable_name, "The variable to test.");
	TW_SETTING(test, "How to compare it.");
	TW_SETTING(value, "What to compare it with. Ignored by Is True and Is False.").declared(Variant::FLOAT);
}
