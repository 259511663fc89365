/*
 * Measures what the settings of actions cost: through get and set by name, during the updates of
 * running machines, and when an action is made. nanoseconds_to_update builds a small crowd, times
 * its frames and clears it away again, so that it can be called twice in one case and the results
 * subtracted.
 */
#include "bench.hpp"

#include "tests/support/designs.hpp"

using namespace godot;

BENCH("settings read and written by name") {
	const Ref<Resource> wait = test::resource("TWWaitAction");
	const StringName seconds = "seconds";
	constexpr int times = 1000000;
	const double taken = bench::best_seconds([&]() {
		for (int i = 0; i < times; i++) {
			// Adding 1 makes each written value differ from the one that is there, so no write
			// repeats the old value.
			wait->set(seconds, double(wait->get(seconds)) + 1.0);
		}
	});
	bench::report("Settings read and written by name", times / taken / 1e6, "million/s");
}

// Of one update of a set variable action that gets its value in this way. Machines take turns, as in a game, so that
// none finds the settings as it left them.
static double nanoseconds_to_update(const char *p_setting, const Variant &p_value) {
	constexpr int machine_count = 100;
	constexpr int action_count = 20;
	Array actions;
	for (int i = 0; i < action_count; i++) {
		actions.push_back(test::resource(
				"TWSetVariableAction", { { "variable_name", "to" }, { "run_mode", 1 }, { p_setting, p_value } }));
	}
	// Both variables exist whichever setting is measured, so the two designs differ in nothing but
	// that setting.
	const Ref<Resource> design = test::design(Array::make(test::state("A", {}, { { "actions", actions } })),
			{ { "variables", Array::make(test::variable("from", 1.0), test::variable("to", 0.0)) } });
	Node *holder = test::in_tree(test::node("Node", "Machines"));
	for (int i = 0; i < machine_count; i++) {
		test::in_tree(test::machine(design, "M"), holder);
	}
	bench::play(10);
	const double taken = bench::best_seconds([]() { bench::play(); }, 200);
	// queue_free waits for the end of a frame, so one more is played to have these machines gone
	// before the next measurement.
	holder->queue_free();
	bench::play();
	// A frame has 100 * 20 = 2000 updates, so one of 0.1 ms gives 50 ns. The rest of the frame's
	// work is shared out among them too.
	return taken * 1e9 / (machine_count * action_count);
}

BENCH("settings read by a running action") {
	const double typed_in = nanoseconds_to_update("value", 1.0);
	bench::report("A whole update of an action that reads its typed-in settings", typed_in, "ns");
	bench::report("More for a setting that is read from a variable",
			nanoseconds_to_update("value_variable", "from") - typed_in, "ns");
}

BENCH("actions made") {
	constexpr int times = 100000;
	const double taken = bench::best_seconds([&]() {
		for (int i = 0; i < times; i++) {
			// The result is dropped at once, so letting go of it is part of the time.
			test::resource("TWWaitAction");
		}
	});
	bench::report("Actions made", times / taken / 1e6, "million/s");
}
