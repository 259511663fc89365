/*
 * Plays walking, jumping and falling in a live scene tree and compares the speeds, places and
 * notes left behind with numbers worked out beforehand. A case either calls step() itself, for
 * exactly one move, or hands a walk action to a machine inside the body and lets physics frames
 * pass with test::play(). The results are then read back from the body's properties and metadata,
 * or from the runtime script's tables, which are keyed by instance id. A body takes one step per
 * physics frame, so a second step needs a test::play() in between or a fresh body.
 */
#include "side_stage.hpp"

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/resource_loader.hpp>

#include <cmath>
#include <vector>

using namespace godot;
using namespace side_stage;

namespace {

// The expected numbers count on this length: a gravity of 600 adds 600 / 60 = 10 to the speed in
// one step.
const double FRAME = 1.0 / 60;

// Walks the node it stands in, if it is told how.
Node *machine_with(const Array &p_actions, Node *p_body = nullptr) {
	const Ref<Resource> state = test::state("Walking", {}, { { "actions", p_actions } });
	return test::in_tree(test::machine(test::design(Array::make(state))), p_body);
}

using Settings = std::vector<std::pair<const char *, Variant>>;

// Settings are applied in the order they are listed, so a later entry for the same name wins.
Ref<Resource> walking(const Settings &p_settings) {
	const Ref<Resource> action = test::resource("TWMoveCharacterAction");
	for (const auto &[name, value] : p_settings) {
		action->set(name, value);
	}
	return action;
}

Node *walk(Node *p_body, const Settings &p_settings) {
	return machine_with(Array::make(walking(p_settings)), p_body);
}

// A gravity of 0 stands for the project's default gravity, and a fastest fall of 0 for no limit.
// To step without gravity, pass false for p_falls.
bool step(Node *p_machine, Node *p_body, bool p_falls = true, double p_gravity = 0, double p_fastest_fall = 0) {
	return p_machine->call("move_character", p_body, p_falls, p_gravity, FRAME, p_fastest_fall);
}

// A Dictionary is shared, not copied, so what a test erases or writes here changes the script's
// own table.
Dictionary noted(const char *p_table) {
	return ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/tarnwick_move.gd")->get(p_table);
}

// Takes the line from its caller, so that a failing row of a table is reported where the row
// stands and not where the loop checks it.
void check_velocity(Node *p_body, const Variant &p_wanted, int p_line) {
	const Variant is = p_body->get("velocity");
	// The comparison is approximate because sixtieths have no exact float. A 3D result must also
	// have the right type, since a converted value could match by chance.
	const bool same = p_wanted.get_type() == Variant::VECTOR2
			? Vector2(is).is_equal_approx(p_wanted)
			: is.get_type() == Variant::VECTOR3 && Vector3(is).is_equal_approx(p_wanted);
	if (!same) {
		test::fail(__FILE__, p_line, vformat("it goes at %s, not at %s", is, p_wanted));
	}
}
#define CHECK_VELOCITY(m_body, m_wanted) check_velocity(m_body, m_wanted, __LINE__)

} // namespace

TEST("A step adds gravity, but no more than the fastest fall") {
	// Down is +y in 2D and -y in 3D, so the same gravity adds in one and subtracts in the other.
	// The limit holds for falling only: at 800 down the body is brought to 500 at once, while at
	// 800 up it just loses 10 and goes on at -790.
	const struct {
		int line;
		Variant velocity;
		bool falls;
		double gravity, fastest_fall, scale;
		Variant result;
	} steps[] = {
		{ __LINE__, Vector2(30, 10), true, 600, 0, 1, Vector2(30, 20) },
		{ __LINE__, Vector2(30, 10), true, 600, 0, 0.5, Vector2(30, 15) },
		{ __LINE__, Vector2(30, 10), true, 600, 0, 0, Vector2(30, 10) },
		{ __LINE__, Vector2(30, 10), false, 600, 5, 1, Vector2(30, 10) },
		{ __LINE__, Vector2(30, 0), true, 0, 0, 1, Vector2(30, 980.0 / 60) },
		{ __LINE__, Vector2(30, 800), true, 600, 500, 1, Vector2(30, 500) },
		{ __LINE__, Vector2(30, -800), true, 600, 500, 1, Vector2(30, -790) },
		{ __LINE__, Vector3(3, 1, 2), true, 6, 0, 1, Vector3(3, 0.9f, 2) },
		{ __LINE__, Vector3(3, 0, 2), true, 0, 0, 1, Vector3(3, -9.8 / 60, 2) },
		{ __LINE__, Vector3(3, -8, 2), true, 6, 5, 1, Vector3(3, -5, 2) },
	};
	Node *machine = machine_with(Array());
	for (const auto &[line, velocity, falls, gravity, fastest_fall, scale, result] : steps) {
		// Each row needs a body of its own: no frame passes between the rows, so a body that was
		// already moved would be refused.
		Node *body = test::in_tree(body_of(velocity));
		body->set("velocity", velocity);
		body->set_meta("tarnwick_gravity_scale", scale);
		CHECK(step(machine, body, falls, gravity, fastest_fall));
		check_velocity(body, result, line);
		memdelete(body);
	}

	// Changed only after the rows, because those with a gravity of 0 count on 980 and 9.8. Now one
	// step adds 60 / 60 = 1.
	ProjectSettings::get_singleton()->set_setting("physics/2d/default_gravity", 60.0);
	test::play();
	Node *on_the_moon = test::in_tree(body_of(Vector2()));
	step(machine, on_the_moon);
	CHECK_VELOCITY(on_the_moon, Vector2(0, 1));
}

TEST("Of thousands of bodies those are forgotten that nobody moves any more") {
	Node *machine = machine_with(Array());
	Dictionary driven = noted("_driven");
	// The keys are instance ids and the values the frame of the last step: 4000 entries are from
	// frame 97 and 96 from frame 98.
	for (int64_t id = 1; id <= 4096; id++) {
		driven[id] = id <= 4000 ? 97 : 98;
	}
	// At frame 100 the entries that are three frames old go and those two frames old stay. With
	// the one added here that leaves 96 + 1 = 97.
	machine->call("core_note_step", machine, 100);
	CHECK_EQ(driven.size(), 97);
	CHECK_EQ(driven[int64_t(machine->get_instance_id())], Variant(100));
}

TEST("A body is moved once a physics frame, whichever machine comes first, and nothing but bodies is") {
	Node *machine = machine_with(Array());
	Node *other = machine_with(Array());
	Node *body = test::in_tree(body_of(Vector2()));
	// Null and a node that is no body are turned down with false, not with an error.
	CHECK(!step(machine, nullptr));
	CHECK(!step(machine, machine));
	// Whoever writes down what he sees moves nobody.
	machine->call("core_note_step", body, Engine::get_singleton()->get_physics_frames());
	CHECK(step(machine, body, true, 600));
	// A refused step must leave the speed alone too. Were gravity added before the refusal, the
	// body would go at 20 here.
	CHECK(!step(machine, body, true, 600));
	CHECK_VELOCITY(body, Vector2(0, 10));
	CHECK(!step(other, body, true, 600));
	CHECK_VELOCITY(body, Vector2(0, 10));
	test::play();
	CHECK(step(other, body, true, 600));
	CHECK_VELOCITY(body, Vector2(0, 20));
	// The script may forget which way a body goes.
	const int64_t id = body->get_instance_id();
	// erase() answers true only if the entry was there, so this also shows that the earlier steps
	// wrote it.
	CHECK(noted("_heading").erase(id));
	test::play();
	CHECK(step(other, body, true, 600));
	// The heading is the direction alone, of length 1, although the body goes at 30 by now.
	CHECK_EQ(noted("_heading").get(id, Variant()), Vector2(0, 1));
}

TEST("A body that jumps isn't said to stand on the floor it leaves") {
	in_both([](Stage &stage) {
		// The floor's top is at -0.5 + 0.5 = 0 and the body's underside at 0.6 - 0.5 = 0.1, so it
		// first drops a little and has landed well within the 30 frames.
		stage.add("StaticBody", 0, -0.5, 10, 1);
		Node *body = stage.add("CharacterBody", 0, 0.6, 1, 1);
		walk(body, {});
		test::play(30);
		const int64_t id = body->get_instance_id();
		CHECK(bool(body->call("is_on_floor")));
		CHECK(noted("_grounded").has(id));

		// Erased by hand, so that an entry found later must have been written after the jump.
		noted("_grounded").erase(id);
		// At 4 up against 9.8 the flight lasts 2 * 4 / 9.8 = 0.82 seconds, about 49 frames. The
		// body is in the air after 10 frames and down again after 70.
		body->set("velocity", stage.vector(0, 4));
		test::play(10);
		// Shows that the body is still being moved, so the missing floor entry can't come from a
		// walk that has ended.
		CHECK(noted("_driven").has(id));
		CHECK(!noted("_grounded").has(id));
		test::play(60);
		CHECK(noted("_grounded").has(id));
	});
}

TEST("A push throws a body no further than the next wall, and never back from it") {
	// The wall's near side is at 2.5 - 0.5 = 2 and the body is 0.5 from centre to edge, so it can
	// come no further than 1.5. A push of 4 away from the wall carries it half a metre.
	const struct {
		const char *what;
		double push_x, push_y, end_x, end_y;
	} pushes[] = {
		{ "into the wall", 16, 0, 1.5, 0.5 },
		{ "away from it", -4, 0, -0.5, 0.5 },
		{ "into the corner", 16, -6, 1.5, 0.5 },
		{ "into the air", 0, 4, 0, 0.5 },
	};
	in_both([&](Stage &stage) {
		stage.add("StaticBody", 0, -0.5, 20, 1);
		stage.add("StaticBody", 2.5, 2, 1, 4);
		for (const auto &push : pushes) {
			// It starts with its underside at 0.5 - 0.5 = 0, right on the floor.
			Node *body = stage.add("CharacterBody", 0, 0.5, 1, 1);
			// One that keeps the speed it has for long.
			walk(body, { { "acceleration", 0.01 } });
			test::play(10);
			ResourceLoader::get_singleton()
					->load("res://addons/tarnwick/runtime/tarnwick_move.gd")
					->call("add_push", body, stage.vector(push.push_x, push.push_y));
			// Long enough for the push to wear off and for the body thrown upwards to land. Any
			// push that leaked into the velocity would show as drift, since so low an acceleration
			// hardly brakes it.
			test::play(100);
			const Variant place = body->get("position");
			if (std::abs(stage.x(place) - push.end_x) > 0.05 || std::abs(stage.y(place) - push.end_y) > 0.05) {
				test::fail(__FILE__, __LINE__, vformat("%s it comes to %s", push.what, place));
			}
			// The push is kept as metadata on the body and has to be gone once it is spent.
			CHECK(!body->has_meta("tarnwick_push"));
			memdelete(body);
		}
	});
}

TEST("A body with an agent that avoids others leaves it to the agent") {
	Node *machine = machine_with(Array());
	Node *body = test::in_tree(body_of(Vector3()));
	// A child that is no agent. It is swapped for one later, so the body has one child before and
	// after, and their number can't tell whether an agent is there.
	Node *other = test::in_tree(memnew(Node), body);
	// Sets the speed anew and takes one step in a fresh frame, then tells whether the body moved
	// at once. At 6 metres a second that is 0.1 metres.
	const auto step_on = [&] {
		test::play();
		const Vector3 before = body->get("position");
		body->set("velocity", Vector3(6, 0, 0));
		CHECK(step(machine, body, false));
		return Vector3(body->get("position")) != before;
	};
	CHECK(step_on());
	// The agent takes the place of another child.
	memdelete(other);
	Node *agent = test::in_tree(test::node("NavigationAgent3D", "Agent"), body);
	CHECK(step_on());
	agent->set("avoidance_enabled", true);
	// The step still counts as done, as step_on() checks, but the body hasn't moved by the time
	// the call returns.
	CHECK(!step_on());
	test::play();
	CHECK(Vector3(body->get("position")).x > 0.05);
	// It goes on answering, but nobody walks the body any more.
	const Variant left_at = body->get("position");
	test::play(5);
	CHECK_EQ(body->get("position"), left_at);
}

TEST("Walking sets the speed from direction, space and acceleration") {
	// The numbers of the choices as the action stores them: the first is for "heading", the others
	// are for "space".
	const int a_velocity = 3, local = 1, camera = 2, side_on = 3;
	// The speed is 5 unless a row says otherwise, so 0.6 gives 3. A direction longer than 1 is cut
	// to 1, which makes (3, 4) * 5 / 5 = (3, 4), but as a velocity (6, 8) is taken as it is. A
	// body that falls drops the upright part before that cut: (1, -1) still gives the full 5
	// sideways. An acceleration of 60 changes the speed by 1 a frame, and one of 30 in the air by
	// 0.5.
	const struct {
		int line;
		Variant before;
		Settings settings;
		Variant after;
	} walks[] = {
		{ __LINE__, Vector2(), { { "direction", Vector2(0.6, 0) } }, Vector2(3, 0) },
		{ __LINE__, Vector2(), { { "direction", Vector2(3, 4) } }, Vector2(3, 4) },
		{ __LINE__, Vector2(), { { "direction", Vector2(6, 8) }, { "heading", a_velocity } }, Vector2(6, 8) },
		{ __LINE__, Vector2(), { { "direction", Vector2(1, 0) }, { "space", local } }, Vector2(0, 5) },
		{ __LINE__, Vector2(), { { "direction", Vector2(1, 0) }, { "acceleration", 60.0 } }, Vector2(1, 0) },
		{ __LINE__, Vector2(9, 9), { { "direction", Vector2(NAN, 0) } }, Vector2() },
		{ __LINE__, Vector2(), { { "direction", Vector2(1, -1) }, { "falls", true }, { "gravity", 600.0 } },
				Vector2(5, 10) },
		{ __LINE__, Vector2(0, 3),
				{ { "direction", Vector2(-1, 0) }, { "falls", true }, { "gravity", 600.0 }, { "acceleration", 60.0 },
						{ "acceleration_in_the_air", 30.0 } },
				Vector2(-0.5, 13) },
		{ __LINE__, Vector3(), { { "direction", Vector2(0, -1) } }, Vector3(0, 0, -5) },
		{ __LINE__, Vector3(), { { "direction", Vector3(0, 0.5, 0) } }, Vector3(0, 2.5, 0) },
		{ __LINE__, Vector3(), { { "direction", Vector3(0.5, 9, 0) }, { "falls", true }, { "gravity", 6.0 } },
				Vector3(2.5, -0.1, 0) },
		{ __LINE__, Vector3(), { { "direction", Vector2(0.5, 0) }, { "space", local } }, Vector3(0, 0, -2.5) },
		{ __LINE__, Vector3(), { { "direction", Vector2(0, -1) }, { "space", camera } }, Vector3(-5, 0, 0) },
		{ __LINE__, Vector3(0, 0, 7), { { "direction", Vector2(0, -0.5) }, { "space", side_on } }, Vector3(0, 2.5, 0) },
		{ __LINE__, Vector3(4, 0, 0), { { "direction", Vector2(0, 0) }, { "acceleration", 60.0 } }, Vector3(3, 0, 0) },
	};
	// Looks straight down, with the world's left at the top of the picture.
	test::in_tree(test::node("Camera3D", "Camera", { { "rotation", Vector3(-Math::PI / 2, Math::PI / 2, 0) } }));
	for (const auto &[line, before, settings, after] : walks) {
		Node *body = test::in_tree(body_of(before));
		const bool is_flat = before.get_type() == Variant::VECTOR2;
		// Turned a quarter to the left in 3D, to the right in 2D, and twice as large as it was made.
		body->set("rotation", is_flat ? Variant(Math::PI / 2) : Variant(Vector3(0, Math::PI / 2, 0)));
		// The rows expect no doubled speeds: turning the body changes a local direction, scaling
		// it doesn't.
		body->set("scale", is_flat ? Variant(Vector2(2, 2)) : Variant(Vector3(2, 2, 2)));
		body->set("velocity", before);
		// Falling is off from the start, and the rows that need it switch it on again afterwards.
		const Ref<Resource> action = walking({ { "falls", false } });
		for (const auto &[name, value] : settings) {
			action->set(name, value);
		}
		machine_with(Array::make(action), body);
		test::play();
		check_velocity(body, after, line);
		memdelete(body);
	}
}

TEST("A walk toward something stops short of it, and says so once for each time it sets out") {
	// Only the way along the ground counts.
	Node *flag = test::in_tree(test::node("Node3D", "Flag", { { "position", Vector3(0, 10, 3) } }));
	Node *body = test::in_tree(body_of(Vector3()));
	Node *machine = test::doing("TWMoveCharacterAction",
			{ { "heading", 1 }, { "toward_variable", "goal" }, { "speed", 6.0 }, { "stop_within", 0.95 },
					{ "falls", false }, { "arrived_event", "there" } },
			{ { "goal", Variant() } }, body);
	// Counts only the event named by the action, as the machine may send others.
	int arrivals = 0;
	machine->connect("event_sent", test::callable([&](const Array &event) {
		arrivals += String(event[0]) == "there";
		return Variant();
	}));
	// Forty frames at 6 / 60 = 0.1 metres each cover up to 4 metres, enough for every distance
	// asked for here.
	const auto comes_to = [&](real_t z) {
		test::play(40);
		return Vector3(body->get("position")).distance_to(Vector3(0, 0, z)) < 0.01;
	};
	// Without a goal the body stays where it is.
	CHECK(comes_to(0));
	machine->call("set_value", "goal", flag);
	// It moves in steps of 0.1: at 2.0 it is still 1.0 away, more than 0.95, so it takes one more
	// and stops at 2.1.
	CHECK(comes_to(2.1));
	flag->set("position", Vector3(0, 0, 5));
	CHECK(comes_to(4.1));
	// Following the flag to its new place is no new start, so the event isn't sent again.
	CHECK_EQ(arrivals, 1);

	machine->call("stop");
	machine->call("start");
	machine->call("set_value", "goal", flag);
	// It is already close enough and needn't move, yet it arrives once more because the machine
	// was started again.
	CHECK(comes_to(4.1));
	CHECK_EQ(arrivals, 2);
	// The variable still refers to the freed node, which has to count as no goal.
	memdelete(flag);
	CHECK(comes_to(4.1));
}

TEST("A floating body doesn't go on pressing against what stopped it") {
	in_both([](Stage &stage) {
		// The wall begins at 1.01 - 0.5 = 0.51 and the body ends at 0.5. At 3 metres a second it
		// would go 0.05 and so hits the wall in its first step.
		stage.add("StaticBody", 1.01, 0, 1, 10);
		Node *body = stage.add("CharacterBody", 0, 0, 1, 1);
		body->set("motion_mode", 1);
		body->set("velocity", stage.vector(3, 2));
		test::play();
		step(machine_with(Array()), body, false);
		// Only the part of the speed that points into the wall is lost, the part along it stays.
		CHECK_VELOCITY(body, stage.vector(0, 2));
	});
}

TEST("Places and distances are the same for every kind of node") {
	Node *flat = test::in_tree(test::node("Node2D", "Flat", { { "position", Vector2(3, 4) } }));
	Node *control = test::in_tree(test::node("Control", "Control", { { "position", Vector2(3, 16) } }));
	Node *solid = test::in_tree(test::node("Node3D", "Solid", { { "position", Vector3(0, 0, 7) } }));
	Node *plain = test::in_tree(test::node("Node", "Plain"));
	Node *mortal = test::in_tree(test::node("Node3D", "Mortal", { { "position", Vector3(1, 1, 1) } }));
	// The Variant has to be made while the node lives. Afterwards it holds a reference to an
	// object that is gone.
	const Variant freed = mortal;
	memdelete(mortal);
	const Ref<Resource> action = test::resource("TWMachineAction");
	// If one of two places is flat, both are measured flat: from (3, 4) to (0, 0, 7) it is 5, with
	// the 7 left out. A node without a place counts as standing at the origin.
	const struct {
		const char *method;
		Array arguments;
		Variant answer;
	} cases[] = {
		{ "position_of", Array::make(control), Vector2(3, 16) },
		{ "position_of", Array::make(plain), Vector3() },
		{ "distance_between", Array::make(flat, control), 12.0 },
		{ "distance_between", Array::make(flat, solid), 5.0 },
		{ "distance_between", Array::make(solid, plain), 7.0 },
		{ "as_vector3", Array::make(flat), Vector3(3, 4, 0) },
		{ "as_vector3", Array::make(freed), Vector3() },
		{ "as_vector2", Array::make(Vector3i(1, 2, 3)), Vector2(1, 2) },
	};
	for (const auto &[method, arguments, answer] : cases) {
		CHECK_EQ(action->callv(method, arguments), answer);
	}
	// The third coordinate is dropped on the way to a flat node, so (0, 0, 7) becomes (0, 0).
	action->call("set_position_of", control, solid);
	CHECK_EQ(control->get("position"), Variant(Vector2()));
}

TEST("A jump floats at its top only, and falls as fast as it is told") {
	// A second of flight from a jump at 5, and the speed it ends with.
	const struct {
		double falls_faster, floats, ends_at;
	} jumps[] = {
		{ 1.0, 1.0, -5.0 },
		{ 2.0, 1.0, -10.0 },
		// 0.15 seconds on either side of the top last twice as long.
		{ 1.0, 0.5, -2.0 },
		{ 1.0, 0.0, -5.0 },
		// Nothing pulls on the way down.
		{ 0.0, 1.0, 0.0 },
	};
	for (const auto &jump : jumps) {
		Node *body = test::in_tree(body_of(Vector3()));
		body->set("velocity", Vector3(0, 5, 0));
		walk(body,
				{ { "gravity", 10.0 }, { "falls_faster_than_it_rises", jump.falls_faster },
						{ "floats_at_the_top", jump.floats } });
		test::play(60);
		const double speed = Vector3(body->get("velocity")).y;
		// Leaves room for one frame more or less: at doubled gravity that is 20 / 60 = 0.33.
		if (std::abs(speed - jump.ends_at) > 0.35) {
			test::fail(__FILE__, __LINE__, vformat("%s, %s: it falls at %s", jump.falls_faster, jump.floats, speed));
		}
		CHECK_EQ(body->get_meta("tarnwick_hangs_at_top", 1.0), Variant(jump.floats));
		CHECK_EQ(body->get_meta("tarnwick_walk_gravity"), Variant(10.0));
		memdelete(body);
	}
}

TEST("Who is seen from the side flips its pictures, everybody else turns the short way") {
	const Settings walks_left = { { "direction", Vector2(-1, 0) }, { "turn_to_face", true }, { "turn_speed", 30.0 } };

	Node *runner = test::in_tree(body_of(Vector2()));
	Node *drawn_right = test::in_tree(test::node("Sprite2D", "Right"), runner);
	Node *drawn_left = test::in_tree(test::node("Sprite2D", "Left"), runner);
	drawn_left->set_meta("tarnwick_art_faces_left", true);
	// A polygon has no flip_h, so it is mirrored by the sign of its x scale, and its size of 2
	// must survive.
	Node *shape = test::in_tree(test::node("Polygon2D", "Shape", { { "scale", Vector2(2, 1) } }), runner);
	Node *machine = walk(runner, walks_left);
	for (const bool left : { true, false }) {
		test::play();
		CHECK_EQ(runner->get_meta("tarnwick_faces_left"), Variant(left));
		CHECK_EQ(drawn_right->get("flip_h"), Variant(left));
		CHECK_EQ(drawn_left->get("flip_h"), Variant(!left));
		CHECK_EQ(shape->get("scale"), Variant(Vector2(left ? -2 : 2, 1)));
		// The old machine goes first, or two walks in opposite directions would compete for the
		// same body.
		memdelete(machine);
		machine = walk(runner, { { "direction", Vector2(1, 0) }, { "turn_to_face", true } });
	}
	CHECK_EQ(runner->get("rotation"), Variant(0.0));

	// Half of what is left of the turn in each frame.
	Node *seen_from_above = test::in_tree(
			test::node("CharacterBody2D", "Above", { { "motion_mode", 1 }, { "rotation", -Math::PI * 0.75 } }));
	walk(seen_from_above, walks_left);
	Node *solid = test::in_tree(test::node("CharacterBody3D", "Solid", { { "rotation", Vector3(0, Math::PI, 0) } }));
	walk(solid, walks_left);
	test::play();
	// Left is at PI, a quarter of PI from -0.75 PI when going down through -PI. A turn speed of 30
	// makes 30 / 60 = half of that in one frame, which gives -0.875 PI. The solid body goes from
	// PI toward PI / 2 and is halfway at 0.75 PI.
	CHECK(Math::is_equal_approx(double(seen_from_above->get("rotation")), -Math::PI * 0.875));
	CHECK(Math::is_equal_approx(Vector3(solid->get("rotation")).y, real_t(Math::PI * 0.75)));
}

TEST("A jump slips round a corner, and is cut short when its button is let go") {
	in_both([](Stage &stage) {
		for (const double slips : { 0.0, 0.1 }) {
			// Its left edge is at 0.43 and the body's right edge at 0.5, so they overlap by 0.07:
			// too much for a slip of 0, little enough for 0.1.
			Node *ceiling = stage.add("StaticBody", 0.93, 2, 1, 1);
			Node *body = stage.add("CharacterBody", 0, 0, 1, 1);
			body->set("velocity", stage.vector(0, 10));
			walk(body, { { "slips_round_corners", slips * (stage.dimensions == 2 ? 100 : 1) }, { "space", 3 } });
			test::play(20);
			const Variant place = body->get("position");
			// The ceiling's underside is at 1.5, which holds the body's centre at 1.0. Above 1.2
			// it must have got past.
			CHECK_EQ(stage.y(place) > 1.2, slips > 0);
			CHECK(std::abs(stage.x(place)) <= slips + 0.001);
			memdelete(body);
			memdelete(ceiling);
		}

		Node *body = stage.add("CharacterBody", 0, 0, 1, 1);
		walk(body, {});
		body->set("velocity", stage.vector(0, 10));
		body->set_meta("tarnwick_cut_short", StringName("ui_accept"));
		body->set_meta("tarnwick_cut_from", 10.0 * (stage.dimensions == 2 ? 100 : 1));
		Input::get_singleton()->action_press("ui_accept");
		test::play(10);
		// Ten frames of gravity take about 1.6 from the 10, so while the button is held the jump
		// is untouched.
		CHECK(stage.y(body->get("velocity")) > 8);
		Input::get_singleton()->action_release("ui_accept");
		test::play();
		// One more frame of gravity takes less than 0.2, so a fall below 4 can only come from the
		// cut.
		CHECK(stage.y(body->get("velocity")) < 4);
		CHECK(!body->has_meta("tarnwick_cut_short"));
		CHECK(!body->has_meta("tarnwick_cut_from"));
	});
}

TEST("The caption says where the walk goes") {
	// A variable's name goes before a path when both are given, and a velocity is shown without a
	// speed because it carries its own.
	const std::pair<Settings, const char *> captions[] = {
		{ { { "direction_variable", "move" }, { "speed", 2.5 } }, "Walk move at 2.5" },
		{ { { "direction", Vector2(1, 0) }, { "heading", 3 } }, "Walk at a velocity of (1, 0)" },
		{ { { "heading", 1 } }, "Walk toward nothing yet" },
		{ { { "heading", 1 }, { "toward_path", NodePath("../Flag") }, { "toward_variable", "enemy" } },
				"Walk toward enemy" },
		{ { { "heading", 2 }, { "toward_place_variable", "clicked" } }, "Walk to clicked" },
	};
	for (const auto &[settings, caption] : captions) {
		CHECK_EQ(walking(settings)->call("summary"), Variant(caption));
		CHECK_EQ(walking(settings)->call("shown_summary"), Variant(caption));
	}
}

TEST("A feel fills in the numbers for the speed of the moment") {
	const Ref<Resource> action = test::resource("TWMoveCharacterAction", { { "gravity", 3.0 } });
	// Choosing a feel writes its numbers into the other properties and "feel" itself reads 0
	// again. The speed is raised only afterwards, so the numbers must still fit the earlier one,
	// and the gravity set before is kept.
	action->set("feel", 3);
	action->set("speed", 9.0);
	const std::pair<const char *, Variant> numbers[] = { { "feel", 0 }, { "falls_faster_than_it_rises", 2.4 },
		{ "floats_at_the_top", 0.9 }, { "acceleration", 40.0 }, { "acceleration_in_the_air", 10.0 },
		{ "fastest_fall", 25.0 }, { "gravity", 3.0 } };
	// The first round checks what the feel has written. Setting 0 or the unknown 17 must then
	// change nothing.
	for (const int nothing : { 3, 0, 17 }) {
		if (nothing != 3) {
			action->set("feel", nothing);
		}
		for (const auto &[name, value] : numbers) {
			CHECK_EQ(action->get(name), value);
		}
	}
}

TEST("A node that walks is drawn smoothly, and nothing else is") {
	Node *body = test::in_tree(body_of(Vector2()));
	Node *camera = test::in_tree(test::node("Camera2D", "Camera"), test::in_tree(memnew(Node2D), body));
	Node *bystander = test::in_tree(memnew(Node2D));
	CHECK(!test::tree()->is_physics_interpolation_enabled());
	walk(body, {});
	test::play();
	CHECK(test::tree()->is_physics_interpolation_enabled());
	CHECK(body->is_physics_interpolated());
	// Nodes inherit interpolation from their parents by default, so switching it on for the tree
	// alone would smooth the bystander as well.
	CHECK(!bystander->is_physics_interpolated());
	// 0 is the physics callback: a camera below a walking body has to follow in the same frames in
	// which the body moves.
	CHECK_EQ(camera->get("process_callback"), Variant(0));
}
