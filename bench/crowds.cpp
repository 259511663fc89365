/*
 * Measures the time of a frame in which crowds of bodies each run one action. milliseconds_for
 * builds a level, lets it settle, takes the best of sixty frames and frees the level again, so
 * that a benchmark can call it several times. The benchmarks differ in the action and the number
 * of bodies.
 */
#include "bench.hpp"

#include "tests/support/designs.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;

namespace {

// A frame of plain nodes that stand 40 pixels apart on average, each with a machine that does the one thing.
double milliseconds_for(int p_bodies, const Ref<Resource> &p_action) {
	Node *level = test::in_tree(test::node("Node", "Level"));
	Node *prey = test::in_tree(test::node("Node2D", "Prey", { { "position", Vector2(-9000, 0) } }), level);
	const Ref<Resource> design =
			test::design(Array::make(test::state("A", {}, { { "actions", Array::make(p_action) } })),
					{ { "variables", Array::make(test::variable("target", Variant())) } });
	// The area grows with the number, so the density stays: 10,000 bodies get a square of 4,000
	// pixels a side, 1,600 square pixels each.
	const double side = 40 * Math::sqrt(double(p_bodies));
	for (int i = 0; i < p_bodies; i++) {
		Node2D *body = memnew(Node2D);
		body->set_position(
				Vector2(real_t(UtilityFunctions::randf()), real_t(UtilityFunctions::randf())) * real_t(side));
		body->add_to_group("enemies");
		test::in_tree(test::machine(design), test::in_tree(body, level))->call("set_value", "target", prey);
	}
	// Keeps the work of the first frames out of the measurement.
	bench::play(10);
	const double taken = bench::best_seconds([]() { bench::play(); }, 60);
	memdelete(level);
	return taken * 1e3;
}

void measure_walks(const char *p_what, const char *p_kind) {
	for (const bool in_lane : { true, false }) {
		// Any interval keeps an action out of the lane.
		const Ref<Resource> action = test::resource(p_kind,
				{ { "target_variable", "target" }, { "speed", 60 }, { "radius", 500 }, { "pause_for", 0 },
						{ "random_extra_pause", 0 }, { "turn_to_face", false }, { "falls", false },
						{ "update_interval", in_lane ? 0 : 1e-6 } });
		const String what = vformat("A frame of 10,000 %s actions, %s", p_what, in_lane ? "in the lane" : "outside it");
		// The number must match the one written out in the text above.
		bench::report(what.utf8().get_data(), milliseconds_for(10000, action), "ms");
	}
}

} // namespace

BENCH("crowds: chase") {
	measure_walks("Chase", "TWChaseAction");
}

BENCH("crowds: wander") {
	measure_walks("Wander", "TWWanderAction");
}

BENCH("crowds: keep apart") {
	const Ref<Resource> action =
			test::resource("TWKeepApartAction", { { "personal_space", 51.2 }, { "push", 64 }, { "falls", false } });
	const double few = milliseconds_for(1000, action);
	// At the same density a body has about as many neighbours as among 1,000. Work that grows with
	// the bodies takes about 4 times as long, comparing every pair about 16 times.
	const double many = milliseconds_for(4000, action);
	bench::report("A frame of 1,000 bodies that keep apart", few, "ms");
	bench::report("A frame of 4,000 as close together", many, "ms");
	bench::report("Four times the bodies take (at most 5)", many / few, "times as long");
}
