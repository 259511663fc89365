#include "bench.hpp"

#include "tests/designs.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/variant/utility_functions.hpp>
#include <script/cpp_script.hpp>

#include <functional>

using namespace godot;

namespace {

constexpr int body_count = 10000;

// What a game maker would write without the lane.
const ScriptFile chase("res://chase.gd", "", [](ScriptBuilder &script) {
	script.extends("TWMachineAction")
			.method(D_METHOD("_update", "m", "index", "delta"), [](Object *, Object *m, int64_t, double delta) {
				Node2D *body = Object::cast_to<Node2D>(m->get("target"));
				const Node2D *prey = Object::cast_to<Node2D>(m->call("get_value", "target"));
				const Vector2 way = prey->get_global_position() - body->get_global_position();
				body->set_global_position(body->get_global_position() + way.limit_length(real_t(delta)));
			});
});

Node2D *player() {
	Node2D *node = memnew(Node2D);
	node->add_to_group("player");
	return test::in_tree(node);
}

// Bodies all over a big level, each with a machine that runs the action.
double frame_of(
		const Ref<Resource> &p_action, const std::function<void(Node *machine, Node *body)> &p_begin = nullptr) {
	Node2D *prey = player();
	const Array actions = p_action.is_valid() ? Array::make(p_action) : Array();
	const Ref<Resource> design = test::design(Array::make(test::state("A", {}, { { "actions", actions } })),
			{ { "variables", Array::make(test::variable("target", Variant())) } });
	for (int i = 0; i < body_count; i++) {
		Node2D *body = memnew(Node2D);
		body->set_position(Vector2(real_t(UtilityFunctions::randf_range(1000, 9000)), real_t(i)));
		test::in_tree(body);
		Node *machine = test::in_tree(test::machine(design), body);
		machine->call("set_value", "target", prey);
		if (p_begin) {
			p_begin(machine, body);
		}
	}
	bench::play(10);
	return bench::best_seconds([]() { bench::play(); }, 60);
}

double frame_of_checks(double p_interval) {
	const Ref<Resource> near = test::resource("TWDistanceCondition", { { "distance", 500.0 } });
	return frame_of(test::resource("TWCheckAction",
			{ { "condition", near }, { "true_event", "near" }, { "run_mode", 1 }, { "update_interval", p_interval } }));
}

Node *lane() {
	return test::in_tree(test::node("TWFastLane", "Lane"));
}

} // namespace

BENCH("distance checks in the lane") {
	bench::report("A frame of 10,000 distance checks in the lane", frame_of_checks(0) * 1e3, "ms");
}

BENCH("distance checks by single actions") {
	// Any interval keeps a check out of the lane.
	bench::report("A frame of 10,000 distance checks by single actions", frame_of_checks(1e-6) * 1e3, "ms");
}

BENCH("chases in the lane") {
	Node *fast = lane();
	const double taken = frame_of(Ref<Resource>(), [&](Node *machine, Node *body) {
		fast->call("add_chase", false, machine, body, "target", 1.0, 1.0, "caught", false);
	});
	bench::report("A frame of 10,000 chases in the lane", taken * 1e3, "ms");
}

BENCH("chases by single actions") {
	const Ref<Resource> action = test::resource("TWMachineAction");
	action->set_script(Scripts::load("res://chase.gd"));
	action->set("run_mode", 1);
	bench::report("A frame of 10,000 chases by the scripts of single actions", frame_of(action) * 1e3, "ms");
}

BENCH("wanders in the lane") {
	Node *fast = lane();
	const double taken = frame_of(Ref<Resource>(), [&](Node *machine, Node *body) {
		fast->call("add_wander", false, machine, body, body->get("position"), 500.0, 60.0, 1.0, 0.1, 0.1, 0.0, 0.0,
				Variant());
	});
	bench::report("A frame of 10,000 wanders in the lane", taken * 1e3, "ms");
}
