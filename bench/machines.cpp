/*
 * Times state machines at work: one case sends events to a single machine, and the others time a
 * frame with 10,000 nodes in the tree. frame_of does the work for the frame cases, which differ
 * just in the design that they hand it. Without a design it adds plain nodes, and that figure is
 * what to compare the machines with.
 */
#include "bench.hpp"

#include "tests/support/designs.hpp"

using namespace godot;

namespace {

constexpr int machine_count = 10000;

Array set_variable(const char *p_name, const Variant &p_value, bool p_every_frame = false) {
	return Array::make(test::resource("TWSetVariableAction",
			{ { "variable_name", p_name }, { "value", p_value }, { "run_mode", p_every_frame ? 1 : 0 } }));
}

double frame_of(const Ref<Resource> &p_design) {
	for (int i = 0; i < machine_count; i++) {
		test::in_tree(p_design.is_valid() ? test::machine(p_design, "M") : test::node("Node", "N"));
	}
	// Ten frames go by untimed, so that what happens just at the start stays out of the figure.
	bench::play(10);
	return bench::best_seconds([]() { bench::play(); }, 60);
}

} // namespace

BENCH("an event that changes state") {
	const Ref<Resource> design =
			test::design(Array::make(test::state("A", { { "go", "B" } }, { { "actions", set_variable("speed", 1.0) } }),
								 test::state("B", { { "go", "A" } }, { { "actions", set_variable("speed", 2.0) } })),
					{ { "variables", Array::make(test::variable("speed", 0.0)) },
							// All of them happen within one frame.
							{ "loop_increment_limit", 10000000 } });
	Node *machine = test::in_tree(test::machine(design));
	// Both names are made once out here, so that the loop times the event and not the making of a
	// StringName.
	const StringName send_event = "send_event";
	const StringName go = "go";
	// An even number, so that going from A to B and back leaves the machine in A after each timed
	// run.
	constexpr int changes = 200000;
	const double taken = bench::best_seconds([&]() {
		for (int i = 0; i < changes; i++) {
			machine->call(send_event, go);
		}
	});
	// 200,000 changes in 0.1 s are reported as 2 million/s.
	bench::report("Changes of state by an event, each setting a variable", changes / taken / 1e6, "million/s");
}

BENCH("a frame of many machines that work") {
	const Ref<Resource> design =
			test::design(Array::make(test::state("A", {}, { { "actions", set_variable("speed", 1.0, true) } })),
					{ { "variables", Array::make(test::variable("speed", 0.0)) } });
	bench::report("A frame of 10,000 machines with one action each", frame_of(design) * 1e3, "ms");
}

BENCH("a frame of many machines that wait") {
	// Nothing here sends "go", and the action's run_mode stays 0, so that the timed frames find
	// the machines waiting in A.
	const Ref<Resource> design = test::design(
			Array::make(test::state("A", { { "go", "A" } }, { { "actions", set_variable("speed", 1.0) } })),
			{ { "variables", Array::make(test::variable("speed", 0.0)) } });
	bench::report("A frame of 10,000 machines with nothing to do", frame_of(design) * 1e3, "ms");
}

BENCH("a frame of many plain nodes") {
	bench::report("A frame of 10,000 nodes that aren't machines", frame_of(Ref<Resource>()) * 1e3, "ms");
}
