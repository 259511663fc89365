/*
 * Moves a value between a variable here and one on another machine, or adds a number to theirs.
 * exchange finds the other machine, then leaves the work to copy_across for GET and SET or to
 * add_to for ADD. Those two don't warn themselves but return a cause, and exchange turns any cause
 * but NONE into one warning. When there is a cause, neither machine has been changed.
 */
#include "base/node_paths.hpp"
#include "kind/kind.hpp"
#include "toolbox/variables/exact_number.hpp"
#include "toolbox/variables/give_copy.hpp"
#include "toolbox/variables/whole_sum.hpp"

using namespace godot;

// From NO_MACHINE to THEY_LACK_IT the values index the warnings table in _warn_machine_variable,
// so the order of both must match. NONE lies outside it and means success.
enum { NO_MACHINE, NO_THEIRS, NOTHING_TO_ADD_TO, NO_NUMBER, NO_MINE, THEY_LACK_IT, NONE = -1 };

class TWMachineVariableAction : public TWMachineAction {
	TW_KIND(TWMachineVariableAction, TWMachineAction,
			"Read or write a variable on another machine. A door can ask the key holder, a scoreboard can read the player, a boss can tell its minions, and a bullet can take health off the enemy it hit.")

	TW_ENUM(Direction, GET, SET, ADD)

	NodePath machine_path;
	Direction direction = GET;
	StringName their_variable;
	StringName my_variable;
	double amount = -1.0;

	String summary_default() const override {
		static constexpr const char *lines[] = { "{mine} = their {theirs}", "their {theirs} = {mine}",
			"Add {amount} to their {theirs}" };
		return line_for(direction, lines,
				{ { "theirs", name_or(their_variable) }, { "mine", name_or(my_variable) },
						{ "amount", number(amount) } },
				SET);
	}
	// This and the next method speak of this machine's variables alone. SET reads my_variable and
	// GET writes it. ADD touches only theirs, so it is in neither list.
	PackedStringArray variables_read_default() const override {
		return direction == SET ? those_set({ my_variable }) : PackedStringArray();
	}
	PackedStringArray variables_written_default() const override {
		return direction == GET ? those_set({ my_variable }) : PackedStringArray();
	}

	// Lists and dictionaries as copies of their own, all through.
	TW_BOUND(static Variant, _copy, const Variant &held) { return own_copy(held); }

	TW_WARNING(_warn_machine_variable, TWMachineBase *m, int32_t index, int32_t which, const Variant &other,
			const Variant &theirs) {
		static constexpr Warning warnings[] = {
			"Machine Variable on {machine}: Machine points at no machine, so nothing is read or written. Pick a Machine, or a node with one under it.",
			"Machine Variable on {machine} has no Their Variable picked, so nothing is read or written. Pick the variable on {other}.",
			"Machine Variable on {machine}: {other} has no variable called {theirs}, so there is nothing to add to. Pick one of its number variables under Their Variable.",
			"Machine Variable on {machine}: {other}'s {theirs} holds {kind}, not a number, so nothing was added and it was left as it is. Pick one of its number variables.",
			"Machine Variable on {machine} has no My Variable picked, so {nothing}. Pick one of this machine's variables.",
			"Machine Variable on {machine}: {other} has no variable called {theirs}, so nothing was {done}. Pick one of its variables under Their Variable.",
		};
		const TWMachine *machine = Object::cast_to<TWMachine>(object_in(other));
		// The node that the other machine works on is named in preference to the Machine node
		// itself, as it tells the reader more. With no machine found there is neither, and the
		// name is left empty.
		const Node *named = machine && machine->get_target() ? machine->get_target() : as_node(other);
		const String nothing = direction == SET ? vformat("there is nothing to put in their %s", their_variable)
												: vformat("their %s has nowhere to go", their_variable);
		report_warning(warnings[which >= NO_MACHINE && which <= THEY_LACK_IT ? which : THEY_LACK_IT], m, index,
				{ { "other", named ? String(named->get_name()) : String() }, { "theirs", their_variable },
						{ "kind", kind_in_words(theirs) }, { "nothing", nothing },
						{ "done", direction == SET ? "written" : "read" } });
	}
};

// Returns the cause of a failure, or NONE. The check that their variable exists holds for both
// directions, so a misspelt name under SET is reported and doesn't reach the write.
static int32_t copy_across(const Work<TWMachineVariableAction> &work, TWMachine *other) {
	const StringName theirs = work->their_variable;
	const StringName mine = work->my_variable;
	if (mine.is_empty()) {
		return NO_MINE;
	}
	if (!other->has_value(theirs)) {
		return THEY_LACK_IT;
	}
	if (work->direction == TWMachineVariableAction::GET) {
		give_copy(work, work.machine, mine, other->get_value(theirs));
	} else {
		give_copy(work, other, theirs, work.variable(mine));
	}
	return NONE;
}

// Returns the cause of a failure, or NONE. their_variable must not be empty, which exchange has
// checked.
static int32_t add_to(const Work<TWMachineVariableAction> &work, TWMachine *other) {
	const StringName theirs = work->their_variable;
	const Variant held = other->get_value(theirs);
	if (holds_nothing(held)) {
		// An empty value can mean a missing variable or one that exists but is unset. Only the
		// missing one is a failure, and the unset one goes on to the sum.
		if (!other->has_value(theirs)) {
			return NOTHING_TO_ADD_TO;
		}
	} else if (held.get_type() != Variant::INT && held.get_type() != Variant::FLOAT) {
		return NO_NUMBER;
	}
	// A whole result is stored as an integer, so a count of 10 with -1.0 added becomes 9 and not
	// 9.0. If whole_sum gives none, the sum is made from floats, such as 2.5 + -1.0 = 1.5, and
	// goes through keep_whole before it is stored.
	const std::optional<int64_t> sum = whole_sum(held, work->amount);
	store_sum(other, theirs, sum ? Variant(*sum) : keep_whole(other, theirs, as_number(held) + work->amount));
	return NONE;
}

static void exchange(Work<TWMachineVariableAction> &work) {
	TWMachine *other = TWMachine::machine_of_or_above(node_at(work.machine, work->machine_path));
	int32_t cause = NONE;
	// The machine is checked before anything else, as both helpers use the pointer without a check
	// of their own.
	if (!other) {
		cause = NO_MACHINE;
	} else if (work->their_variable.is_empty()) {
		cause = NO_THEIRS;
	} else {
		cause = work->direction == TWMachineVariableAction::ADD ? add_to(work, other) : copy_across(work, other);
	}
	if (cause != NONE) {
		// NO_NUMBER is the one cause whose text names the kind of their value. It comes from
		// add_to, so other can't be null here.
		const Variant theirs = cause == NO_NUMBER ? other->get_value(work->their_variable) : Variant();
		TW_WARN(work, _warn_machine_variable, cause, other, theirs);
	}
}

TW_DESCRIBE(TWMachineVariableAction) {
	kind.does<exchange>();

	TW_SETTING(machine_path,
			"The other machine. It can be a Machine node or a node with one under it, or a node inside something with a machine, such as an enemy's hurtbox.");
	TW_SETTING(direction, "Which way the value goes.");
	TW_SETTING(their_variable, "The variable on the other machine.");
	// Hidden for ADD because add_to never reads it.
	TW_SETTING(my_variable, "The variable on this machine.").hidden_for<&self_type::direction, ADD>();
	TW_SETTING(amount,
			"What to add to theirs, for Add. Take some away with a negative number. Press Var to read it from one of this machine's variables.")
			.shown_for<&self_type::direction, ADD>();
}
