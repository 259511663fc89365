#include "bench.hpp"

#include "tests/designs.hpp"

using namespace godot;

BENCH("settings read and written by name") {
	const Ref<Resource> wait = test::resource("TWWaitAction");
	const StringName seconds = "seconds";
	constexpr int times = 1000000;
	const double taken = bench::best_seconds([&]() {
		for (int i = 0; i < times; i++) {
			wait->set(seconds, double(wait->get(seconds)) + 1.0);
		}
	});
	bench::report("Settings read and written by name", times / taken / 1e6, "million/s");
}

BENCH("a frame of machines whose settings are read from variables") {
	constexpr int machine_count = 10000;
	const Ref<Resource> action = test::resource("TWSetVariableAction",
			{ { "variable_name", "to" }, { "run_mode", 1 }, { "value_variable", "from" } });
	const Ref<Resource> design = test::design(Array::make(test::state("A", {}, { { "actions", Array::make(action) } })),
			{ { "variables", Array::make(test::variable("from", 1.0), test::variable("to", 0.0)) } });
	for (int i = 0; i < machine_count; i++) {
		test::in_tree(test::machine(design, "M"));
	}
	bench::play(10);
	const double taken = bench::best_seconds([]() { bench::play(); }, 60);
	bench::report("A frame of 10,000 machines that read a setting from a variable", taken * 1e3, "ms");
}

BENCH("actions made") {
	constexpr int times = 100000;
	const double taken = bench::best_seconds([&]() {
		for (int i = 0; i < times; i++) {
			test::resource("TWWaitAction");
		}
	});
	bench::report("Actions made", times / taken / 1e6, "million/s");
}
