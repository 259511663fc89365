/*
 * Reads one or two truth values, combines them and keeps the result in a variable. work_out runs
 * first and warns if no variable is picked for the answer. Otherwise it stores what combined
 * returns. Each operand is a fixed value paired with a variable name, and work.value settles which
 * of the two counts. The description at the end binds work_out to the action and hides the
 * right-hand settings for NOT.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWBoolOperatorAction : public TWMachineAction {
	TW_KIND(TWBoolOperatorAction, TWMachineAction,
			"True-or-false sums into a variable, such as \"both of these\", \"either of these\", \"not this\" or \"one of these but not both\". Work an answer out once and keep it, and each transition asks one question, not the same three everywhere. For example, \"has key AND door is unlocked\" goes into `can_open`, and every door asks `can_open`.")

	TW_ENUM(Operation, AND, OR, NOT, XOR)

	Operation operation = AND;
	bool first = false;
	StringName first_variable;
	bool second = false;
	StringName second_variable;
	StringName store_in;

	String summary_default() const override {
		const String a = first_variable.is_empty() ? Variant(first).stringify() : String(first_variable);
		const String b = second_variable.is_empty() ? Variant(second).stringify() : String(second_variable);
		// The lines stand in the order of Operation, so a new operation needs its line at the
		// matching place.
		static constexpr const char *lines[] = { "{answer} = {a} and {b}", "{answer} = {a} or {b}",
			"{answer} = not {a}", "{answer} = {a} xor {b}", "" };
		return line_for(operation, lines, { { "answer", store_in }, { "a", a }, { "b", b } });
	}

	TW_PLAIN_WARNING(_warn_nowhere_to_store,
			"Bool Operator on {machine}: no variable is picked to put the answer in, so it was lost. Pick a bool variable beside Store In.")
};

static bool combined(const Work<TWBoolOperatorAction> &work) {
	const bool a = as_truth(work.value(work->first, work->first_variable));
	// A lambda, so that NOT doesn't read a right-hand value its settings don't even show.
	const auto b = [&] { return as_truth(work.value(work->second, work->second_variable)); };
	switch (work->operation) {
		case TWBoolOperatorAction::AND:
			// b() stands first so that the right-hand value is read even when a is false. Written
			// as a && b(), it would be skipped then. OR keeps the same order for a true a.
			return b() && a;
		case TWBoolOperatorAction::OR:
			return b() || a;
		case TWBoolOperatorAction::NOT:
			return !a;
		case TWBoolOperatorAction::XOR:
			// On two bools, != is exclusive or: true and true give false, true and false give
			// true.
			return b() != a;
		default:
			// A number outside the enum passes the left-hand value through.
			return a;
	}
}

static void work_out(Work<TWBoolOperatorAction> &work) {
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn_nowhere_to_store);
	} else {
		work.store(work->store_in, combined(work));
	}
}

TW_DESCRIBE(TWBoolOperatorAction) {
	kind.script("bool");
	kind.key("bool_operator");
	kind.does<work_out>();

	const auto has_two = [](const TWBoolOperatorAction &sum) { return sum.operation != NOT; };
	TW_SETTING(operation, "What to work out.");
	TW_SETTING(first, "The value on the left. Tick it, or name a variable below to read it while the game runs.");
	TW_SETTING(first_variable, "Read the left-hand value from this variable instead.");
	TW_SETTING(second, "The value on the right. Ignored by Not.").shown_when(has_two);
	TW_SETTING(second_variable, "Read the right-hand value from this variable instead.").shown_when(has_two);
	TW_SETTING(store_in, "The variable the answer goes into.");
}
