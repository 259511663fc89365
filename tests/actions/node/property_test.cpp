// Values that move between variables, properties and sums.

#include "support/asking.hpp"

#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;

namespace {

// Small machines holding a single action or condition are run for a set number of frames, and then
// the property or variable they touched is read back. Reports gathers the warnings raised
// meanwhile, and taking them empties it, so one row of a table can't spoil the next. Many rows run
// every frame and still expect their warning a single time. Nodes and machines are freed between
// rows, because one that is left running would go on writing and warning. Frame counts become
// seconds at 60 frames a second, which is where most of the expected numbers come from.
constexpr int EVERY_FRAME = 1;

// The types have to match before the values are looked at, so an int 4 doesn't pass for a float
// 4.0. Equal values pass at once, and the rest are compared as doubles with a small tolerance.
bool is_near(const Variant &a, const Variant &b) {
	return a.get_type() == b.get_type() && (a == b || Math::is_equal_approx(double(a), double(b)));
}

} // namespace

TEST("Set Property reaches inside, spreads a number over the parts, and tells what wasn't taken") {
	test::Reports reports;
	// A single number fills all the parts of a vector, and whole parts are rounded, so -2.5
	// becomes (-3, -3). A colour refuses a number instead of spreading it.
	const struct {
		const char *kind;
		const char *property;
		Variant value;
		// What is read back may differ from what was set. Setting position:x and reading position
		// also shows that y was left alone, and a property that doesn't exist is checked through
		// one that does.
		const char *read;
		Variant wanted;
		// Rows that leave this out have to stay silent.
		const char *warning = "";
	} cases[] = {
		{ "Node2D", "scale", 2, "scale", Vector2(2, 2) },
		{ "Node3D", "scale", 1.5, "scale", Vector3(1.5, 1.5, 1.5) },
		{ "Node2D", "position:x", 5, "position", Vector2(5, 0) },
		{ "Node2D", "position/y", 5, "position", Vector2(0, 5) },
		{ "Node", "metadata/cell", -2.5, "metadata/cell", Vector2i(-3, -3) },
		{ "Label", "theme_override_colors/font_color", Color(1, 0, 0), "theme_override_colors/font_color",
				Color(1, 0, 0) },
		{ "Label", "text", 7, "text", "7" },
		{ "Label", "text", 2.5, "text", "2.5" },
		{ "Node2D", "modulate", 3, "modulate", Color(1, 1, 1),
				"Set Property on Machine left Modulate as it was. It is a colour, so give it a colour, not a number." },
		{ "Sprite2D", "hframes", "many", "hframes", 1,
				"Set Property could not set hframes on It to many: it holds int, not String." },
		{ "Node3D", "modulate", Color(), "visible", true,
				"Set Property could not set modulate on It to (0.0, 0.0, 0.0, 1.0): it has no such property." },
		{ "Node", ":", 1, "name", StringName("It"),
				"Set Property could not set : on It to 1: it has no such property." },
		{ "Node", "", 1, "name", StringName("It"),
				"Set Property on Machine has no property picked, so nothing is set. Pick one "
				"from the list beside Property." },
	};
	for (const auto &row : cases) {
		// The metadata starts as a Vector2i, which gives the number something to be spread over.
		Node *node = test::in_tree(test::node(row.kind, "It", { { "metadata/cell", Vector2i() } }));
		test::doing("TWSetPropertyAction",
				{ { "property", row.property }, { "value", row.value }, { "run_mode", EVERY_FRAME } }, {}, node);
		// The action runs as the state begins and in these frames too, yet the comparison below
		// allows one warning.
		test::play(3);
		CHECK_EQ(node->get(row.read), row.wanted);
		CHECK_EQ(reports.take(), row.warning);
		// The machine sits under the node and goes with it.
		memdelete(node);
	}
	Node *lost =
			test::doing("TWSetPropertyAction", { { "property", "visible" }, { "node_path", NodePath("../Lamp") } });
	// A missing node must not hold up the state: the action counts as finished although it did
	// nothing.
	CHECK(lost->call("is_finished", 0));
	CHECK_EQ(reports.take(),
			"Set Property on Machine: Lamp points at nothing, so nothing is set. Pick the node under Node.");
}

TEST("A value that doesn't fit leaves the property as it was") {
	const Ref<Resource> material = test::resource("StandardMaterial3D", { { "albedo_color", Color(1, 0, 0) } });
	// Each value is wrong in its own way: text or a Vector2 for a Vector3, text for one part, null
	// for a bool, a number or the wrong kind of resource for a material, and a bool for a colour.
	const struct {
		const char *property;
		Variant value;
	} cases[] = {
		{ "position", "abc" },
		{ "position", Vector2(7, 8) },
		{ "position:x", "abc" },
		{ "visible", Variant() },
		{ "material_override", 3 },
		{ "material_override", test::resource("Resource", {}) },
		{ "material_override:albedo_color", true },
	};
	test::Reports reports;
	for (const auto &row : cases) {
		for (const bool eased : { false, true }) {
			if (eased && row.value.get_type() == Variant::VECTOR2) {
				continue; // Tween Property takes a place of the other world.
			}
			Node *node = test::in_tree(test::node(
					"MeshInstance3D", "It", { { "position", Vector3(1, 2, 3) }, { "material_override", material } }));
			// Reading by an indexed path handles both forms, so position gives the whole vector
			// and position:x gives 1.
			const Variant before = node->get_indexed(row.property);
			// Both actions share this list except for the name of the value. A duration of 0 makes
			// the tween try its change at once, so the same check fits both.
			test::doing(eased ? "TWTweenPropertyAction" : "TWSetPropertyAction",
					{ { "property", row.property }, { eased ? "to" : "value", row.value }, { "duration", 0 },
							{ "run_mode", EVERY_FRAME } },
					{}, node);
			test::play(3);
			CHECK_EQ(node->get_indexed(row.property), before);
			// Counting the property's name allows the two actions their own wording, but still
			// fails on silence or on a warning repeated each frame.
			CHECK_EQ(reports.take().count(row.property), 1);
			memdelete(node);
		}
	}

	// What keeps anything takes anything, and an object may be taken away.
	Node *node = test::in_tree(
			test::node("MeshInstance3D", "It", { { "metadata/note", 1 }, { "material_override", material } }));
	test::doing("TWSetPropertyAction", { { "property", "metadata/note" }, { "value", "abc" } }, {}, node);
	// Null is refused for the bool above but accepted here, because a property that holds an
	// object may be empty.
	test::doing("TWSetPropertyAction", { { "property", "material_override" }, { "value", Variant() } }, {}, node);
	CHECK_EQ(node->get_meta("note"), Variant("abc"));
	CHECK(!node->get("material_override").booleanize());
	CHECK_EQ(reports.take(), "");
}

TEST("Set Property follows a property that changes its name, and keeps the design's list to itself") {
	const Array list = Array::make(1, 2);
	const Ref<Resource> action = test::resource(
			"TWSetPropertyAction", { { "property", "position" }, { "value", 3 }, { "run_mode", EVERY_FRAME } });
	const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(action) } });
	Node *node = test::in_tree(test::node("Node2D", "It"));
	test::in_tree(test::machine(test::design(Array::make(state))), node);
	// The action is changed while its machine is running. Position keeps the (3, 3) it got as the
	// state began, and the next frame writes to rotation instead.
	action->set("property", "rotation");
	test::play();
	CHECK_EQ(node->get("position"), Variant(Vector2(3, 3)));
	CHECK_EQ(node->get("rotation"), Variant(3.0));

	action->set("property", "metadata/list");
	action->set("value", list);
	test::play();
	// Arrays are shared by reference, so this adds to the very list the node holds. If the action
	// had handed over its own array, the design's list would grow to 3 as well.
	Array(node->get_meta("list")).push_back(3);
	CHECK_EQ(list.size(), 2);

	// Left enabled, this action would write the same metadata every frame and hide what the tween
	// puts there.
	action->set("disabled", true);
	test::doing(
			"TWTweenPropertyAction", { { "property", "metadata/list" }, { "to", list }, { "duration", 0 } }, {}, node);
	Array(node->get_meta("list")).push_back(3);
	CHECK_EQ(list.size(), 2);
}

TEST("A number in a variable is spread over the vector it stands in for") {
	const Ref<Resource> action =
			test::resource("TWSetPropertyAction", { { "property", "scale" }, { "value", Vector3(1, 1, 1) } });
	// The variable's 2.0 takes the place of the typed vector, and is then spread to (2, 2, 2) just
	// as a typed number would be.
	action->set("value_variable", "size");
	const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(action) } });
	Node *node = test::in_tree(test::node("Node3D", "It"));
	test::in_tree(test::machine(test::design(
						  Array::make(state), { { "variables", Array::make(test::variable("size", 2.0)) } })),
			node);
	CHECK_EQ(node->get("scale"), Variant(Vector3(2, 2, 2)));

	test::Reports reports;
	// With null to read from, there has to be some warning. Its wording is left open.
	action->call("read_variables", Variant());
	CHECK(!reports.take().is_empty());
}

TEST("Get Property reads what a node has") {
	test::Reports reports;
	Node *node = test::in_tree(test::node("Sprite2D", "It", { { "position", Vector2(3, 7) } }));
	// The variable starts as a dash, so a read that leaves it alone can be told from one that
	// stores null. The answer is copied out before the machine is freed.
	const auto read = [&](const char *property) {
		Node *machine = test::doing("TWGetPropertyAction", { { "property", property }, { "store_in", "found" } },
				{ { "found", "-" } }, node);
		const Variant found = test::value_in(machine, "found");
		memdelete(machine);
		return found;
	};
	CHECK_EQ(read("position:y"), Variant(7.0));
	// A texture that isn't set is an ordinary null and raises no warning, unlike the property
	// below that doesn't exist.
	CHECK_EQ(Object::cast_to<Object>(read("texture")), nullptr);
	CHECK_EQ(reports.take(), "");
	CHECK_EQ(read("speed"), Variant("-"));
	CHECK_EQ(reports.take(),
			"Get Property on Machine: It has no property called speed, so found is left as it was. Pick one from the list "
			"beside the box.");
	test::doing("TWGetPropertyAction", { { "run_mode", EVERY_FRAME } });
	// With no variable to fill, the action fails on every run but may say so once.
	test::play(2);
	CHECK_EQ(reports.take(), "Get Property on Machine has no variable to put the value in. Pick one under Store In.");
}

TEST("Set Value puts a number on a bar, at once or gliding") {
	test::Reports reports;
	// A smoothing of 600 a second is 10 a frame, so six frames reach 60, and a target of 5 is met
	// without overshooting. Fractions are held between 0 and 1 before they are scaled to the
	// maximum of 200. With a run mode of 0 there are no later frames to glide in, so the value is
	// set at once.
	const struct {
		test::Properties settings;
		double wanted;
	} cases[] = {
		{ { { "value", 30 } }, 30 },
		{ { { "value", 1.5 }, { "as_fraction", true } }, 200 },
		{ { { "value", -1 }, { "as_fraction", true } }, 0 },
		{ { { "value", 100 }, { "smoothing", 600 } }, 60 },
		{ { { "value", 5 }, { "smoothing", 600 } }, 5 },
		{ { { "value", 100 }, { "smoothing", 600 }, { "run_mode", 0 } }, 100 },
		// Each step is too small for the bar to show.
		{ { { "value", 100 }, { "smoothing", 24 } }, 2 },
	};
	for (const auto &row : cases) {
		// The step of 1 makes the bar round what it is given. At 24 a second a frame adds 0.4,
		// which the bar would round away if the glide went on from the bar's own value. Six frames
		// make 2.4, shown as 2.
		Node *bar = test::in_tree(test::node("ProgressBar", "Bar", { { "max_value", 200 }, { "step", 1 } }));
		test::doing("TWSetValueAction", row.settings, {}, bar);
		test::play(6);
		CHECK_EQ(bar->get("value"), Variant(row.wanted));
		memdelete(bar);
	}
	CHECK_EQ(reports.take(), "");
	// The first path leads to a node that has no value, and the second to the bar that was freed
	// with the last row.
	for (const char *path : { "..", "../Bar" }) {
		Node *machine = test::doing("TWSetValueAction", { { "node_path", NodePath(path) } });
		test::play(3);
		memdelete(machine);
	}
	CHECK_EQ(reports.take(),
			"Set Value on Machine: root has no value to set. It wants a ProgressBar, a Slider, a SpinBox or another Range.\n"
			"Set Value on Machine: there is no node at Bar to set. Pick a ProgressBar, a Slider or a SpinBox under Node.");
}

TEST("A bar glides by a speed that a variable holds, and stands while time does") {
	Node *bar = test::in_tree(test::node("ProgressBar", "Bar", { { "step", 1 } }));
	test::doing("TWSetValueAction", { { "value_variable", "health" }, { "smoothing_variable", "speed" } },
			{ { "health", 100 }, { "speed", 60 } }, bar);
	// A speed of 60 is 1 a frame, so ten frames bring the bar to 10.
	test::play(10);
	CHECK_EQ(bar->get("value"), Variant(10.0));
	// At a time scale of 0 a frame lasts no game time, so the speed multiplied by it moves
	// nothing.
	Engine::get_singleton()->set_time_scale(0);
	test::play(3);
	CHECK_EQ(bar->get("value"), Variant(10.0));
}

TEST("Math works out 22 kinds of sum") {
	// The position in this list is the number handed to the action, so the order matters. The next
	// test uses some of these numbers bare: 3 divides, 6 raises to a power and 14 goes part of the
	// way.
	enum {
		ADD,
		SUBTRACT,
		MULTIPLY,
		DIVIDE,
		MIN_OF,
		MAX_OF,
		POW,
		ABS,
		ROUND,
		FLOOR,
		CEIL,
		MODULO,
		SQRT,
		SIGN_OF,
		LERP,
		MOVE_TOWARD,
		WRAP,
		ANGLE_DIFFERENCE,
		SINE,
		COSINE,
		TANGENT,
		ANGLE_OF_DIRECTION
	};
	// The less obvious rows fix the edges. Halves round away from zero, the remainder takes the
	// sign of the divisor, and the root of a negative number is 0. Moving toward 9.9 by 0.25 stops
	// at 9.9, and a half turn counts as -180. Angles are in degrees.
	const struct {
		int operation;
		double first;
		double second;
		double answer;
		const char *summary;
	} cases[] = {
		{ ADD, 2, 3.5, 5.5, "it = 2 + 3.5" },
		{ SUBTRACT, 2, 3.5, -1.5, "it = 2 - 3.5" },
		{ MULTIPLY, 2, 3.5, 7, "it = 2 x 3.5" },
		{ DIVIDE, 7, 2, 3.5, "it = 7 / 2" },
		{ MIN_OF, 2, -3, -3, "it = the smaller of 2 and -3" },
		{ MAX_OF, 2, -3, 2, "it = the larger of 2 and -3" },
		{ POW, 2, 10, 1024, "it = 2 to the power of 10" },
		{ ABS, -2, 1, 2, "it = -2 without its minus sign" },
		{ ROUND, -2.5, 1, -3, "it = -2.5 rounded" },
		{ FLOOR, -2.5, 1, -3, "it = -2.5 rounded down" },
		{ CEIL, -2.5, 1, -2, "it = -2.5 rounded up" },
		{ MODULO, -1, 3, 2, "it = what is left of -1 / 3" },
		{ SQRT, -4, 1, 0, "it = the square root of -4" },
		{ SIGN_OF, -4, 1, -1, "it = the sign of -4" },
		{ LERP, 10, 20, 12.5, "it = 0.25 of the way from 10 to 20" },
		{ MOVE_TOWARD, 10, 9.9, 9.9, "it = 10 moved 0.25 toward 9.9" },
		{ MOVE_TOWARD, 10, 0, 9.75, "it = 10 moved 0.25 toward 0" },
		{ WRAP, 370, 360, 10, "it = 370 wrapped into 0 to 360" },
		{ ANGLE_DIFFERENCE, 350, 10, 20, "it = the turn from 350 to 10" },
		{ ANGLE_DIFFERENCE, 0, 180, -180, "it = the turn from 0 to 180" },
		{ SINE, 30, 1, 0.5, "it = sine of 30" },
		{ COSINE, 60, 1, 0.5, "it = cosine of 60" },
		{ TANGENT, 45, 1, 1, "it = tangent of 45" },
		{ ANGLE_OF_DIRECTION, 0, 1, 90, "it = the angle of (0, 1)" },
	};
	for (const auto &row : cases) {
		// All the sums get the same settings. An amount of 0.25 matters to the two that go part of
		// the way or move by a step: from 10 to 20 it gives 12.5.
		const test::Properties settings = { { "operation", row.operation }, { "first", row.first },
			{ "second", row.second }, { "amount", 0.25 }, { "store_in", "it" } };
		Node *machine = test::doing("TWMathAction", settings);
		CHECK(is_near(test::value_in(machine, "it"), row.answer));
		// The summary is asked of a fresh action that has never run, so it has to be made from the
		// settings alone.
		CHECK_EQ(test::resource("TWMathAction", settings)->call("summary"), row.summary);
		memdelete(machine);
	}
}

TEST("Math keeps whole numbers whole, goes by time, and tells what it can't do") {
	test::Reports reports;
	// With no frames to play, the answer is the one worked out as the state began. It is read
	// before the machine is freed.
	const auto worked_out = [](const test::Properties &settings, const test::Properties &variables, int frames = 0) {
		Node *machine = test::doing("TWMathAction", settings, variables);
		test::play(frames);
		const Variant answer = test::value_in(machine, "it");
		memdelete(machine);
		return answer;
	};
	// Two whole variables give the whole number 4, while a typed number is a float and turns the
	// next answer into 3.0.
	CHECK_EQ(
			worked_out({ { "first_variable", "a" }, { "second_variable", "a" }, { "store_in", "it" } }, { { "a", 2 } }),
			Variant(4));
	CHECK_EQ(worked_out({ { "first_variable", "a" }, { "second", 1 }, { "store_in", "it" } }, { { "a", 2 } }),
			Variant(3.0));
	// The square of 1e300 is too large even for a float. The variable holds an int, so the answer
	// stops at the largest one instead of wrapping round.
	CHECK_EQ(worked_out({ { "operation", 6 }, { "first", 1e300 }, { "second", 2 }, { "store_in", "it" } },
					 { { "it", 2 } }),
			Variant(INT64_MAX));
	// Whatever the sums above reported is dropped here, so that the next comparison covers the
	// timed sums alone.
	reports.take();

	const test::Properties a_second = { { "run_mode", EVERY_FRAME }, { "per_second", true }, { "first_variable", "it" },
		{ "second", 10 }, { "amount", 0.5 }, { "store_in", "it" } };
	// The answer feeds the next sum. Per second, 10 becomes a sixth a frame, and 30 frames add up
	// to 5. The amount has no part in adding.
	CHECK(is_near(worked_out(a_second, { { "it", 0.0 } }, 30), 5.0));
	// Half of what is left is covered in a second, so 60 frames lead from 0 to 5. Merely dividing
	// the half by 60 would fall short, near 3.95, because each step starts from a smaller gap.
	CHECK(is_near(worked_out({ { "run_mode", EVERY_FRAME }, { "operation", 14 }, { "per_second", true },
									 { "first_variable", "it" }, { "second", 10 }, { "store_in", "it" } },
						  { { "it", 0.0 } }, 60),
			5.0));
	CHECK_EQ(reports.take(), "");

	// The divisor is zero in all the frames, yet the answer is a plain 0.0 and the warning comes
	// once.
	CHECK_EQ(worked_out({ { "operation", 3 }, { "first", 4 }, { "second_variable", "a" }, { "run_mode", EVERY_FRAME },
								{ "store_in", "it" } },
					 { { "a", 0 } }, 3),
			Variant(0.0));
	CHECK_EQ(reports.take(),
			"Math on Machine divided 4 by a, which is zero, so it was set to 0. Check what a holds before dividing.");
	worked_out({}, {});
	CHECK_EQ(reports.take(),
			"Math on Machine: no variable is picked to put the answer in, so it was lost. Pick a float or int variable beside "
			"Store In.");
}

TEST("A property is compared with a value, or asked whether it is true") {
	// These numbers belong to this condition. The one for records counts its tests differently, so
	// the two lists can't be swapped.
	enum { EQUALS, NOT_EQUALS, GREATER, LESS, IS_TRUE, IS_FALSE };
	Node *node = test::in_tree(test::node("Sprite2D", "It"));
	// The values sit on the edges. A y of 5 is neither more nor less than 5, and x is chosen so
	// that reading the wrong part gives the wrong answer. The whole 1 has to equal 1.0, and an
	// empty texture counts as false.
	const struct {
		const char *property;
		int test;
		Variant value;
		Variant no;
		Variant yes;
	} cases[] = {
		{ "visible", IS_TRUE, Variant(), false, true },
		{ "visible", IS_FALSE, Variant(), true, false },
		{ "position:y", GREATER, 5, Vector2(7, 5), Vector2(5, 7) },
		{ "position:y", LESS, 5, Vector2(3, 5), Vector2(5, 3) },
		{ "position", EQUALS, Vector2(3, 7), Vector2(), Vector2(3, 7) },
		{ "hframes", NOT_EQUALS, 1.0, 1, 2 },
		{ "texture", IS_TRUE, Variant(), Variant(), test::resource("ViewportTexture") },
	};
	for (const auto &row : cases) {
		const test::Question question(node, "TWPropertyCondition",
				{ { "property", row.property }, { "test", row.test }, { "value", row.value } });
		// The rows hold whole values, so position:y is cut down to position before it is set.
		const String whole = String(row.property).get_slice(":", 0);
		// The same question is asked again after the value goes back, so an answer that stuck at
		// yes would show.
		for (const bool is_so : { false, true, false }) {
			node->set(whole, is_so ? row.yes : row.no);
			question.expect(is_so ? "yes" : "no", vformat("%s is %s", whole, node->get(whole)));
		}
	}

	// is_visible is a method of the node, so it gets its own advice instead of being called
	// unknown.
	const std::pair<const char *, const char *> mistakes[] = {
		{ "is_visible",
				"Property check on Machine asks about \"is_visible\", which is something It does rather than something it "
				"has, so there is nothing to look at. Pick from the list beside the box. If the thing you want is only "
				"ever done, another check asks it. On The Floor is Touching's, for one." },
		{ "speed",
				"Property check on Machine asks about \"speed\", but It has no property called that. Pick from the list "
				"beside the box, which shows what it really has." },
		{ "",
				"Property check on Machine asks about \"\", but It has no property called that. Pick from the list beside "
				"the box, which shows what it really has." },
	};
	// A property that doesn't exist reads as null, which counts as false. Testing for false
	// therefore can't tell the mistake from a real answer by the value alone.
	for (const auto &[property, warning] : mistakes) {
		test::expect_warning(node, "TWPropertyCondition", { { "property", property }, { "test", IS_FALSE } }, warning);
	}
	test::expect_warning(node, "TWPropertyCondition", { { "node_path", NodePath("../Lamp") } },
			"Property check on Machine: Lamp points at nothing, so the answer is no. Pick the node under Node.");
}

TEST("A field of a record is asked about, wherever the record is") {
	enum { A_FILE, A_VARIABLE, ON_A_NODE };
	// The gaps keep the numbers this condition uses: less is 4 here, where the property check has
	// it at 3.
	enum { EQUALS, LESS = 4, IS_TRUE = 6 };
	// The script goes on first, because the properties that follow are ones it declares.
	const auto scripted = [](Object *object, const char *script, const test::Properties &properties) {
		object->set("script",
				ResourceLoader::get_singleton()->load(vformat("res://addons/tarnwick/runtime/%s.gd", script)));
		return test::with(object, properties);
	};
	// The definition holds what a record starts with: Health is 10, and Boss is given no value.
	const Ref<Resource> enemy = test::resource("Resource");
	scripted(enemy.ptr(), "data_definition",
			{ { "fields",
					Array::make(test::dictionary({ { "name", "Health" }, { "value", 10 } }),
							test::dictionary({ { "name", "Boss" } })) } });
	// This record and the node below share the definition and have no values of their own yet, so
	// they answer from it.
	const Ref<Resource> file = test::resource("Resource");
	scripted(file.ptr(), "data", { { "definition", enemy } });
	Node *node = test::in_tree(test::node("Node", "Goblin"));
	Node *own = test::in_tree(test::node("Node", "Data"), node);
	scripted(own, "data_node", { { "definition", enemy } });
	// The second variable holds a plain number, for the warning about a variable without a record.
	const Array variables = Array::make(test::variable("row", file), test::variable("number", 3));

	// The first row names no node and finds the Data node under the machine's parent, while the
	// second points straight at it. The record is the object that has to change for the answer to
	// change.
	const struct {
		test::Properties settings;
		Object *record;
	} cases[] = {
		{ { { "field", "Health" }, { "test", LESS }, { "value", 1 } }, own },
		{ { { "node_path", NodePath("../Data") }, { "field", "Health" }, { "value", 0 } }, own },
		{ { { "from", A_VARIABLE }, { "data_variable", "row" }, { "field", "Health" }, { "value", 0 } }, file.ptr() },
		{ { { "from", A_FILE }, { "data", file }, { "field", "Boss" }, { "test", IS_TRUE } }, file.ptr() },
	};
	for (const auto &row : cases) {
		const test::Question question(node, "TWDataCondition", row.settings, variables);
		question.expect("no", "it has what its kind starts with");
		// The starting Health of 10 is neither below 1 nor equal to 0. A value of 0 satisfies both
		// tests, and Boss turns true for the last row.
		row.record->set("values", test::dictionary({ { "Health", 0 }, { "Boss", true } }));
		question.expect("yes", "its values changed");
		// With its values emptied the record falls back on its definition, and the answer is no
		// again.
		row.record->set("values", Dictionary());
		question.expect("no", "they changed back");
	}

	// Each row stops at a different step: no file, no variable, a variable of the wrong kind, a
	// node without a record, and last no field.
	const struct {
		test::Properties settings;
		const char *warning;
	} mistakes[] = {
		{ { { "from", A_FILE } },
				" has no Data picked, so there is nothing to read or change. Pick a Data file beside Data, or make one with "
				"Create New > Tarnwick Data." },
		{ { { "from", A_VARIABLE } },
				" reads its Data from a variable, and none is picked. Pick the variable, such as the one Find Row keeps its "
				"row in." },
		{ { { "from", A_VARIABLE }, { "data_variable", "number" } },
				": the variable number holds 3, not a Data record, so there is nothing to read or change. Find Row keeps a "
				"row in a variable, and so can a Data variable picked in the Variables tab." },
		{ { { "node_path", NodePath("../..") }, { "field", "Health" } },
				": root has no Data node under it, so there is nothing to read or change. Right-click it in the Scene dock "
				"and pick Tarnwick > Give It > Data Node." },
		{ {}, " has no field picked. Pick one beside Field, where the list shows the fields its Data has." },
	};
	for (const auto &[settings, warning] : mistakes) {
		test::expect_warning(node, "TWDataCondition", settings, String("Data check on Machine") + warning, variables);
	}
	// A record without a definition has no fields to list, so the warning says that, while the
	// last one names Health and Boss.
	const Ref<Resource> no_record = test::resource("Resource");
	scripted(no_record.ptr(), "data", {});
	test::expect_warning(node, "TWDataCondition", { { "from", A_FILE }, { "data", no_record }, { "field", "Speed" } },
			vformat("Data check on Machine: %s has no field called Speed, but it has none (pick its Data Definition, and give it fields).",
					no_record));
	test::expect_warning(node, "TWDataCondition", { { "field", "Speed" } },
			vformat("Data check on Machine: %s has no field called Speed, but it has Health, Boss.", own));
}

TEST("Tween Property eases to what the property can hold, by a change or to an end") {
	test::Reports reports;
	// The end is shaped to the property: a Vector3 loses its z for a Vector2, a colour keeps its
	// alpha of 0.5 when given three parts, and -2.5 becomes the whole number -3. A relative (3, 4)
	// is added to (1, 2).
	const struct {
		const char *kind;
		const char *property;
		Variant before;
		test::Properties settings;
		Variant wanted;
		const char *warning = "";
	} cases[] = {
		{ "Node2D", "position", Vector2(1, 2), { { "to", Vector3(3, 4, 0) }, { "relative", true } }, Vector2(4, 6) },
		{ "Node2D", "position:y", Vector2(1, 2), { { "to", 8 } }, Vector2(1, 8) },
		{ "Node2D", "modulate", Color(0, 0, 0, 0.5), { { "to", Vector3(1, 0, 0) } }, Color(1, 0, 0, 0.5) },
		{ "Node2D", "z_index", 0, { { "to", -2.5 } }, -3 },
		{ "Node2D", "rotation", 0.0, { { "to", "far" } }, 0.0,
				"Tween Property cannot ease rotation on It to far: it holds float." },
		{ "Node2D", "speed", Variant(), { { "to", 1 } }, Variant(),
				"Tween Property cannot ease speed on It to 1: it has no such property." },
	};
	// No duration and a short one have to end alike. A tenth of a second takes 6 frames, so the 8
	// played below are enough.
	for (const double seconds : { 0.0, 0.1 }) {
		for (const auto &row : cases) {
			Node *node = test::in_tree(test::node(row.kind, "It"));
			const String whole = String(row.property).get_slice(":", 0);
			node->set(whole, row.before);
			const Ref<Resource> action = test::resource("TWTweenPropertyAction", row.settings);
			test::with(action.ptr(), { { "property", row.property }, { "duration", seconds } });
			const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(action) } });
			Node *machine = test::in_tree(test::machine(test::design(Array::make(state))), node);
			// The state is finished at once when there is no time to wait for, or when the tween
			// was refused and so has nothing to ease. An empty warning makes the second half
			// false.
			CHECK_EQ(bool(machine->call("is_finished", 0)), seconds == 0 || *row.warning);
			test::play(8);
			CHECK(machine->call("is_finished", 0));
			CHECK_EQ(node->get(whole), row.wanted);
			CHECK_EQ(reports.take(), row.warning);
			// Nothing used to keep track of the tween may stay behind in the node's metadata.
			CHECK(node->get_meta_list().is_empty());
			memdelete(node);
		}
	}
}

TEST("A property changes in one way at a time, and whoever waited for the earlier change goes on") {
	Node *node = test::in_tree(test::node("Node2D", "It"));
	const test::Properties away = { { "to", 100 }, { "property", "position:x" }, { "curve", 0 }, { "duration", 1.0 } };
	Node *first = test::doing("TWTweenPropertyAction", away, {}, node);
	test::play(30);
	// Half of the second has passed, so the first machine is still waiting when the next tween
	// takes over the property.
	CHECK(!first->call("is_finished", 0));
	Node *second = test::doing("TWTweenPropertyAction",
			{ { "to", 0 }, { "property", "position:x" }, { "duration", 0.1 }, { "wait_for_end", false } }, {}, node);
	// The first tween will never reach 100, so its machine must be let go now, or it would wait
	// for good. The second finishes at once because it was told not to wait.
	CHECK(first->call("is_finished", 0));
	CHECK(second->call("is_finished", 0));
	// It goes on without the state that began it.
	memdelete(second);
	// Twenty frames are well over the 6 that the second tween needs. Ending at exactly zero also
	// shows that the first one no longer pushes.
	test::play(20);
	CHECK_EQ(Vector2(node->get("position")), Vector2());

	// The other one stops with its state.
	Node *third = test::doing("TWTweenPropertyAction", away, {}, node);
	test::play(30);
	memdelete(third);
	test::play(30);
	// Half of the way from 0 to 100 was covered when the machine was freed. Had the tween gone on,
	// these 30 frames would have brought it to 100.
	CHECK(Math::abs(Vector2(node->get("position")).x - 50) < 3);
}
