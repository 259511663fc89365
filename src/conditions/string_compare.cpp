/*
 * Compares the text held by a variable with a set text. The check turns the value into text,
 * lowers the case of both sides if asked to, and then runs the chosen test. A missing variable
 * gives a warning but does not stop the check.
 */
#include "kind/kind.hpp"

using namespace godot;

enum { NO_VARIABLE };

class TWStringCompareCondition : public TWMachineCondition {
	TW_KIND(TWStringCompareCondition, TWMachineCondition,
			"Compare a variable's text with something, such as a name, a password or a state reported by another system.")

	TW_ENUM(Test, EQUALS, NOT_EQUALS, CONTAINS, STARTS_WITH, ENDS_WITH, IS_EMPTY)

	StringName variable_name;
	Test test = EQUALS;
	String text;
	bool ignore_case = true;

	String summary_default() const override {
		static const char *const words[] = { "equals", "not equals", "contains", "starts with", "ends with" };
		if (test == IS_EMPTY) {
			return vformat("%s is empty", variable_name);
		}
		return vformat("%s %s \"%s\"", variable_name, test >= EQUALS && test < IS_EMPTY ? words[test] : "", text);
	}
	// The check reads one variable and its own settings, and nothing from the scene. If it ever
	// reads more, this has to change.
	bool depends_only_on_variables_default() const override { return true; }

	TW_WARNING(_warn_text, TWMachineBase *m, int32_t _which, Node *_node) {
		report_warning(
				"String Compare on {machine} has no variable picked, so it compares empty text. Pick the variable holding the text under Variable Name.",
				m);
	}
};

static bool holds(Question<TWStringCompareCondition> &question) {
	// The refusal isn't returned, so the check goes on. With no variable picked, Is Empty says
	// yes, and so does Equals with an empty text.
	if (is_empty(question->variable_name)) {
		// It is compared all the same, as an empty text.
		TW_REFUSE(question, _warn_text, NO_VARIABLE, nullptr);
	}
	const Variant held = question.variable(question->variable_name);
	// Other types are compared by how they are written, so a variable holding the number 5 equals
	// the text "5". A variable that holds nothing counts as empty text.
	String current = holds_nothing(held) ? String() : held.stringify();
	String wanted = question->text;
	// Both sides are lowered, so "Bob" matches "bOB". Only these copies change, not the variable
	// or the setting.
	if (question->ignore_case) {
		current = current.to_lower();
		wanted = wanted.to_lower();
	}
	switch (question->test) {
		case TWStringCompareCondition::EQUALS:
			return current == wanted;
		case TWStringCompareCondition::NOT_EQUALS:
			return current != wanted;
		case TWStringCompareCondition::CONTAINS:
			// The engine finds an empty text nowhere.
			return wanted.is_empty() || current.contains(wanted);
		case TWStringCompareCondition::STARTS_WITH:
			return current.begins_with(wanted);
		case TWStringCompareCondition::ENDS_WITH:
			return current.ends_with(wanted);
		// IS_EMPTY comes here, and the wanted text plays no part in it.
		default:
			return current.is_empty();
	}
}

TW_DESCRIBE(TWStringCompareCondition) {
	kind.script("text");
	kind.check<holds>();

	TW_SETTING(variable_name, "The variable holding the text.");
	TW_SETTING(test, "How to compare it.");
	TW_SETTING(text, "The text compared with. Ignored by Is Empty.");
	TW_SETTING(ignore_case, "Ignore capital letters.");
}
