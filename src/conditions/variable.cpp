#include "design/kind.hpp"
#include "design/values.hpp"
#include "design/wording.hpp"
#include "toolbox/followed.hpp"

namespace godot {

class TWVariableCondition : public TWMachineCondition {
	TW_KIND(TWVariableCondition, TWMachineCondition)

public:
	TW_ENUM(Test, EQUALS, NOT_EQUALS, GREATER, GREATER_OR_EQUAL, LESS, LESS_OR_EQUAL, IS_TRUE, IS_FALSE)

	StringName variable_name;
	Test test = EQUALS;
	Variant value = 0.0;

	String summary_default() const override;
	bool depends_only_on_variables_default() const override { return true; }
};

String TWVariableCondition::summary_default() const {
	const bool no_text = is_text(value) && String(value).is_empty();
	switch (test) {
		case NOT_EQUALS:
			return no_text ? vformat("%s is not empty", variable_name)
						   : vformat("%s != %s", variable_name, said(value));
		case GREATER:
			return vformat("%s > %s", variable_name, said(value));
		case GREATER_OR_EQUAL:
			return vformat("%s >= %s", variable_name, said(value));
		case LESS:
			return vformat("%s < %s", variable_name, said(value));
		case LESS_OR_EQUAL:
			return vformat("%s <= %s", variable_name, said(value));
		case IS_TRUE:
			return vformat("%s is true", variable_name);
		case IS_FALSE:
			return vformat("%s is false", variable_name);
		default:
			return no_text && test == EQUALS ? vformat("%s is empty", variable_name)
											 : vformat("%s == %s", variable_name, said(value));
	}
}

static bool holds(Question<TWVariableCondition> &question) {
	const Variant current = followed_value(question.machine, question->variable_name);
	const Variant expected = question->value;
	switch (question->test) {
		case TWVariableCondition::EQUALS:
			return same_value(current, expected);
		case TWVariableCondition::NOT_EQUALS:
			return !same_value(current, expected);
		case TWVariableCondition::GREATER:
			return as_number(current) > as_number(expected);
		case TWVariableCondition::GREATER_OR_EQUAL:
			return as_number(current) >= as_number(expected);
		case TWVariableCondition::LESS:
			return as_number(current) < as_number(expected);
		case TWVariableCondition::LESS_OR_EQUAL:
			return as_number(current) <= as_number(expected);
		case TWVariableCondition::IS_TRUE:
			return as_truth(current);
		default:
			return !as_truth(current);
	}
}

TW_DESCRIBE(TWVariableCondition) {
	kind.help("Compare one of the machine's variables with a value.");
	kind.check<holds>();

	TW_SETTING(variable_name).help("The variable to test.");
	TW_SETTING(test).help("How to compare it.");
	TW_SETTING(value).declared(Variant::FLOAT).help("What to compare it with. Ignored by Is True and Is False.");
}

} // namespace godot
