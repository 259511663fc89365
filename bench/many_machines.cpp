/*
 * Measures what 10,000 machines cost when they share one design: the time an event takes to reach
 * them, and the memory and starting time of each. crowd makes the machines but leaves them outside
 * the tree, and the cases add them afterwards. That gap is what lets the memory case take a
 * reading between making and starting.
 */
#include "bench.hpp"

#include "tests/support/designs.hpp"

using namespace godot;

namespace {

constexpr int machine_count = 10000;

// A design of the size that a simple enemy has.
Ref<Resource> enemy() {
	const Ref<Resource> hit = test::resource("TWMachineEvent", { { "event_name", "alarm" }, { "is_global", true } });
	// Calm and Alert lead to each other by the same event, so every repetition of the timed call
	// finds a change of state to make.
	return test::design(
			Array::make(test::state("Calm", { { "alarm", "Alert" } }), test::state("Alert", { { "alarm", "Calm" } }),
					test::state("Hurt", { { "healed", "Calm" } }), test::state("Dead")),
			{ { "events", Array::make(hit) },
					{ "variables",
							Array::make(
									test::variable("health", 10, { { "never_below", "0" }, { "never_above", "10" } }),
									test::variable("speed", 3.5), test::variable("target", Variant()),
									test::variable("name", "Orc")) } });
}

std::vector<Node *> crowd(const Ref<Resource> &p_design) {
	std::vector<Node *> machines;
	for (int i = 0; i < machine_count; i++) {
		machines.push_back(test::machine(p_design, "M"));
	}
	return machines;
}

} // namespace

BENCH("one event, ten thousand listeners") {
	const std::vector<Node *> machines = crowd(enemy());
	for (Node *machine : machines) {
		test::in_tree(machine);
	}
	const double change = bench::best_seconds([&]() { machines[0]->call("send_event", "alarm"); });
	bench::report("One event that moves 10,000 machines to another state", change * 1e3, "ms");

	const Ref<Resource> deaf =
			test::design(Array::make(test::state("Deaf"), test::state("Hears", { { "noise", "Deaf" } })));
	// The first crowd is still in the tree here. Its design has no transition for "noise" either,
	// so both crowds are there while the broadcast is timed.
	for (Node *machine : crowd(deaf)) {
		test::in_tree(machine);
	}
	const double heard = bench::best_seconds([&]() { machines[0]->call("broadcast_everywhere", "noise"); });
	bench::report("One event that 10,000 machines hear in a state that ignores it", heard * 1e3, "ms");
}

BENCH("memory of a machine on a shared design") {
	const Ref<Resource> design = enemy();
	// One machine starts before the first reading, so that anything the design sets up on first
	// use isn't charged to the ten thousand.
	test::in_tree(test::machine(design));
	const size_t empty = bench::bytes_in_use();
	for (int i = 0; i < machine_count; i++) {
		test::in_tree(test::node("Node", "N"));
	}
	const size_t nodes = bench::bytes_in_use();
	const std::vector<Node *> machines = crowd(design);
	const size_t made = bench::bytes_in_use();
	const double started = bench::seconds([&]() {
		for (Node *machine : machines) {
			test::in_tree(machine);
		}
	});
	const size_t running = bench::bytes_in_use();
	bench::report("Memory of a plain node in the tree", double(nodes - empty) / machine_count, "bytes");
	bench::report("Memory of a machine that was only made", double(made - nodes) / machine_count, "bytes");
	// Counted from the same reading as the line above, so this figure includes the memory of
	// making the machine. The difference between the two is what starting adds.
	bench::report("Memory of a machine that runs", double(running - nodes) / machine_count, "bytes");
	// 0.05 s for the whole crowd comes to 5 us for each machine.
	bench::report("Joining the tree and starting, for each machine", started / machine_count * 1e6, "us");
}
