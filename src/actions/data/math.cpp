/*
 * Calculates one number from one or two inputs and stores it. Each run goes from step(), which
 * settles how much time counts, to store(), which reads the inputs, to work_out(), which does the
 * sum, and back to store(), which picks the way of writing that suits the target variable. An
 * operation that goes by time scales its change by the seconds passed; the others use a factor of
 * 1. The lists of operations and the summary texts have to agree with the Operation enum.
 */
#include "numbers.hpp"

#include "kind/kind.hpp"
#include "toolbox/variables/exact_number.hpp"

using namespace godot;

class TWMathAction : public TWMachineAction {
	TW_KIND(TWMathAction, TWMachineAction,
			"Work out a number from one or two others, typed in or held in variables, and put the answer into a variable. It adds up scores, counts down, rounds, eases one number towards another and turns directions into angles.")

	TW_ENUM(Operation, ADD, SUBTRACT, MULTIPLY, DIVIDE, MIN, MAX, POW, ABS, ROUND, FLOOR, CEIL, MODULO, SQRT, SIGN,
			LERP, MOVE_TOWARD, WRAP, ANGLE_DIFFERENCE, SINE, COSINE, TANGENT, ANGLE_OF_DIRECTION)

	Operation operation = ADD;
	double first = 0;
	StringName first_variable;
	double second = 1;
	StringName second_variable;
	double amount = 0.5;
	StringName store_in;
	bool per_second = false;

	String summary_default() const override;

	// These are the operations whose summary text has one placeholder. If the two disagree, the
	// summary gets the wrong number of words.
	TW_BOUND(static TypedArray<int>, one_number) {
		return Array::make(ABS, ROUND, FLOOR, CEIL, SQRT, SIGN, SINE, COSINE, TANGENT);
	}
	TW_BOUND(static TypedArray<int>, per_second_operations) { return Array::make(ADD, SUBTRACT, LERP, MOVE_TOWARD); }

	bool takes_one_number() const { return one_number().has(operation); }
	bool uses_amount() const { return operation == LERP || operation == MOVE_TOWARD; }
	bool can_go_by_time() const { return repeats() && (operation == ADD || operation == SUBTRACT || uses_amount()); }
	// Per Second may still be ticked after the operation was changed, so it counts only where time
	// can apply.
	bool goes_by_time() const { return per_second && can_go_by_time(); }

	// Warns and returns the 0 that becomes the answer, so callers can return the call itself. The
	// key holds this action's instance id, which keeps it apart from the same warning of another
	// action.
	TW_BOUND(double, _by_zero, TWMachineBase *m, double a) const {
		const bool is_typed = second_variable.is_empty();
		const String advice = is_typed ? String("Type a number other than 0 beside Second.")
									   : vformat("Check what %s holds before dividing.", second_variable);
		report_warning(
				"Math on {machine} divided {number} by {divisor}, which is zero, so {variable} was set to 0. {advice}",
				m, vformat("zero:%d", int64_t(get_instance_id())),
				{ { "number", number(a) }, { "divisor", is_typed ? String("Second") : String(second_variable) },
						{ "variable", store_in }, { "advice", advice } });
		return 0;
	}

	TW_PLAIN_WARNING(_warn_nowhere_to_store,
			"Math on {machine}: no variable is picked to put the answer in, so it was lost. Pick a float or int variable beside Store In.")
};

String TWMathAction::summary_default() const {
	// Indexed by Operation, so the order has to be that of the enum.
	static const char *const sums[] = { "%s + %s", "%s - %s", "%s x %s", "%s / %s", "the smaller of %s and %s",
		"the larger of %s and %s", "%s to the power of %s", "%s without its minus sign", "%s rounded",
		"%s rounded down", "%s rounded up", "what is left of %s / %s", "the square root of %s", "the sign of %s",
		"%s of the way from %s to %s", "%s moved %s toward %s", "%s wrapped into 0 to %s", "the turn from %s to %s",
		"sine of %s", "cosine of %s", "tangent of %s", "the angle of (%s, %s)" };
	// Guards the array access below against a value outside the enum.
	if (operation < ADD || operation > ANGLE_OF_DIRECTION) {
		return String();
	}
	Array words = Array::make(amount_in_line(first, first_variable));
	if (!takes_one_number()) {
		words.push_back(amount_in_line(second, second_variable));
	}
	if (uses_amount()) {
		// Lerp names the amount first, as in "0.5 of the way from a to b", and Move Toward names
		// it second, as in "a moved 5 toward b".
		words.insert(operation == LERP ? 0 : 1, number(amount));
	}
	return vformat("%s = %s%s", store_in, String(sums[operation]) % words, goes_by_time() ? " per second" : "");
}

// Degrees, from -180 up to 180.
static double turn_between(double from, double to) {
	// Takes off whole turns to get the short way round. From 170 to -170 the difference is -340,
	// the floor gives -1, and the result is 20.
	const double turn = to - from - 360 * std::floor((to - from + 180) / 360);
	// Rounding can leave a half turn just under 180, and this gives it the same -180 as an exact
	// one.
	return Math::is_equal_approx(turn, 180.0) ? -180 : turn;
}

static double by_zero(const Work<TWMathAction> &work, double a) {
	return TW_CALL(work, _by_zero, work.machine, a);
}

// `times` is 1, or the seconds that passed where the operation goes by time.
static double work_out(Work<TWMathAction> &work, double a, double b, double times) {
	switch (work->operation) {
		case TWMathAction::ADD:
			// Time scales the second number alone: adding 10 a second over 0.02 seconds adds 0.2.
			return a + b * times;
		case TWMathAction::SUBTRACT:
			return a - b * times;
		case TWMathAction::MULTIPLY:
			return a * b;
		case TWMathAction::DIVIDE:
			// A divisor very close to zero counts as zero too.
			return Math::is_zero_approx(b) ? by_zero(work, a) : a / b;
		case TWMathAction::MIN:
			return MIN(a, b);
		case TWMathAction::MAX:
			return MAX(a, b);
		case TWMathAction::POW:
			return std::pow(a, b);
		case TWMathAction::ABS:
			return std::abs(a);
		case TWMathAction::ROUND:
			return std::round(a);
		case TWMathAction::FLOOR:
			return std::floor(a);
		case TWMathAction::CEIL:
			return std::ceil(a);
		case TWMathAction::MODULO:
		case TWMathAction::WRAP:
			// With a positive second number the result is never negative: -1 wrapped by 360 gives
			// 359.
			return Math::is_zero_approx(b) ? by_zero(work, a) : Math::fposmod(a, b);
		case TWMathAction::SQRT:
			// Zero and negative numbers give 0, where the root of a negative one would be NaN.
			return a > 0 ? std::sqrt(a) : 0;
		case TWMathAction::SIGN:
			return SIGN(a);
		case TWMathAction::LERP:
			// With amount 0.5 and half a second the share is about 0.29, and two such steps cover
			// the same half of the gap as one full second. Without time the amount is used as
			// typed, so above 1 it goes past the goal.
			return a + (b - a) * share_after(work->amount, times);
		case TWMathAction::MOVE_TOWARD:
			// The sign of the amount is dropped, so a negative one doesn't move away from the
			// goal.
			return Math::move_toward(a, b, std::abs(work->amount) * times);
		case TWMathAction::ANGLE_DIFFERENCE:
			return turn_between(a, b);
		case TWMathAction::SINE:
			return std::sin(Math::deg_to_rad(a));
		case TWMathAction::COSINE:
			return std::cos(Math::deg_to_rad(a));
		case TWMathAction::TANGENT:
			return std::tan(Math::deg_to_rad(a));
		case TWMathAction::ANGLE_OF_DIRECTION:
			// First is X and Second is Y, so (0, 1) gives 90.
			return Math::rad_to_deg(std::atan2(b, a));
		default:
			return a;
	}
}

// False for operations that can turn whole inputs into fractions, even where one answer happens to
// be whole: 6 / 2 doesn't make a new int variable.
static bool keeps_whole_numbers(TWMathAction::Operation operation) {
	switch (operation) {
		case TWMathAction::DIVIDE:
		case TWMathAction::SQRT:
		case TWMathAction::LERP:
		case TWMathAction::SINE:
		case TWMathAction::COSINE:
		case TWMathAction::TANGENT:
		case TWMathAction::ANGLE_OF_DIRECTION:
			return false;
		default:
			return true;
	}
}

static bool holds_int(const Work<TWMathAction> &work, const StringName &variable) {
	return !is_empty(variable) && work.type_of(variable) == Variant::INT;
}

static void store(Work<TWMathAction> &work, double times) {
	const bool adds_up = work->goes_by_time();
	const double a = adds_up && work.has_variable(work->first_variable)
			? exact_number_in(work.machine, work->first_variable)
			: work.number(work->first, work->first_variable);
	// Read for operations on one number as well, where work_out() ignores it.
	const double b = work.number(work->second, work->second_variable);
	const double answer = work_out(work, a, b, times);

	// A variable that isn't there yet becomes what it was made from.
	const int64_t whole = to_whole(answer);
	// A new variable starts as an int only if both inputs come from int variables and the answer
	// is whole. A typed input rules it out.
	const bool starts_whole = holds_int(work, work->first_variable) && holds_int(work, work->second_variable) &&
			keeps_whole_numbers(work->operation) && !work.has_variable(work->store_in) &&
			Math::is_equal_approx(answer, double(whole));
	// The order matters. An int that grows by time comes first, because its steps are often
	// fractions; then a new whole variable; then a target that is also an input, as in a running
	// total; and the rest are stored plainly.
	if (adds_up && holds_int(work, work->store_in)) {
		store_income(work, work->store_in, answer);
	} else if (starts_whole) {
		work.store(work->store_in, whole);
	} else if (is_same(work->first_variable, work->store_in) || is_same(work->second_variable, work->store_in)) {
		store_sum(work.machine, work->store_in, keep_whole(work.machine, work->store_in, answer));
	} else {
		work.store_number(work->store_in, answer);
	}
}

static void step(Work<TWMathAction> &work, double delta) {
	const double times = work->goes_by_time() ? delta : 1;
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn_nowhere_to_store);
	} else if (times > 0) {
		// Skipped when no time has passed, so a frame with a delta of 0 writes nothing.
		store(work, times);
	}
}

TW_DESCRIBE(TWMathAction) {
	kind.does<step>();

	const auto takes_two = [](const TWMathAction &math) { return !math.takes_one_number(); };
	TW_SETTING(operation, "What to do with the numbers. Angles are in degrees.");
	TW_SETTING(first, "The number on the left of the sum.");
	TW_SETTING(first_variable, "Read the first number from this variable instead.");
	TW_SETTING(second, "The number on the right of the sum.").shown_when(takes_two);
	TW_SETTING(second_variable, "Read the second number from this variable instead.").shown_when(takes_two);
	TW_SETTING(
			amount, "For Lerp, how much of the way to go, where 0 stays and 1 arrives. For Move Toward, how far to go.")
			.shown_when(&self_type::uses_amount);
	TW_SETTING(store_in, "The variable the answer goes into.");
	TW_SETTING(per_second,
			"On Every Frame, do this much each second instead of each frame, so it goes equally fast on any computer. Add, Subtract, Lerp and Move Toward only.")
			.shown_when(&self_type::can_go_by_time);
}
