/*
 * Says yes once the state has run for a set time plus a random extra. The extra is kept in the
 * condition's memory, so the checks of one visit measure against the same limit.
 */
#include "base/dice.hpp"
#include "kind/kind.hpp"

using namespace godot;

class TWTimeoutCondition : public TWMachineCondition {
	TW_KIND(TWTimeoutCondition, TWMachineCondition, "True once the state has been running for this long.")

	double seconds = 1.0;
	double random_extra = 0.0;

	struct Memory {
		// Empty means not drawn yet, which a drawn 0 could not be told from in a plain number.
		std::optional<double> extra;
	};

	String summary_default() const override {
		return random_extra > 0 ? vformat("After %s to %s s", number(seconds), number(seconds + random_extra))
								: vformat("After %s s", number(seconds));
	}
};

static bool is_long_enough(Question<TWTimeoutCondition> &question) {
	// Drawn once for each visit to the state.
	std::optional<double> &extra = question.own().extra;
	// With 2 seconds and up to 1 extra, a draw of 0.4 gives a limit of 2.4. Drawing anew on each
	// check would move the limit, and a low draw would soon end the wait early.
	if (!extra) {
		extra = roll_up_to(question->random_extra);
	}
	return question.is_over(question.machine->state_time(), question->seconds + *extra);
}

TW_DESCRIBE(TWTimeoutCondition) {
	kind.check<is_long_enough>();

	TW_SETTING(seconds, "Seconds in the state before it says yes.").seconds();
	TW_SETTING(random_extra, "Up to this many extra seconds, picked at random each time the state is entered.")
			.seconds();
}
