// Actions that change a value: a variable of the machine, the velocity of a body.

#include "designs.hpp"
#include "reports.hpp"
#include "test.hpp"

using namespace godot;

namespace {

// Runs one action that changes a value as the only action of a machine with a single state, then
// compares the variable or the velocity with what it should be. The variable tests read the result
// straight after the machine enters the tree, since the action already works on entry, and only
// what goes by time needs frames. Warnings gather in Reports and are taken after each step, so
// that they belong to the case at hand. Machines stay in the tree until a test frees them or the
// body they are under.
Node *running(const test::Properties &settings, const char *kind, const Array &variables = Array()) {
	const Ref<Resource> action = test::resource(kind, settings);
	const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(action) } });
	return test::in_tree(test::machine(test::design(Array::make(state), { { "variables", variables } })));
}

// The first value decides how both are read, so the two must have the same number of sides.
double distance(const Variant &a, const Variant &b) {
	return a.get_type() == Variant::VECTOR2 ? Vector2(a).distance_to(b) : Vector3(a).distance_to(b);
}

// These are handed to the action as plain numbers, so their order has to stay that of the action's
// own choices, with SUBTRACT at the end.
enum Operation { SET, ADD, MULTIPLY, TOGGLE, SUBTRACT };

} // namespace

TEST("Set Variable works by the kind of what the variable holds") {
	test::Reports reports;
	const struct {
		Variant held;
		Operation operation;
		Variant value;
		Variant wanted;
		// A row without a warning expects silence.
		const char *warning = "";
	} cases[] = {
		{ 3, SET, "a", "a" },
		{ 3, ADD, 1, 4 },
		{ 3, ADD, 0.5, 4, "it on Machine is an int, so 3.5 was rounded to 4." },
		{ 3, SUBTRACT, 5.0, -2 },
		{ 1.5, MULTIPLY, 3, 4.5 },
		{ "12", ADD, 1, 13.0 },
		{ Array::make(1), ADD, 2, Array::make(1),
				"Set Variable on Machine: it holds an Array, which can't be counted with, so it was left as it is." },
		{ Vector2(1, 2), ADD, Vector3(3, 4, 5), Vector2(4, 6) },
		{ Vector3(1, 2, 3), MULTIPLY, Vector2(2, 3), Vector3(2, 6, 0) },
		{ Vector2i(2, 3), MULTIPLY, 2, Vector2(4, 6) },
		{ Color(0.25, 0, 0, 0.5), ADD, 0.5, Color(0.75, 0.5, 0.5, 0.5) },
		{ 0, TOGGLE, Variant(), true },
		{ "x", TOGGLE, Variant(), false },
		{ Variant(), TOGGLE, Variant(), true },
	};
	for (const auto &row : cases) {
		Node *machine = running({ { "variable_name", "it" }, { "operation", row.operation }, { "value", row.value } },
				"TWSetVariableAction", Array::make(test::variable("it", row.held)));
		CHECK_EQ(machine->call("get_value", "it"), row.wanted);
		const String told = reports.take();
		// Every text begins with an empty one, so the first half alone would let an unexpected
		// warning through. The second half demands that silence and warning go together.
		CHECK(told.begins_with(row.warning) && told.is_empty() == String(row.warning).is_empty());
		// The machine is freed before the next row, so that it can't work on or report into it.
		memdelete(machine);
	}

	memdelete(running({ { "run_mode", 1 } }, "TWSetVariableAction"));
	CHECK(reports.take().begins_with("Set Variable on Machine has no variable picked to change"));
}

TEST("A variable doesn't share a list with the action that set it") {
	const Array list = Array::make(1, 2);
	Node *machine = running({ { "variable_name", "it" }, { "value", list } }, "TWSetVariableAction");
	// An Array refers to its contents, so this adds to the very list that the machine holds. Had
	// the action handed over its own, list would now have three entries.
	Array(machine->call("get_value", "it")).push_back(3);
	CHECK_EQ(list.size(), 2);
}

TEST("Per second, Set Variable goes by the time that passes") {
	Node *machine = running({ { "variable_name", "it" }, { "operation", SUBTRACT }, { "value", 60 }, { "run_mode", 1 },
									{ "per_second", true } },
			"TWSetVariableAction", Array::make(test::variable("it", 100.0)));
	// On entry no time has passed, so nothing is taken off yet. The 30 frames after that are half
	// a second, and 60 per second makes 30 of it: 100 becomes 70.
	CHECK_EQ(machine->call("get_value", "it"), Variant(100.0));
	test::play(30);
	CHECK(Math::is_equal_approx(double(machine->call("get_value", "it")), 70.0));
}

TEST("Set Velocity changes only the ticked sides, in the body's own directions if asked") {
	test::Reports reports;
	const struct {
		const char *body;
		const char *property;
		Variant before;
		test::Properties settings;
		Variant wanted;
	} cases[] = {
		{ "RigidBody2D", "linear_velocity", Vector2(3, -4), { { "velocity", Vector2(10, 0) }, { "set_y", false } },
				Vector2(10, -4) },
		{ "CharacterBody2D", "velocity", Vector2(), { { "velocity", Vector2(10, 0) }, { "local_space", true } },
				Vector2(0, 10) },
		{ "CharacterBody3D", "velocity", Vector3(7, 7, 7), { { "velocity", Vector2(1, 2) } }, Vector3(1, 2, 0) },
	};
	for (const auto &row : cases) {
		Node *body = test::in_tree(test::node(row.body, "Body", { { row.property, row.before } }));
		// A quarter turn makes the body's own (10, 0) point to (0, 10) in the world, which tells
		// local from global directions. Gravity is switched off because it would change the side
		// that the action must leave alone. A CharacterBody2D has no such property and isn't
		// touched by that line.
		if (row.before.get_type() == Variant::VECTOR2) {
			body->set("rotation", Math_PI / 2);
			body->set("gravity_scale", 0);
		}
		const Ref<Resource> action = test::resource("TWSetVelocityAction", row.settings);
		const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(action) } });
		// The machine comes last, since its action works on entry and needs the body's velocity
		// and rotation to be set by then.
		test::in_tree(test::machine(test::design(Array::make(state))), body);
		test::play(1);
		// A rigid body is damped a little.
		CHECK(distance(body->get(row.property), row.wanted) < 0.05);
		memdelete(body);
	}
	CHECK_EQ(reports.take(), "");
	// This machine hangs under root, which has no velocity. The action runs in several frames, yet
	// the report must be this one message and no more.
	running({ { "run_mode", 1 } }, "TWSetVelocityAction");
	test::play(3);
	CHECK_EQ(reports.take(),
			"Set Velocity on Machine: root is not a RigidBody or a CharacterBody, so it has no velocity to set, so nothing "
			"is moved. Pick a RigidBody or a CharacterBody, 2D or 3D, under Node.");
}
