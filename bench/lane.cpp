/*
 * Compares the frame time of 10,000 bodies whose checks, chases and wanders run in a TWFastLane
 * with that of the same jobs done by single actions. design_for gives the machines their actions,
 * and measure adds the lane's chases and wanders to the lane itself. The scripts chase.gd and
 * wander.gd, defined here, do the work on the other side. measure leaves its nodes in the tree, so
 * each benchmark needs an engine of its own.
 */
#include "bench.hpp"

#include "tests/support/designs.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

namespace {

// The report in measure writes this number out as text, so change both together.
constexpr int body_count = 10000;
constexpr double pace = 60;

void walk(Node2D *p_body, const Vector2 &p_way, double p_delta) {
	// At a pace of 60 a sixtieth of a second allows 1 pixel. A shorter way is walked whole, so the
	// body doesn't overshoot.
	p_body->set_global_position(p_body->get_global_position() + p_way.limit_length(real_t(pace * p_delta)));
}

// What a game maker would write without the lane. Like any script, they look their names up only once.
const ScriptFile chase("res://chase.gd", "", [](ScriptBuilder &script) {
	script.extends("TWMachineAction")
			.method(D_METHOD("_update", "m", "index", "delta"), [](Object *, Object *m, int64_t, double delta) {
				Node2D *body = Object::cast_to<Node2D>(m->get(SNAME("target")));
				const Node2D *prey = Object::cast_to<Node2D>(m->call(SNAME("get_value"), SNAME("target")));
				walk(body, prey->get_global_position() - body->get_global_position(), delta);
			});
});
const ScriptFile wander("res://wander.gd", "", [](ScriptBuilder &script) {
	script.extends("TWMachineAction")
			.method(D_METHOD("_update", "m", "index", "delta"), [](Object *, Object *m, int64_t index, double delta) {
				Node2D *body = Object::cast_to<Node2D>(m->get(SNAME("target")));
				const Vector2 here = body->get_global_position();
				// The place must outlast this call, so this relies on slot handing out the
				// dictionary that the machine keeps, not a copy.
				Dictionary memory = m->call(SNAME("slot"), index);
				if (!memory.has(SNAME("place"))) {
					const double angle = UtilityFunctions::randf_range(0, Math::TAU);
					const double distance = UtilityFunctions::randf_range(0, 500);
					memory[SNAME("place")] = here + Vector2(real_t(distance), 0).rotated(real_t(angle));
				}
				const Vector2 way = Vector2(memory[SNAME("place")]) - here;
				// Within a pixel counts as there; the place is then forgotten, and the next update
				// picks another.
				if (way.length() > 1) {
					walk(body, way, delta);
				} else {
					memory.erase(SNAME("place"));
				}
			});
});

// Bits, so that jobs can be combined and single ones masked out.
enum Jobs { CHECKS = 1, CHASES = 2, WANDERS = 4 };

Ref<Resource> scripted(const char *p_path) {
	const Ref<Resource> action = test::resource("TWMachineAction", { { "run_mode", 1 } });
	action->set_script(Scripts::load(p_path));
	return action;
}

// In the lane, chases and wanders get no action here, so a design for them alone has an empty
// state; measure registers them instead.
Ref<Resource> design_for(int p_jobs, bool p_in_lane) {
	Array actions;
	if (p_jobs & CHECKS) {
		// Any interval keeps a check out of the lane.
		actions.push_back(test::resource("TWCheckAction",
				{ { "condition", test::resource("TWDistanceCondition", { { "distance", 500.0 } }) },
						{ "true_event", "near" }, { "run_mode", 1 }, { "update_interval", p_in_lane ? 0 : 1e-6 } }));
	}
	if ((p_jobs & CHASES) && !p_in_lane) {
		actions.push_back(scripted("res://chase.gd"));
	}
	if ((p_jobs & WANDERS) && !p_in_lane) {
		actions.push_back(scripted("res://wander.gd"));
	}
	return test::design(Array::make(test::state("A", {}, { { "actions", actions } })),
			{ { "variables", Array::make(test::variable("target", Variant())) } });
}

// Bodies all over a big level, each with a machine of its own. Of those that could chase and wander, half do either.
void measure(const char *p_what, int p_jobs, bool p_in_lane) {
	Node2D *prey = memnew(Node2D);
	prey->add_to_group("player");
	test::in_tree(prey);
	Node *lane = test::in_tree(test::node("TWFastLane", "Lane"));
	const bool takes_turns = (p_jobs & CHASES) && (p_jobs & WANDERS);
	// With all three jobs, even bodies get checks and chases, odd ones checks and wanders. With
	// fewer, both entries are the same.
	const int jobs[] = { takes_turns ? p_jobs & ~WANDERS : p_jobs, takes_turns ? p_jobs & ~CHASES : p_jobs };
	const Ref<Resource> designs[] = { design_for(jobs[0], p_in_lane), design_for(jobs[1], p_in_lane) };
	for (int i = 0; i < body_count; i++) {
		Node2D *body = memnew(Node2D);
		// The prey stands at the origin, at least 1,000 pixels away. In the 70 frames played, a
		// body at this pace covers about 70 pixels, so no chase reaches its end while it is
		// measured.
		body->set_position(Vector2(real_t(UtilityFunctions::randf_range(1000, 9000)), real_t(i)));
		test::in_tree(body);
		Node *machine = test::in_tree(test::machine(designs[i % 2]), body);
		machine->call("set_value", "target", prey);
		if ((jobs[i % 2] & CHASES) && p_in_lane) {
			// Takes the same pace as walk, or the two sides would not do the same work.
			lane->call("add_chase", false, machine, body, "target", pace, 1.0, "caught", false);
		}
		if ((jobs[i % 2] & WANDERS) && p_in_lane) {
			lane->call("add_wander", false, machine, body, body->get_position(), 500.0, pace, 1.0, 0.0, 0.0, 0.0, 0.0,
					Variant());
		}
	}
	bench::play(10);
	const double taken = bench::best_seconds([]() { bench::play(); }, 60);
	bench::report(vformat("A frame of 10,000 %s, %s", p_what, p_in_lane ? "in the lane" : "by single actions")
						  .utf8()
						  .get_data(),
			taken * 1e3, "ms");
}

} // namespace

BENCH("lane: checks") {
	measure("distance checks", CHECKS, true);
}
BENCH("single: checks") {
	measure("distance checks", CHECKS, false);
}

BENCH("lane: chases") {
	measure("chases", CHASES, true);
}
BENCH("single: chases") {
	measure("chases", CHASES, false);
}

BENCH("lane: wanders") {
	measure("wanders", WANDERS, true);
}
BENCH("single: wanders") {
	measure("wanders", WANDERS, false);
}

// All 10,000 bodies check here, while 5,000 chase and 5,000 wander, so the result is not the sum
// of the three benchmarks above.
BENCH("lane: everything") {
	measure("checks with chases or wanders", CHECKS | CHASES | WANDERS, true);
}
BENCH("single: everything") {
	measure("checks with chases or wanders", CHECKS | CHASES | WANDERS, false);
}
