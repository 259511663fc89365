/*
 * Counts visits in a machine variable and sends one event while rounds are left and another once
 * they are used up. go_round reads the limit and the count, writes the new count, makes sure the
 * state is still running and then sends. Since the count lives outside the action, leaving the
 * state between rounds doesn't lose it.
 */
#include "kind/kind.hpp"
#include "toolbox/variables/visits.hpp"

using namespace godot;

class TWRepeatAction : public TWMachineAction {
	TW_KIND(TWRepeatAction, TWMachineAction,
			"Do something a set number of times, such as fire three shots, spawn five coins or flash the screen twice. Each time this state is reached it sends Again, until it has been reached the given number of times, and then sends Done. The usual shape is two states in a ring. This one has Again leading to the state that does the work, and that state's FINISHED leads back here.")

	int64_t times = 3;
	StringName times_variable;
	StringName again_event = "Again";
	StringName done_event = "Done";
	StringName progress_variable = "repeat step";
	bool start_again_when_done = true;

	String summary_default() const override {
		return vformat("Repeat %s times", name_or(times_variable, String::num_int64(times)));
	}
};

static void go_round(Work<TWRepeatAction> &work) {
	const int64_t times = whole_part(work.number(work->times, work->times_variable));
	const StringName progress = work->progress_variable;
	const int64_t rounds = steps_taken(work.machine, progress);
	// With times at 3, the visits that find 0, 1 and 2 send again_event and the fourth finds 3 and
	// sends done_event. A limit of 0 or less sends done_event on the first visit.
	if (rounds < times) {
		work.store(progress, rounds + 1);
	} else if (work->start_again_when_done) {
		work.store(progress, 0);
	}
	// Storing the count may have set off something that left the state, and then no event is due.
	if (!work.still_here()) {
		return;
	}
	if (rounds < times) {
		work.machine->progress_made(work.holder, times);
	}
	// Judged by the count as read at the top. Read anew after the reset to 0, it would look as if
	// rounds were left.
	work.send(rounds < times ? work->again_event : work->done_event);
}

TW_DESCRIBE(TWRepeatAction) {
	kind.finishes_and_does<go_round>();

	TW_SETTING(times, "How many times to go round.").range("0,100,1,or_greater,hide_slider");
	TW_SETTING(times_variable, "Read the number of times from this variable instead.");
	TW_SETTING(again_event, "Sent while there are goes left.");
	TW_SETTING(done_event, "Sent once they are used up.");
	TW_SETTING(progress_variable,
			"Where the count is kept, so it survives leaving and coming back. Two Repeat actions in one machine need different names here.");
	TW_SETTING(start_again_when_done, "Start the count again once it is done, so the next visit repeats afresh.");
}
