/*
 * Changes one machine variable each time it runs, by replacing it, flipping it or doing arithmetic
 * on it. Control goes from step, which settles what share of the value applies, through change,
 * which picks by operation, to count for the three arithmetic operations. There the sum is offered
 * to one route after another, from the machine's own add_to to the general worked_out, and the
 * first route that takes it ends the run. Share is the frame's delta for an amount per second and
 * 1 for everything else.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/exact_number.hpp"
#include "toolbox/variables/give_copy.hpp"
#include "toolbox/variables/whole_sum.hpp"

using namespace godot;

class TWSetVariableAction : public TWMachineAction {
	TW_KIND(TWSetVariableAction, TWMachineAction,
			"Set, add to, take away from, multiply or toggle one of the machine's variables. Subtract with its value read from a damage variable takes that much health away. Min and Max on the variable still hold.")

	TW_ENUM(Operation, SET, ADD, MULTIPLY, TOGGLE, SUBTRACT)

	StringName variable_name;
	Operation operation = SET;
	Variant value = 1.0;
	// Has an effect only with ADD or SUBTRACT in an action that runs every frame; goes_by_time
	// checks all of that.
	bool per_second = false;

	struct Memory {
		std::optional<Variant::Type> cannot_count;
	};

	String summary_default() const override;
	PackedStringArray variables_read_default() const override { return PackedStringArray(); }
	PackedStringArray variables_written_default() const override { return those_set({ variable_name }); }

	bool adds() const { return operation == ADD || operation == SUBTRACT; }

	TW_PLAIN_WARNING(_warn_nothing_picked,
			"Set Variable on {machine} has no variable picked to change, so nothing changed. Pick one beside Variable Name.")
};

String TWSetVariableAction::summary_default() const {
	// These stand in the order of Operation, with SUBTRACT last, because line_for is given an
	// operation to choose by. A new operation needs its line at the same position.
	static constexpr const char *lines[] = { "{variable} = {value}", "{variable} += {value}{pace}",
		"{variable} *= {value}", "Toggle {variable}", "{variable} -= {value}{pace}" };
	// Adding a typed -5 reads as "-= 5", with the minus sign trimmed. This is done only for a
	// typed value, since one read from elsewhere has no sign to show yet.
	const bool takes_away = operation == ADD && is_number(value) && as_number(value) < 0 && is_typed_in("value");
	return line_for(takes_away ? SUBTRACT : operation, lines,
			{ { "variable", variable_name }, { "value", takes_away ? said(value).trim_prefix("-") : said(value) },
					{ "pace", per_second && repeats() ? " per second" : "" } },
			SET);
}

// Works it out for numbers, places and colours. A number stands for itself on every side, and in a colour beside an
// opacity that changes nothing.
template <typename F>
static Variant worked_out(const Variant &held, const Variant &value, double opacity, F work_out) {
	// Used on the right-hand side wherever value is not itself a vector or a colour, so adding 2
	// to a Vector2 adds 2 to both x and y.
	const double number = as_number(value);
	switch (held.get_type()) {
		case Variant::VECTOR2:
		case Variant::VECTOR2I:
			return work_out(as_vector2(held), is_vector(value) ? as_vector2(value) : Vector2(number, number));
		case Variant::VECTOR3:
		case Variant::VECTOR3I:
			return work_out(as_vector3(held), is_vector(value) ? as_vector3(value) : Vector3(number, number, number));
		case Variant::COLOR:
			return work_out(Color(held),
					value.get_type() == Variant::COLOR ? Color(value) : Color(number, number, number, opacity));
		default:
			return work_out(as_number(held), number);
	}
}

// Anything else, such as a list or a node, would be lost to a sum that means nothing.
static bool can_count(const Variant &held) {
	// Empty and text values pass because the default case of worked_out turns them into a number.
	return holds_nothing(held) || is_number(held) || is_text(held) || is_vector(held) ||
			held.get_type() == Variant::COLOR;
}

static bool goes_by_time(const Work<TWSetVariableAction> &work) {
	return work->per_second && work->adds() && work.every_frame();
}

static void count(Work<TWSetVariableAction> &work, double share) {
	// Subtracting is adding with the sign turned. With a value of 90 and a share of 1/60, SUBTRACT
	// gives times = -1/60 and added = -1.5.
	const double times = work->operation == TWSetVariableAction::SUBTRACT ? -share : share;
	const double added = as_number(work->value) * times;
	// The machine gets the first chance to take the amount. When it does, the return keeps the
	// same amount from being added again below.
	if (work->adds() && work.machine->add_to(work->variable_name, added)) {
		return;
	}
	const Variant held = work.variable(work->variable_name);
	if (!can_count(held)) {
		if (is_news(work.own().cannot_count, held.get_type())) {
			report_warning(
					"Set Variable on {machine}: {variable} holds {kind}, which can't be counted with, so it was left as it is. Pick a variable with a number, a place or a colour beside Variable Name, or pick Set under Operation.",
					work.machine, work.index, { { "variable", work->variable_name }, { "kind", kind_in_words(held) } });
		}
		return;
	}
	const bool is_whole = held.get_type() == Variant::INT;
	// Only adding and subtracting try this route. An empty result means that the sum has to be
	// made by one of the routes below.
	if (const auto sum = work->adds() ? whole_sum(held, added) : std::nullopt) {
		return store_sum(work.machine, work->variable_name, *sum);
	}
	// At 90 a second and 60 frames a second each frame adds 1.5, which an INT can't hold. The sum
	// therefore starts from the exact number kept for the variable, not from the whole one in
	// held.
	if (is_whole && goes_by_time(work)) {
		return store_income(work, work->variable_name, exact_number_in(work.machine, work->variable_name) + added);
	}
	// The third argument is the opacity given to a plain number: 0 leaves alpha alone in a sum,
	// and 1 leaves it alone in a product. The sum takes sign and share from times. The product
	// needs neither, as its share is 1.
	const Variant result = work->adds()
			? worked_out(held, work->value, 0, [times](const auto &a, const auto &b) { return a + b * times; })
			: worked_out(held, work->value, 1, [](const auto &a, const auto &b) { return a * b; });
	store_sum(work.machine, work->variable_name,
			result.get_type() == Variant::FLOAT ? keep_whole(work.machine, work->variable_name, result) : result);
}

// SET and TOGGLE ignore share. It is 1 for them anyway, because goes_by_time requires an operation
// that adds.
static void change(Work<TWSetVariableAction> &work, double share) {
	switch (work->operation) {
		case TWSetVariableAction::SET:
			give_copy(work, work.machine, work->variable_name, work->value);
			break;
		case TWSetVariableAction::TOGGLE:
			work.store(work->variable_name, !as_truth(work.variable(work->variable_name)));
			break;
		case TWSetVariableAction::ADD:
		case TWSetVariableAction::SUBTRACT:
		case TWSetVariableAction::MULTIPLY:
			count(work, share);
			break;
	}
}

static void step(Work<TWSetVariableAction> &work, double delta) {
	const double share = goes_by_time(work) ? delta : 1;
	// The name is checked before the share, so an unpicked variable is reported even in a frame
	// whose delta is 0. Such a frame changes nothing when the amount goes by time.
	if (is_empty(work->variable_name)) {
		TW_WARN(work, _warn_nothing_picked);
	} else if (share > 0) {
		change(work, share);
	}
}

TW_DESCRIBE(TWSetVariableAction) {
	kind.does<step>();

	TW_SETTING(variable_name, "The variable to change.");
	TW_SETTING(operation,
			"What to do to it. Add, Subtract and Multiply work on numbers, places and colours. Toggle flips true and false.");
	TW_SETTING(value, "The value used by Set, Add, Subtract and Multiply.")
			.declared(Variant::FLOAT)
			.shown_when([](const TWSetVariableAction &set) { return set.operation != TWSetVariableAction::TOGGLE; });
	TW_SETTING(per_second,
			"On Every Frame, add or take away this much each second. 90 adds ninety a second on any computer, however fast it draws. Add and Subtract only.")
			.shown_when([](const TWSetVariableAction &set) { return set.adds() && set.repeats(); });
}
