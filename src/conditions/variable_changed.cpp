#include "base/lists.hpp"
#include "kind/kind.hpp"

using namespace godot;

class TWVariableChangedCondition : public TWMachineCondition {
	TW_KIND(TWVariableChangedCondition, TWMachineCondition,
			"True on the first check after a variable's value changes, such as a score going up, a target being replaced, or a flag being set by another machine. It watches only while its state is running. Coming into the state it takes the value as it is then, so a change made while the machine was in another state is not seen. To catch every change, ask it in a state that stays running, such as a parent state holding the others. Ask it every frame, with its Check on Every Frame. Asked once, it has nothing to compare with yet, and the answer is always no.")

	StringName variable_name;

	struct Memory {
		std::optional<Variant> last;
		// It may have been freed since, and looks like nothing then.
		bool was_there = false;
	};

	String summary_default() const override { return vformat("%s changed in this state", variable_name); }
};

static bool has_changed(Question<TWVariableChangedCondition> &question) {
	auto &[last, was_there] = question.own();
	const Variant now = question.variable(question->variable_name);
	const bool is_gone = std::exchange(was_there, !holds_nothing(now)) && !was_there;
	const bool differs = last && (is_gone || !same_value(*last, now));
	// A list is copied, so that what is added to it is noticed too, and the copy serves until then. A number may have
	// moved by too little to count.
	if (!last || differs || is_number(now)) {
		last = lazy_copy(now);
	}
	return differs;
}

TW_DESCRIBE(TWVariableChangedCondition) {
	kind.check<has_changed>();

	TW_SETTING(variable_name, "The variable to watch.");
}
