/*
 * Runs the actions that move, turn, scale, punch and lead nodes, and compares the nodes' own
 * properties with values worked out by hand. The usual path is owner() to make a node, doing() to
 * start an action on it, play() to let frames pass at 60 a second, and CHECK_ABOUT to compare with
 * a tolerance. Deleting an owner frees the machines under it. Some tests let several actions
 * change one node at once, since a punch and a lasting move must leave each other's share alone.
 */
#include "support/kind_tables.hpp"
#include "support/pointer.hpp"

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/curve2d.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace godot;
using namespace test;

namespace {

// Works for what Variant can subtract: a float difference is taken as it is, a vector difference
// by its length. Types that cannot be subtracted, such as Vector2 and Vector3 or two empty values,
// give false. Two ints would leave an int, which has no length, so at least one side must be a
// float.
bool is_about(const Variant &p_is, const Variant &p_wanted, double p_within = 0.01) {
	Variant off;
	bool could = false;
	Variant::evaluate(Variant::OP_SUBTRACT, p_is, p_wanted, off, could);
	return could &&
			(off.get_type() == Variant::FLOAT ? Math::abs(double(off)) : double(off.call("length"))) <= p_within;
}

// On a match the wanted value is compared with itself, otherwise the two real values are, so a
// failure shows both. That second comparison also lets two empty values pass, which the To Local
// test relies on. The arguments are evaluated more than once, so they must not have side effects.
#define CHECK_ABOUT(m_is, m_wanted)                                                                                    \
	CHECK_EQ(is_about(m_is, m_wanted) ? Variant(m_wanted) : Variant(m_is), Variant(m_wanted))

Node *owner(const char *p_class, const Properties &p_properties = {}, Node *p_parent = nullptr) {
	return in_tree(node(p_class, "Owner", p_properties), p_parent);
}

bool has_finished(Node *p_machine) {
	return p_machine->call("is_finished", 0);
}

// Where its picture looks in the world.
Vector2 looks_along(Node *p_node) {
	// The world x axis already holds the parents' mirroring, so just the node's own is added here.
	// A scale of -1, 1 and one of 1, -1 turned by 180 degrees give the same transform, so the sign
	// of the determinant decides, not that of scale.x. A mirrored picture looks along -x.
	const Node2D *flat = Object::cast_to<Node2D>(p_node);
	return flat->get_global_transform()[0].normalized() * (flat->get_transform().determinant() < 0 ? -1 : 1);
}

// 100 pixels to the right, from (0, 50).
Node *straight_rails() {
	Ref<Curve2D> line;
	line.instantiate();
	line->add_point(Vector2());
	line->add_point(Vector2(100, 0));
	return in_tree(node("Path2D", "Rails", { { "curve", line }, { "position", Vector2(0, 50) } }));
}

} // namespace

TEST("the transform kinds say what they do") {
	const NodePath door("../Door");
	expect_captions({
			{ "TWMoveToAction", {}, "Move to (0, 0, 0) over 1 s" },
			{ "TWMoveToAction",
					{ { "node_path", door }, { "relative", true }, { "the_other_way", true }, { "duration", 0 } },
					"Move Door by (0, 0, 0) the other way" },
			{ "TWTranslateAction", { { "way", 1 } }, "Keep moving along (1, 0) at 10" },
			{ "TWFollowPathAction", { { "going", 2 } }, "Go back and forth along (pick one)" },
			{ "TWPathProgressAction", { { "path_path", door } }, "How far Self is along Door" },
			{ "TWLookAtAction", { { "node_path", door } }, "Door: Look at (nothing picked yet)" },
			{ "TWRotateToAction", { { "relative", true } }, "Rotate by nothing over 1 s" },
			{ "TWRotateToAction", { { "tip", 10 }, { "roll", -5 }, { "run_mode", 1 } },
					"Keep turned to Tip 10, Roll -5" },
			{ "TWRotateAction", {}, "Keep turning: Turn 90 degrees a second" },
			{ "TWScaleToAction", { { "to", 2 }, { "relative", true }, { "the_other_way", true } },
					"Scale down by 2 over 1 s" },
			{ "TWPunchAction", { { "node_path", door }, { "what", 1 }, { "amount", 15 } },
					String::utf8("Punch Door's rotation by 15° for 0.5 s") },
			{ "TWToLocalAction", { { "store_in", "spot" } }, "spot = (0, 0, 0) in Self's own space" },
			{ "TWToGlobalAction", { { "store_in", "spot" } }, "spot = (0, 0, 0) from Self, in the world" },
	});
}

TEST("the transform kinds say what is wrong") {
	straight_rails();
	const NodePath nothing("../Nothing"), rails("/root/Rails");
	// from_variables maps a setting to the variable it is read from, so To comes from foe, which
	// is empty.
	Dictionary read;
	read[StringName("to")] = StringName("foe");
	// A To of 2, 2 has no z, and on a 3D node that would mean dividing by 0. Rails is a 2D path,
	// which a Node3D cannot follow.
	expect_warnings({
			{ "TWMoveToAction", {},
					"Move To on Machine: Owner is a Node, which has no place in the world, so it cannot move." },
			{ "TWMoveToAction", { { "from_variables", read } },
					"Move To on Machine: the variable that To is read from holds no place now", "Node2D",
					{ { "foe", Variant() } } },
			{ "TWTranslateAction", { { "node_path", nothing } },
					"Translate on Machine: there is no node at ../Nothing to move." },
			{ "TWRotateAction", {}, "Rotate on Machine: Owner is a Node" },
			{ "TWRotateToAction", { { "run_mode", 1 } }, "Rotate To on Machine: Owner is a Node" },
			{ "TWScaleToAction", {}, "Scale To on Machine: Owner is a RigidBody2D", "RigidBody2D" },
			{ "TWScaleToAction", { { "to", Vector2(2, 2) }, { "relative", true }, { "the_other_way", true } },
					"Scale To on Machine: The Other Way divides by To, and (2, 2)", "Node3D" },
			{ "TWPunchAction", { { "node_path", nothing } }, "Punch on Machine: there is no node here to punch." },
			{ "TWPunchAction", { { "duration", 0 } }, "Punch on Machine: Duration is 0,", "Control" },
			{ "TWLookAtAction", {}, "Look At on Machine: no node is picked,", "Node2D" },
			{ "TWLookAtAction", { { "node_path", nothing } },
					"Look At on Machine: there is no node at Nothing to turn." },
			{ "TWLookAtAction", { { "look_at_path", NodePath("/root") } }, "Look At on Machine: root", "Node3D" },
			{ "TWFollowPathAction", { { "going", 1 } }, "Follow Path on Machine: no path is named, so", "Node2D" },
			{ "TWFollowPathAction", { { "path_path", NodePath("..") } },
					"Follow Path on Machine: Owner has no line drawn", "Path2D" },
			{ "TWFollowPathAction", { { "path_path", rails }, { "speed", 6000 } },
					"Follow Path on Machine: Owner cannot follow Rails", "Node3D" },
			{ "TWPathProgressAction", { { "path_path", nothing } },
					"Path Progress on Machine: ../Nothing was not found", "Node2D", {}, false },
			{ "TWPathProgressAction", { { "path_path", rails } },
					"Path Progress on Machine: Owner cannot be measured along Rails", "Control", {}, false },
			{ "TWToLocalAction", {}, "To Local on Machine: Store In is empty", "Node3D" },
			{ "TWToGlobalAction", {},
					"To Global on Machine: Owner is not a 2D node, a 3D node or a Control, so it has no space of its own." },
	});
}

TEST("a move, a turn and a scaling end alike at once, by a tween and in steps") {
	// To is fitted to the node: a Node2D drops the 9, and a Vector2 adds nothing to z in 3D. The
	// other way subtracts for a move, 1 - 4 = -3, and divides for a scaling, 8 / 2 = 4. A turn to
	// an angle takes the shorter way, so 170 to -170 runs on to 190, and the 3D row goes from -170
	// through 170 to 150. A relative turn keeps the full 360.
	const struct {
		const char *kind;
		Properties settings;
		const char *owner;
		const char *property;
		Variant from, half_way, end;
	} rows[] = {
		{ "TWMoveToAction", { { "to", Vector3(4, 8, 9) } }, "Node2D", "position", Vector2(), Vector2(2, 4),
				Vector2(4, 8) },
		{ "TWMoveToAction", { { "to", Vector2(4, 0) }, { "relative", true }, { "the_other_way", true } },
				"StaticBody3D", "position", Vector3(1, 1, 1), Vector3(-1, 1, 1), Vector3(-3, 1, 1) },
		{ "TWMoveToAction", { { "to", Vector2(8, 0) }, { "smooth", false } }, "Control", "position", Vector2(),
				Vector2(4, 0), Vector2(8, 0) },
		{ "TWScaleToAction", { { "to", 3 } }, "Control", "scale", Vector2(1, 1), Vector2(2, 2), Vector2(3, 3) },
		{ "TWScaleToAction", { { "to", 2 }, { "relative", true }, { "the_other_way", true } }, "Node3D", "scale",
				Vector3(4, 8, 4), Vector3(3, 6, 3), Vector3(2, 4, 2) },
		{ "TWRotateToAction", { { "angle", -170 } }, "Node2D", "rotation_degrees", 170.0, 180.0, 190.0 },
		{ "TWRotateToAction", { { "angle", 360 }, { "relative", true } }, "Node2D", "rotation_degrees", 10.0, 190.0,
				370.0 },
		{ "TWRotateToAction", { { "angle", 40 } }, "Control", "rotation_degrees", 10.0, 25.0, 40.0 },
		{ "TWRotateToAction", { { "turn", 150 } }, "Node3D", "rotation_degrees", Vector3(0, -170, 0),
				Vector3(0, 170, 0), Vector3(0, 150, 0) },
	};
	for (const auto &row : rows) {
		for (const auto &[duration, interval] : { std::pair(0.0, 0.0), std::pair(0.5, 0.0), std::pair(0.5, 0.01) }) {
			Node *changed = owner(row.owner, { { row.property, row.from } });
			const Ref<Resource> action = resource(row.kind, row.settings);
			with(action.ptr(), { { "duration", duration }, { "update_interval", interval } });
			Node *running = in_tree(
					machine(design(Array::make(state("Only", {}, { { "actions", Array::make(action) } })))), changed);
			if (duration > 0) {
				// 15 frames are half of 0.5 s. The 17 after that go two past the end, so the last
				// value must also hold.
				play(15);
				CHECK_ABOUT(changed->get(row.property), row.half_way);
				CHECK(!has_finished(running));
				play(17);
			}
			CHECK_ABOUT(changed->get(row.property), row.end);
			CHECK(has_finished(running));
			memdelete(changed);
		}
	}
}

TEST("a later move takes over from an earlier one, and a Control grows about its middle") {
	Node *panel = owner("Control");
	Node *first = doing("TWMoveToAction", { { "to", Vector2(100, 0) } }, {}, panel);
	play(5);
	// The first move still has 55 frames to go. It must end when the second starts, or it would
	// pull the panel off 0, 7 again.
	doing("TWMoveToAction", { { "to", Vector2(0, 7) }, { "duration", 0 } }, {}, panel);
	play(5);
	CHECK_ABOUT(panel->get("position"), Vector2(0, 7));
	CHECK(has_finished(first));
	doing("TWScaleToAction", { { "to", 2 } }, {}, panel);
	CHECK_ABOUT(panel->get("pivot_offset_ratio"), Vector2(0.5, 0.5));
}

TEST("headings hold through mirrored, scaled and turned parents") {
	const Vector2 scales[] = { { 1, 1 }, { -1, 1 }, { 1, -1 }, { -1, -1 }, { 3, 0.5 }, { -2, 0.5 } };
	const Vector2 wanted = Vector2::from_angle(Math::deg_to_rad(120.0f));
	for (const Vector2 &parent_scale : scales) {
		for (const Vector2 &own_scale : scales) {
			Node *parent = owner("Node2D", { { "scale", parent_scale }, { "rotation", 0.7 } });
			// Two whole turns to start with: the new rotation has to stay within half a turn of 4
			// pi, so nothing may spin back to a small angle.
			const Properties set_up = { { "scale", own_scale }, { "rotation", 4 * Math::PI } };
			Node *looker = owner("Node2D", set_up, parent);
			Node *turner = owner("Node2D", set_up, parent);
			// The nodes sit at the origin, so a place along wanted and the angle 120 ask for the
			// same world heading, whatever the parent's turn of 0.7.
			doing("TWLookAtAction", { { "face", 2 }, { "place", wanted * 50 } }, {}, looker);
			doing("TWRotateToAction", { { "angle", 120 }, { "duration", 0 } }, {}, turner);
			// One is moved by the add-on, the other by the action.
			doing("TWTranslateAction", { { "speed", 60 } }, {}, turner);
			Node *stepper =
					owner("Node2D", { { "scale", own_scale }, { "rotation", turner->get("rotation") } }, parent);
			doing("TWTranslateAction", { { "speed", 60 }, { "update_interval", 0.001 } }, {}, stepper);
			// Two frames at 60 a second are 2 pixels in the world; a parent scaled by 3 must not
			// stretch them.
			play(2);
			for (Node *turned : { looker, turner }) {
				CHECK_ABOUT(looks_along(turned), wanted);
				CHECK(is_about(turned->get("rotation"), 4 * Math::PI, Math::PI + 0.001));
			}
			CHECK_ABOUT(turner->get("global_position"), wanted * 2);
			CHECK_ABOUT(stepper->get("global_position"), wanted * 2);
			memdelete(parent);
		}
	}
	Node *mirrored = owner("Node2D", {}, owner("Node2D", { { "scale", Vector2(-1, 1) } }));
	// The 30 degrees are meant in the world, and a mirrored parent turns them into -30 for the
	// node itself.
	doing("TWRotateToAction", { { "angle", 30 }, { "relative", true }, { "duration", 0 } }, {}, mirrored);
	CHECK_ABOUT(mirrored->get("rotation_degrees"), -30.0);
}

TEST("Look At turns at its speed, tilts, follows the mouse and waits for a node from a variable") {
	Reports reports;
	Node *slow = owner("Node2D");
	Node *turning =
			doing("TWLookAtAction", { { "face", 3 }, { "direction", Vector2(0, 1) }, { "turn_speed", 90 } }, {}, slow);
	// The quarter turn from +x to +y takes 60 frames at 90 degrees a second, so 30 give 45 and 61
	// are enough.
	play(30);
	CHECK_ABOUT(slow->get("rotation_degrees"), 45.0);
	CHECK(!has_finished(turning));
	play(31);
	CHECK(has_finished(turning));

	Node *tilted = owner("Node3D");
	Node *steered = owner("Node3D");
	Node *pointing = owner("Control");
	// A Node3D faces -z, so a place towards +x means -90 about y, and being as high as it is far
	// means a tilt of 45. The direction -x gives +90.
	doing("TWLookAtAction", { { "face", 2 }, { "place", Vector3(5, 5, 0) }, { "tilt", true } }, {}, tilted);
	Node *at_once = doing("TWLookAtAction", { { "face", 3 }, { "direction", Vector2(-1, 0) } }, {}, steered);
	doing("TWLookAtAction", { { "face", 1 } }, {}, pointing);
	Dictionary read;
	read[StringName("node_path")] = StringName("who");
	Node *waiting = doing("TWLookAtAction", { { "from_variables", read } }, { { "who", Variant() } });
	// The mouse moves after the actions have started, so pointing has to follow it to reach 45.
	point_at(Vector2(40, 40));
	play();
	CHECK_ABOUT(tilted->get("rotation_degrees"), Vector3(45, -90, 0));
	CHECK_ABOUT(steered->get("rotation_degrees"), Vector3(0, 90, 0));
	CHECK(has_finished(at_once));
	CHECK_ABOUT(pointing->get("rotation_degrees"), 45.0);
	CHECK(!has_finished(waiting));
	CHECK_EQ(reports.take(), String());
}

TEST("what goes on follows its variables, stops with its state, and outlasts its node") {
	Reports reports;
	const auto reading = [](const char *setting) {
		Dictionary read;
		read[StringName(setting)] = StringName("value");
		return read;
	};
	Node *fan = owner("Node2D"), *needle = owner("Node2D"), *coin = owner("Node3D"), *ball = owner("CharacterBody3D"),
		 *cloud = owner("Node2D");
	Node *const machines[] = {
		doing("TWRotateAction", { { "from_variables", reading("degrees_per_second") } }, { { "value", 60.0 } }, fan),
		doing("TWRotateToAction", { { "from_variables", reading("angle") }, { "run_mode", 1 } }, { { "value", 60.0 } },
				needle),
		doing("TWTranslateAction", { { "from_variables", reading("speed") } }, { { "value", 60.0 } }, ball),
		doing("TWRotateAction", {}, { { "value", 0.0 } }, coin),
		doing("TWTranslateAction", { { "way", 1 }, { "direction", Vector2(3, 4) }, { "speed", 30 } },
				{ { "value", 0.0 } }, cloud),
	};
	play(10);
	for (Node *running : machines) {
		running->call("set_value", "value", -120.0);
	}
	play(10);
	for (Node *running : machines) {
		running->call("stop");
	}
	// These ten frames must change nothing. Over the first twenty the fan gets 60 / 6 - 120 / 6 =
	// -10 degrees, and the ball goes -10 along its forward, -z, so it ends at z 10. The coin reads
	// no variable and turns at 90 a second to 30. The cloud's 3, 4 is just a direction: 30 a
	// second for a third of a second is 10 pixels, or 6, 8.
	play(10);
	CHECK_ABOUT(fan->get("rotation_degrees"), -10.0);
	CHECK_ABOUT(needle->get("rotation_degrees"), -120.0);
	CHECK_ABOUT(ball->get("position"), Vector3(0, 0, 10));
	CHECK_ABOUT(coin->get("rotation_degrees"), Vector3(0, 30, 0));
	CHECK_ABOUT(cloud->get("position"), Vector2(6, 8));

	doing("TWRotateAction", { { "node_path", coin->get_path() } });
	play(2);
	// This machine is not under the coin, so it lives on with nothing to turn and must not
	// complain over 130 frames.
	memdelete(coin);
	play(130);
	CHECK_EQ(reports.take(), String());
}

TEST("a punch is taken off again, also when its machine and its design are gone") {
	// A single number goes along x for a position, about y for a 3D rotation and to each axis for
	// a scale. In 2D a rotation uses just the x of a vector, so 99 is ignored.
	const struct {
		const char *owner;
		int what;
		Variant amount;
		const char *property;
		Variant kicked;
	} rows[] = {
		{ "Node2D", 0, 5, "position", Vector2(5, 0) },
		{ "RigidBody2D", 1, Vector2(15, 99), "rotation_degrees", 15.0 },
		{ "Node3D", 1, 10, "rotation_degrees", Vector3(0, 10, 0) },
		{ "Node3D", 2, 0.3, "scale", Vector3(1.3, 1.3, 1.3) },
		{ "Control", 2, Vector2(0.3, -0.3), "scale", Vector2(1.3, 0.7) },
	};
	for (const auto &row : rows) {
		for (const bool waits : { false, true }) {
			Node *punched = owner(row.owner);
			const Variant before = punched->get(row.property);
			Node *puncher = doing("TWPunchAction",
					{ { "what", row.what }, { "amount", row.amount }, { "wait_for_end", waits } }, {}, punched);
			CHECK_ABOUT(punched->get(row.property), row.kicked);
			CHECK_EQ(has_finished(puncher), !waits);
			play();
			// Deleting the machine of a waiting punch takes the punch off at once, so no frame is
			// played. One that does not wait runs on without its machine for its 0.5 s, 30 frames,
			// and 35 are given.
			memdelete(puncher);
			play(waits ? 0 : 35);
			CHECK_ABOUT(punched->get(row.property), before);
			memdelete(punched);
		}
	}
	Node *coin = owner("Node2D");
	doing("TWRotateAction", {}, {}, coin);
	doing("TWPunchAction", { { "what", 1 }, { "amount", 40 } }, {}, coin);
	// 90 frames at 90 degrees a second are 135, with nothing left of the 40.
	play(90);
	CHECK_ABOUT(coin->get("rotation_degrees"), 135.0);
}

TEST("a punch shows on a node that is led along a way, and it ends where it would have") {
	const NodePath rails = straight_rails()->get_path();
	const struct {
		const char *kind;
		Properties settings;
		const char *owner;
		int what;
		const char *property;
	} rows[] = {
		{ "TWMoveToAction", { { "to", Vector2(40, 0) }, { "relative", true } }, "Node2D", 0, "position" },
		{ "TWMoveToAction", { { "to", Vector3(4, 0, 0) }, { "update_interval", 0.01 } }, "Node3D", 0, "position" },
		{ "TWScaleToAction", { { "to", 2 }, { "relative", true } }, "Control", 2, "scale" },
		{ "TWRotateToAction", { { "angle", 70 } }, "Node2D", 1, "rotation_degrees" },
		{ "TWRotateToAction", { { "angle", 70 }, { "relative", true } }, "Node2D", 1, "rotation_degrees" },
		{ "TWRotateToAction", { { "turn", 70 }, { "relative", true } }, "Node3D", 1, "rotation_degrees" },
		{ "TWFollowPathAction", { { "path_path", rails }, { "speed", 100 } }, "Node2D", 0, "position" },
	};
	for (const auto &row : rows) {
		// Before the way begins, and shortly before it ends.
		for (const int frame : { 0, 58 }) {
			Node *calm = owner(row.owner);
			Node *punched = owner(row.owner);
			const auto punch = [&] {
				doing("TWPunchAction", { { "what", row.what }, { "amount", 5 }, { "duration", 0.9 } }, {}, punched);
			};
			// Punched first, the node is already out of place when the way reads where it starts,
			// and a relative move must not take that for its start.
			if (frame == 0) {
				punch();
			}
			doing(row.kind, row.settings, {}, calm);
			doing(row.kind, row.settings, {}, punched);
			if (frame > 0) {
				play(frame);
				punch();
			}
			play();
			// The punch must show by more than 1 at once. 65 frames later its 54 are over and so
			// is the way, even when it came 2 frames before the way's end, so the two nodes must
			// agree.
			CHECK(!is_about(punched->get(row.property), calm->get(row.property), 1));
			play(65);
			CHECK_ABOUT(punched->get(row.property), calm->get(row.property));
			memdelete(calm);
			memdelete(punched);
		}
	}
}

TEST("a path is followed past its end as it is told, and measured") {
	Node *rails = straight_rails();
	// 125 pixels in four frames.
	for (const auto &[going, x] : { std::pair(0, 100.0f), std::pair(1, 25.0f), std::pair(2, 75.0f) }) {
		Node *cart = owner("Node2D");
		Node *rider = doing("TWFollowPathAction",
				{ { "path_path", rails->get_path() }, { "speed", 1875 }, { "going", going },
						{ "store_progress_in", "share" } },
				{ { "share", 0.5 } }, cart);
		CHECK_ABOUT(cart->get("position"), Vector2(0, 50));
		play(4);
		CHECK(is_about(cart->get("position"), Vector2(x, 50), 0.1));
		CHECK_ABOUT(value_in(rider, "share"), x / 100);
		CHECK_EQ(has_finished(rider), going == 0);
	}
	// Turned by 90 degrees, the line runs down from 0, 50, so a node at 7, 90 is 40 along it and 7
	// beside it.
	rails->set("rotation_degrees", 90);
	Node *measurer = doing("TWPathProgressAction",
			{ { "path_path", rails->get_path() }, { "store_distance_in", "far" }, { "store_point_in", "point" },
					{ "store_direction_in", "way" }, { "store_off_by_in", "off" } },
			{ { "far", 0.0 }, { "point", Vector2() }, { "way", Vector2() }, { "off", 0.0 } },
			owner("Node2D", { { "position", Vector2(7, 90) } }));
	CHECK_ABOUT(value_in(measurer, "far"), 40.0);
	CHECK_ABOUT(value_in(measurer, "point"), Vector2(0, 90));
	CHECK_ABOUT(value_in(measurer, "way"), Vector2(0, 1));
	CHECK_ABOUT(value_in(measurer, "off"), 7.0);
}

TEST("To Local answers for a small node, and not for a flat one") {
	// Scales of 0.01 and 0.002 make tiny determinants, 0.000001 and 0.000004, that a rough test
	// for zero would take for flat. A Node2D stores a tiny number in place of a scale of 0, so the
	// last row is not exactly flat, yet has to be refused.
	const struct {
		const char *owner;
		Variant scale, answer;
	} rows[] = {
		{ "Node3D", Vector3(0.01, 0.01, 0.01), Vector3(100, 200, 0) },
		{ "Node2D", Vector2(0.002, 0.002), Vector2(500, 1000) },
		{ "Node3D", Vector3(1, 0, 1), Variant() },
		{ "Node2D", Vector2(0, 5), Variant() },
	};
	Reports reports;
	for (const auto &row : rows) {
		Node *measurer = doing("TWToLocalAction", { { "global_point", Vector2(1, 2) }, { "store_in", "spot" } },
				{ { "spot", Variant() } }, owner(row.owner, { { "scale", row.scale } }));
		// A flat node is reported and leaves the variable empty; a small one gives 1 / 0.01 = 100
		// without a report.
		CHECK_EQ(reports.take().contains("has a scale of 0"), row.answer == Variant());
		CHECK_ABOUT(value_in(measurer, "spot"), row.answer);
	}
}
