/*
 * Ends its action after a delay that is settled once on entering, when start adds a random extra
 * to the fixed seconds and hands the sum to finish_after.
 */
#include "base/dice.hpp"
#include "kind/kind.hpp"

using namespace godot;

class TWWaitAction : public TWMachineAction {
	TW_KIND(TWWaitAction, TWMachineAction,
			"Wait a number of seconds, then finish. With no other action in the state, a transition on FINISHED makes a simple delay.")

	double seconds = 1.0;
	double random_extra = 0.0;
	bool real_time = false;

	String summary_default() const override {
		const String kind_of_time = real_time ? " of real time" : "";
		// With 1 second and 0.5 extra this reads "Wait 1 to 1.5 s".
		return random_extra > 0
				? vformat("Wait %s to %s s%s", number(seconds), number(seconds + random_extra), kind_of_time)
				: vformat("Wait %s s%s", number(seconds), kind_of_time);
	}
	bool finishes_as_it_starts_default() const override {
		// Both numbers must be typed in, because one that is supplied from elsewhere may turn out
		// above zero when the state runs. Either one above zero is enough to make it a real wait.
		return seconds <= 0 && random_extra <= 0 && is_typed_in("seconds") && is_typed_in("random_extra");
	}
};

static void start(Work<TWWaitAction> &work) {
	work.finish_after(work->seconds + roll_up_to(work->random_extra), work->real_time);
}

TW_DESCRIBE(TWWaitAction) {
	kind.enter<start>();

	TW_SETTING(seconds, "How long to wait before finishing, in seconds.").seconds();
	TW_SETTING(random_extra, "Up to this many extra seconds, picked at random each time.").seconds();
	TW_SETTING(real_time,
			"Count real seconds, whatever speed the game runs at. Tick it for a hit stop. With Set Time Scale at 0 the game is frozen, and a wait counting the game's own time would never end.");
}
