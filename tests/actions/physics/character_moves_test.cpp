/*
 * Plays the movement actions of a state machine on small scenes and checks what the bodies do.
 * Most tests build a stage, hand a body and its actions to a Mover, play a number of physics
 * frames, and then compare position, velocity and the events sent. Reading the events also empties
 * them, so a check sees what came since the one before. Lengths and vectors go through the stage,
 * which lets one set of numbers serve 2D and 3D. Frame counts stand for time at 60 a second,
 * unless a test sets the rate or the time scale itself.
 */
#include "mover.hpp"

#include "support/kind_tables.hpp"

using namespace side_stage;
using test::play;
using test::resource;

namespace {

// A metre wide and two tall, with its feet at the place.
Node *character(Stage &p_stage, double p_x = 0, double p_y = 0) {
	// The centre goes half the height of 2 above the feet. The further 0.002 leaves a small gap,
	// so the body doesn't begin inside the ground.
	return p_stage.add("CharacterBody", p_x, p_y + 1.002, 1, 2);
}

// The top is at height 0, as a box 1 tall is centred at -0.5. From -5 to 0, for instance, it is 5
// wide, centred at -2.5, with an edge to walk off at 0.
Node *ground(Stage &p_stage, double p_from = -20, double p_to = 20) {
	return p_stage.add("StaticBody", (p_from + p_to) / 2, -0.5, p_to - p_from, 1);
}

// Takes off half of the height 2 that character() gives, so it is right only for bodies of that
// size whose position is their centre.
double feet(const Stage &p_stage, Node *p_body) {
	return p_stage.y(p_body->get("position")) - 1;
}

// At the default speed of 0 the body stays where it is, but the action still applies gravity and
// moves it, which is what settles it on the floor.
Ref<Resource> walk(const Stage &p_stage, double p_speed = 0) {
	return resource("TWMoveCharacterAction", { { "direction", Vector2(1, 0) }, { "speed", p_stage.length(p_speed) } });
}

// The settings go on after the usual ones, so a test can override a usual value as well as add to
// them.
Ref<Resource> action(const char *p_class, const test::Properties &p_usual, const test::Properties &p_settings) {
	const Ref<Resource> made = resource(p_class, p_usual);
	test::with(made.ptr(), p_settings);
	return made;
}

// The wait for the floor is 0 here, so a jump that isn't allowed is refused in the very frame it
// is tried.
Ref<Resource> jump(const Stage &p_stage, const test::Properties &p_settings = {}) {
	return action("TWJumpAction",
			{ { "height", p_stage.length(2) }, { "waits_to_land_for", 0.0 }, { "jumped_event", "jumped" },
					{ "refused_event", "refused" } },
			p_settings);
}

// Way 2 goes along the given direction. The duration is left to the action's default, which a test
// can replace through the settings.
Ref<Resource> dash(const Stage &p_stage, const test::Properties &p_settings = {}) {
	return action("TWDashAction",
			{ { "way", 2 }, { "direction", Vector2(1, 0) }, { "distance", p_stage.length(4) },
					{ "dashed_event", "dashed" }, { "refused_event", "refused" } },
			p_settings);
}

Ref<Resource> gravity(int p_change, const test::Properties &p_settings = {}) {
	return action("TWSetGravityAction", { { "change", p_change } }, p_settings);
}

// These are passed as plain numbers in the action's "change", so their order has to match the
// action's own: 0 scales and 3 flips.
enum { SCALE, UPSIDE_DOWN, RIGHT_WAY_UP, FLIP };

} // namespace

// Settings that a row leaves out come from the action's defaults, and these show in the text: an
// untouched dash reads 4 long. Changing such a default changes the caption expected here. Where a
// variable is named, its name stands in place of the number.
TEST("Character moves read as what they do") {
	test::expect_captions({
			{ "TWJumpAction", { { "off_walls", true } }, "Jump 2 high, off walls too" },
			{ "TWJumpAction", { { "height_variable", "spring" } }, "Jump spring high" },
			{ "TWDashAction", {}, "Dash 4 the way it is going" },
			{ "TWDashAction", { { "way", 1 }, { "distance_variable", "reach" } }, "Dash reach ahead" },
			{ "TWDashAction", { { "way", 2 } }, "Dash 4 along a direction" },
			{ "TWDashAction", { { "way", 3 }, { "toward_path", NodePath("../../Foe") } }, "Dash 4 at Foe" },
			{ "TWCrouchAction", {}, "Crouch to 1 tall" },
			{ "TWStepUpAction", {}, "Step up onto anything 0.3 or lower" },
			{ "TWLedgeGrabAction", {}, "Climb a ledge up to 1.2 higher" },
			{ "TWWallClingAction", {}, "Cling to walls, sliding 1.5" },
			{ "TWWallClingAction", { { "slide_speed", 0.0 }, { "only_while_held", "grip" } },
					"Cling to walls while grip is held" },
			{ "TWSwingAction", {}, "Swing from (pick one)" },
			{ "TWSwingAction",
					{ { "point_variable", "anchor" }, { "rope_length_variable", "rope" }, { "stiff", true } },
					"Swing from [anchor] on a pole [rope] long" },
			{ "TWSwingAction", { { "point_variable", "ring" }, { "rope_length", 3.0 }, { "climb_speed", 1.0 } },
					"Swing from [ring] on a rope 3 long, climbing the rope" },
			{ "TWSwimAction", {}, "Swim in the water" },
			{ "TWDriveAction", {}, "Drive at up to 20" },
			{ "TWSetGravityAction", {}, "Flip gravity for Self" },
			{ "TWSetGravityAction", { { "change", 0 }, { "strength", 0.5 }, { "reset_on_exit", true } },
					"Gravity for Self at 0.5 times usual, until the state ends" },
	});
}

// A row holds the action, its settings and the text to look for, then optionally the class of the
// owner. Without a class the owner is a plain Node, as the first row's text says. Several texts
// stop in the middle of a sentence, so they are only a part of the warning.
TEST("Character moves say what they can't work on") {
	const NodePath gone("../Gone");
	test::expect_warnings({
			{ "TWJumpAction", {}, "Jump on Machine: Owner is a Node, not a character body, so nothing jumps." },
			{ "TWJumpAction", { { "body_path", gone } }, "Jump on Machine: there is no node at Gone, so" },
			{ "TWDashAction", {}, "Dash on Machine: Owner is not a character body", "RigidBody3D" },
			{ "TWDashAction", {},
					"Dash on Machine: there is nowhere to dash. It is set to go the way it is moving, and",
					"CharacterBody2D" },
			{ "TWDashAction", { { "way", 3 } }, "Dash on Machine: there is nowhere to dash. It is set to go at a node",
					"CharacterBody3D" },
			{ "TWCrouchAction", {}, "Crouch on Machine: Owner has no CollisionShape", "CharacterBody2D" },
			{ "TWCrouchAction", { { "shape_path", NodePath("..") } },
					"Crouch on Machine: Owner's shape has no height" },
			{ "TWStepUpAction", { { "body_path", gone } }, "Step Up on Machine: nothing is not a character body" },
			{ "TWLedgeGrabAction", {}, "Ledge Grab on Machine: Owner is not a character body" },
			{ "TWWallClingAction", {}, "Wall Cling on Machine: Owner is not a character body" },
			{ "TWSwingAction", {}, "Swing on Machine: Owner is not a character body", "Node", {}, false },
			{ "TWSwingAction", { { "point_variable", "ring" }, { "point_path", NodePath("..") } },
					"Swing on Machine: there is no point, so", "CharacterBody3D", { { "ring", 3 } }, false },
			{ "TWSwingAction", { { "point_path", NodePath(".") } }, "Swing on Machine: Machine is not a 2D node with",
					"CharacterBody2D", {}, false },
			{ "TWSwimAction", {}, "Swim on Machine: Owner is not a character body" },
			{ "TWSwimAction", {}, "Swim on Machine: Water is not an Area", "CharacterBody3D" },
			{ "TWDriveAction", { { "body_path", gone } }, "Drive on Machine: there is no vehicle at Body" },
			{ "TWDriveAction", {}, "Drive on Machine: Owner is a RigidBody3D, and Drive drives", "RigidBody3D" },
			{ "TWSetGravityAction", { { "node_path", gone } }, "Set Gravity on Machine: Node points at nothing" },
			{ "TWSetGravityAction", { { "reset_on_exit", true } }, "Set Gravity: Owner is not a character or physics" },
	});
}

TEST("A jump is as high as it says, whatever the frame rate, the gravity and the float at its top") {
	// One row changes one thing against the plain case at 60 frames a second: the rate, the walk's
	// own gravity together with its float, or the body's weight. The height to reach stays 2 in
	// each.
	const struct {
		int rate;
		double walk_gravity, floats, weight;
	} jumps[] = { { 30, 0, 1, 1 }, { 60, 0, 1, 1 }, { 120, 0, 1, 1 }, { 60, 20, 0.5, 1 }, { 60, 0, 1, 0.5 } };
	in_both([&](Stage &stage) {
		ground(stage);
		for (const auto &[rate, walk_gravity, floats, weight] : jumps) {
			Engine::get_singleton()->set_physics_ticks_per_second(rate);
			Node *body = character(stage);
			body->set_meta("tarnwick_gravity_scale", weight);
			const Ref<Resource> walking = walk(stage);
			test::with(walking.ptr(), { { "gravity", stage.length(walk_gravity) }, { "floats_at_the_top", floats } });
			Mover mover(body);
			mover.does(walking);
			// Gives the body time to settle, as the jump is only allowed from the floor.
			play(12);
			// Each of them ends in the motion step, and the body moves once.
			mover.does(walking, jump(stage), resource("TWStepUpAction"), walking->duplicate());
			double highest = 0, fastest = 0;
			for (int frame = 0; frame < 70; frame++) {
				play();
				highest = MAX(highest, feet(stage, body));
				fastest = MAX(fastest, stage.y(body->get("velocity")));
			}
			// Movement goes in whole frames, so the top can be off by what the body covers in one
			// frame at its fastest. At 60 frames and the usual gravity that is about 6.26 / 60, or
			// 0.1.
			CHECK_NEAR(highest, 2, fastest / rate);
			CHECK_EQ(mover.events(), String("jumped"));
			// The jump is the second of the actions, so its index is 1.
			CHECK(mover.is_finished(1));
			memdelete(body);
		}
	});

	const Ref<Resource> statics = resource("TWJumpAction");
	// Without a float, 2 high at 9.8 takes sqrt(2 * 9.8 * 2) = 6.261. Half the gravity near the
	// top adds some height, so a launch at 6.086 is enough. A jump of 0.05 is so low that it
	// floats the whole way, which makes it sqrt(2 * 4.9 * 0.05) = 0.7.
	CHECK_NEAR(statics->call("launch_speed", 9.8, 2, 0.5), 6.086, 0.001);
	CHECK_NEAR(statics->call("launch_speed", 9.8, 0.05, 0.5), 0.7, 0.001);
	// Gravity that doesn't pull down gives no height to solve for, and the answer is 0 instead of
	// the root of a negative number.
	CHECK_NEAR(statics->call("launch_speed", -9.8, 2, 1), 0, 0);
}

TEST("A jump is allowed for a moment after a ledge, and only once") {
	in_both([](Stage &stage) {
		ground(stage, -5, 0);
		// The frames from the last one that began on the floor to the try.
		for (const int late : { 6, 7 }) {
			Node *body = character(stage);
			Mover mover(body);
			mover.does(walk(stage, 3));
			play(5);
			// The body begins above the edge at 0 and is 1 wide, so the floor holds it until its
			// centre is about 0.5 past the edge.
			while (body->call("is_on_floor")) {
				play();
			}
			play(late - 1);
			mover.does(jump(stage));
			play();
			// The sixth frame, 0.1 seconds, is still within the allowance and the seventh is not.
			// This pins the limit to a single frame, so a change in how the frames are counted
			// shows up here.
			CHECK_EQ(mover.events(), String(late == 6 ? "jumped" : "refused"));
			memdelete(body);
		}

		Node *body = character(stage, -2);
		Mover mover(body);
		mover.does(walk(stage));
		play(5);
		// The second try comes one frame after the first, well within the moment allowed after
		// leaving a floor. It must be refused all the same, as the first jump has used that moment
		// up.
		for (const char *outcome : { "jumped", "refused" }) {
			mover.does(jump(stage));
			play();
			CHECK_EQ(mover.events(), String(outcome));
		}
		CHECK(mover.is_finished());
		// In the air this jump works only because the floor isn't asked for. At full height it
		// would leave at about 6.26, so a speed below 3 right after it shows that it was cut
		// short.
		mover.does(jump(stage, { { "only_from_the_floor", false }, { "cut_short_input", "ui_accept" } }));
		play();
		CHECK_EQ(mover.events(), String("jumped"));
		// Nobody holds the button.
		CHECK(stage.y(body->get("velocity")) < 3);
		// 0.11 seconds are 6.6 frames. The try is still open after seven frames, with no event
		// sent, and is refused in the eighth, while the body is in the air throughout.
		mover.does(jump(stage, { { "waits_to_land_for", 0.11 } }));
		play(7);
		CHECK_EQ(mover.events(), String());
		play();
		CHECK_EQ(mover.events(), String("refused"));
	});
}

TEST("A dash covers its distance and stops, or keeps its speed when it is broken off") {
	in_both([](Stage &stage) {
		// The time is rounded up to whole frames: 0.2 seconds are 12, 0.21 are 12.6 and so 13, and
		// 0 still takes one. The distance must come out at 4 in each case, also when the last
		// frame is only partly used.
		const std::pair<double, int> dashes[] = { { 0.2, 12 }, { 0.21, 13 }, { 0.0, 1 } };
		for (const auto &[seconds, frames] : dashes) {
			Node *body = character(stage);
			Mover mover(body);
			mover.does(dash(stage, { { "seconds", seconds } }));
			play(frames - 1);
			CHECK(!mover.is_finished());
			play();
			CHECK(mover.is_finished());
			// A few frames more show that the body stays where the dash ended. There is no ground
			// here, so the unchanged height also shows that gravity was held off.
			play(3);
			CHECK_NEAR(stage.x(body->get("position")), 4, 0.001);
			CHECK_NEAR(feet(stage, body), 0, 0.01);
			CHECK_EQ(body->get("velocity"), stage.vector(0, 0));
			CHECK_EQ(mover.events(), String("dashed"));
			memdelete(body);
		}
		Node *body = character(stage);
		body->set("velocity", stage.vector(0, 5));
		Mover mover(body);
		mover.does(dash(stage, { { "ignores_gravity", false } }));
		play(6);
		mover.stop();
		// Broken off halfway, the body keeps the dash's own speed of 4 / 0.2 = 20. The upward 5 it
		// had before is gone: with gravity let in, six frames from 0 give -9.8 * 6 / 60 = -0.98.
		CHECK_NEAR(stage.x(body->get("velocity")), 20, 0.001);
		CHECK_NEAR(stage.y(body->get("velocity")), -0.98, 0.001);
	});
}

TEST("A dash finds its way as the body is seen") {
	test::in_tree(test::node("Node3D", "Perch", { { "position", Vector3(0, 9, 2) } }));
	// The type of the velocity decides whether the body is 2D or 3D. In 3D the height is dropped
	// unless the body is side-on, so the perch at (0, 9, 2) gives (0, 0, 1). A 2D direction (3, 4)
	// becomes (0.6, 0, 0.8) on the ground, but (0.6, -0.8, 0) side-on, where 2D's downward y turns
	// into height. A side-on 2D body dashes along x when it follows its movement.
	const struct {
		int line;
		Variant velocity;
		bool side_on;
		int way;
		Variant direction, goes;
	} dashes[] = {
		{ __LINE__, Vector2(3, 4), false, 0, {}, Vector2(0.6, 0.8) },
		{ __LINE__, Vector2(3, 4), true, 0, {}, Vector2(1, 0) },
		{ __LINE__, Vector3(0, -9, 2), false, 0, {}, Vector3(0, 0, 1) },
		{ __LINE__, Vector2(), true, 1, {}, Vector2(1, 0) },
		{ __LINE__, Vector3(), false, 1, {}, Vector3(0, 0, -1) },
		{ __LINE__, Vector2(), false, 2, Vector3(0, 2, 7), Vector2(0, 1) },
		{ __LINE__, Vector3(), false, 2, Vector2(3, 4), Vector3(0.6, 0, 0.8) },
		{ __LINE__, Vector3(), true, 2, Vector2(3, 4), Vector3(0.6, -0.8, 0) },
		{ __LINE__, Vector3(), false, 3, {}, Vector3(0, 0, 1) },
	};
	for (const auto &[line, velocity, side_on, way, direction, goes] : dashes) {
		Node *body = test::in_tree(body_of(velocity));
		body->set("velocity", velocity);
		if (side_on) {
			body->set_meta("tarnwick_side_on", true);
		}
		// A distance of 1 in 1 second makes the speed 1, so the velocity can be compared with the
		// expected direction as it is.
		test::doing("TWDashAction",
				{ { "way", way }, { "direction", direction }, { "toward_path", NodePath("../../Perch") },
						{ "distance", 1.0 }, { "seconds", 1.0 } },
				{}, body);
		play();
		const Variant went = body->get("velocity");
		// The comparison needs the concrete vector type, as converting a 3D velocity to 2D would
		// lose an axis and hide an error.
		if (goes.get_type() == Variant::VECTOR2 ? !Vector2(went).is_equal_approx(goes)
												: !Vector3(went).is_equal_approx(goes)) {
			// Reports the line of the table row, since a failure reported from here would look the
			// same for every row.
			test::fail(__FILE__, line, vformat("it goes %s", went));
		}
		memdelete(body);
	}
}

TEST("The wait between dashes, and for the floor, outlasts the state") {
	Stage stage{ 3 };
	ground(stage);
	Node *body = character(stage, 0, 1);
	Mover mover(body);
	// Leaves the dash's state for a walk and tries the dash in the last of the given frames. The
	// same resource is passed again and again, so that what has to outlast the state can be seen.
	const auto after = [&](int frames, const Ref<Resource> &dashing) {
		mover.does(walk(stage));
		play(frames - 1);
		mover.does(dashing);
		play();
		return mover.events();
	};
	const Ref<Resource> once = dash(stage, { { "one_until_it_lands", true } });
	// The body begins 1 above the ground and needs about 27 frames to fall. It is still in the air
	// at the second try, and has landed well before the third, 40 frames on.
	CHECK_EQ(after(2, once), String("dashed"));
	CHECK_EQ(after(5, once), String("refused"));
	CHECK_EQ(after(40, once), String("dashed"));

	const Ref<Resource> slow = dash(stage, { { "wait_between", 1.0 } });
	CHECK_EQ(after(2, slow), String("dashed"));
	// The wait is counted from the dash that worked: 58 frames and then 2 more make the 60 of one
	// second. The refused try in between doesn't start it anew.
	CHECK_EQ(after(58, slow), String("refused"));
	CHECK_EQ(after(2, slow), String("dashed"));
	// At half the time scale a frame counts for half as much, so one second takes 120 frames.
	// After 100 it is too early, and 20 later the wait is over.
	Engine::get_singleton()->set_time_scale(0.5);
	CHECK_EQ(after(100, slow), String("refused"));
	CHECK_EQ(after(20, slow), String("dashed"));

	// No time passes for a body that is disabled, but it does again once it isn't.
	const Ref<Resource> moved = dash(stage, { { "wait_between", 1.0 } });
	body->set("process_mode", Node::PROCESS_MODE_DISABLED);
	mover.does(moved);
	// Lets the machine run on although the body is disabled, so the dash can begin at all. The
	// resource is a new one, so no wait is left over from the dashes above.
	mover.machine()->set("process_mode", Node::PROCESS_MODE_ALWAYS);
	play();
	CHECK_EQ(mover.events(), String("dashed"));
	body->set("process_mode", Node::PROCESS_MODE_INHERIT);
	CHECK_EQ(after(200, moved), String("dashed"));
}

TEST("A crouch shortens one body from above, and stands it up when there is room or the state is left") {
	in_both([](Stage &stage) {
		test::Reports reports;
		ground(stage);
		Node *body = character(stage);
		Node *shape = body->get_child(0);
		const Ref<Resource> standing = shape->get("shape");
		// Up is negative in 2D, so reading a size as a height can turn its sign.
		const auto height = [&](const Ref<Resource> &of) { return std::abs(stage.y(of->get("size"))); };
		// Standing means having the very same shape resource back, not just one of equal height,
		// and at its old place.
		const auto stands = [&] {
			return shape->get("shape") == Variant(standing) && shape->get("position") == stage.vector(0, 0);
		};
		const Ref<Resource> crouch = resource("TWCrouchAction",
				{ { "crouched_height", stage.length(1) }, { "stays_while_held", "ui_down" },
						{ "room_above_event", "room" }, { "no_room_above_event", "roof" },
						{ "stood_up_event", "up" } });
		Mover mover(body);
		hold("ui_down");
		mover.does(crouch);
		play(4);
		CHECK_NEAR(height(shape->get("shape")), 1, 0.001);
		// The standing shape keeps its height of 2, so the crouch works on a shape of its own.
		// Other bodies could share the resource and would shrink with it.
		CHECK_NEAR(height(standing), 2, 0.001);
		// From 2 to 1 tall, the centre has to drop by half the difference, 0.5, or the feet would
		// leave the floor.
		CHECK_NEAR(stage.y(shape->get("position")), -0.5, 0.001);
		// Reaches from 1.2 to 2.2, which clears the crouched top at 1 but not the standing one at
		// 2.
		Node *roof = stage.add("StaticBody", 0, 1.7, 4, 1);
		hold("ui_down", false);
		play(4);
		CHECK_EQ(mover.events(), String("room roof"));
		CHECK(!stands());
		memdelete(roof);
		play(4);
		CHECK_EQ(mover.events(), String("room up"));
		CHECK(stands());

		hold("ui_down");
		mover.does(crouch);
		play(2);
		stage.add("StaticBody", 0, 1.7, 4, 1);
		// The path changes while the body is crouched. Leaving the state must still restore the
		// shape that was shortened, not look one up again.
		crouch->set("shape_path", NodePath("../Another"));
		mover.machine()->call("stop");
		play(1);
		CHECK(stands());
		// Leaving the state stands the body up even without room, and it says so in a report.
		CHECK(reports.take().contains("stood up with something overhead"));

		// A height equal to the standing one shortens nothing, so the shape is left alone and the
		// action reports it.
		mover.does(resource("TWCrouchAction", { { "crouched_height", stage.length(2) } }));
		play(2);
		CHECK(reports.take().contains("which is no shorter"));
		CHECK(stands());
	});
}

TEST("A step is climbed at walking speed, and a wall is not") {
	in_both([](Stage &stage) {
		ground(stage);
		const struct {
			double high, tallest;
			bool climbs;
		} steps[] = { { 0.2, 0.3, true }, { 0.4, 0.3, false }, { 0.2, 0, false } };
		for (const auto &[high, tallest, climbs] : steps) {
			Node *step = stage.add("StaticBody", 6, high / 2, 10, high);
			Node *body = character(stage);
			body->set("velocity", stage.vector(2, 0));
			// It would take long to get going again.
			const Ref<Resource> walking = walk(stage, 2);
			// At 0.1 it would take 20 seconds to reach 2 again, so a step that cost the body its
			// speed would show in the last check.
			walking->set("acceleration", stage.length(0.1));
			Mover mover(body);
			mover.does(resource("TWStepUpAction",
							   { { "tallest_step", stage.length(tallest) }, { "stepped_event", "stepped" } }),
					walking);
			play(40);
			CHECK_EQ(mover.events(), String(climbs ? "stepped" : ""));
			CHECK_NEAR(feet(stage, body), climbs ? high : 0, 0.01);
			CHECK_NEAR(stage.x(body->get("velocity")), climbs ? 2 : 0, 0.05);
			memdelete(body);
			memdelete(step);
		}
	});
}

TEST("A ledge within reach is climbed straight up and then across") {
	in_both([](Stage &stage) {
		ground(stage);
		// Covers 1 to 5 with its top at 1, so a body 1 wide comes to rest against it with its
		// centre at 0.5.
		stage.add("StaticBody", 3, 0.5, 4, 1);
		Node *body = character(stage);
		Mover mover(body);
		const auto grab = [&](int walks_for, double reach) {
			mover.does(walk(stage, 3));
			play(walks_for);
			mover.does(resource("TWLedgeGrabAction",
					{ { "reach_up", stage.length(reach) }, { "over_the_edge", stage.length(0.8) }, { "seconds", 0.5 },
							{ "grabbed_event", "grabbed" }, { "no_ledge_event", "none" } }));
			play();
			return mover.events();
		};
		// In turn: after three frames the wall is still out of reach, then the ledge at 1 is
		// higher than 0.9, then a negative reach finds nothing. Only the last try, against the
		// wall with 1.2 to spare, takes hold.
		CHECK_EQ(grab(3, 1.2), String("none"));
		CHECK(mover.is_finished());
		CHECK_EQ(grab(20, 0.9), String("none"));
		CHECK_EQ(grab(3, -2), String("none"));
		CHECK_EQ(grab(3, 1.2), String("grabbed"));
		// With the frame played in grab() this is 15 frames, half of the 0.5 seconds. The first
		// half goes straight up, so the feet are at 1 while x is still 0.5. Moving across sooner
		// would run into the ledge.
		play(14);
		CHECK_NEAR(stage.x(body->get("position")), 0.5, 0.01);
		CHECK_NEAR(feet(stage, body), 1, 0.01);
		CHECK(!mover.is_finished());
		play(16);
		// The second half carries it 0.8 across, from 0.5 to 1.3, and leaves it standing on the
		// ledge.
		CHECK_NEAR(stage.x(body->get("position")), 1.3, 0.01);
		CHECK(mover.is_finished());
		CHECK(bool(body->call("is_on_floor")));
	});
}

TEST("A body clings to a wall until it tires or lets go") {
	in_both([](Stage &stage) {
		// The face of the wall is at 0.51, a hundredth from the body's side, and it is tall enough
		// that the slide doesn't run off its end.
		stage.add("StaticBody", 1.01, 0, 1, 100);
		for (const double slides : { 0.0, 1.5 }) {
			Node *body = character(stage);
			body->set("velocity", stage.vector(0, -10));
			Mover mover(body);
			hold("ui_accept");
			mover.does(walk(stage, 3),
					resource("TWWallClingAction",
							{ { "slide_speed", stage.length(slides) }, { "only_while_held", "ui_accept" },
									{ "lets_go_after", 0.75 }, { "clinging_event", "on" },
									{ "let_go_event", "off" } }));
			play(5);
			const double caught_at = feet(stage, body);
			play(30);
			// 30 frames are half a second, so a slide of 1.5 goes down 0.75. The earlier five
			// frames leave out the catching of the fall at 10.
			CHECK_NEAR(caught_at - feet(stage, body), slides / 2, 0.01);
			CHECK_EQ(mover.events(), String("on"));
			// That makes 65 frames, past the 45 that 0.75 seconds allow. A fall faster than 2
			// can't be the slide at 1.5, so the body has really let go.
			play(30);
			CHECK_EQ(mover.events(), String("off"));
			CHECK(stage.y(body->get("velocity")) < -2);
			// Letting go of the button for a frame ends the tiredness, and the next press clings
			// afresh.
			hold("ui_accept", false);
			play();
			hold("ui_accept");
			play();
			CHECK_EQ(mover.events(), String("on"));
			memdelete(body);
		}
	});
}

TEST("A swing keeps its length and its height, and lets go with the speed it has") {
	in_both([](Stage &stage) {
		Node *ring = test::in_tree(body_of(stage.vector(0, 0), "Node"), stage.root);
		ring->set_name("Ring");
		Node *line = test::in_tree(test::node("Line2D", "Rope"), stage.root);
		Node *body = stage.add("CharacterBody", 0, 0, 1, 1);
		Mover mover(body);
		const auto swing = [&](double x, double y, const test::Properties &settings) {
			// The last swing has to let go before the body is placed, or the old rope would still
			// act on the new position and speed.
			mover.stop();
			test::with(body, { { "position", stage.vector(x, y) }, { "velocity", stage.vector(0, 0) } });
			mover.does(action("TWSwingAction",
					{ { "point_path", NodePath("../../Ring") }, { "rope_line_path", NodePath("../../Rope") },
							{ "slows_down", 0.0 }, { "pump", stage.length(3) } },
					settings));
		};
		const auto out = [&] { return std::hypot(stage.x(body->get("position")), stage.y(body->get("position"))); };
		// Half a swing on a rope of 5 takes about 2.3 seconds, so 170 frames take in the far end
		// of the first one.
		const auto furthest_right = [&] {
			double furthest = 0;
			for (int frame = 0; frame < 170; frame++) {
				play();
				furthest = MAX(furthest, stage.x(body->get("position")));
			}
			return furthest;
		};
		swing(-3, -4, {});
		// With nothing slowing it, the body rises to the height it began at, so from -3 it gets to
		// 3. The distance from the ring stays 5, the root of 9 + 16.
		CHECK_NEAR(furthest_right(), 3, 0.1);
		CHECK_NEAR(out(), 5, 0.01);
		// A Line2D can only draw a rope in 2D, with one point at each end. In 3D it gets none.
		CHECK_EQ(PackedVector2Array(line->get("points")).size(), stage.dimensions == 2 ? 2 : 0);
		swing(-3, -4, { { "direction", Vector2(1, 0) } });
		CHECK(furthest_right() > 4);

		// Past the bottom, a metre below where it began.
		swing(-3, -4, {});
		play(70);
		CHECK(!mover.is_finished());
		mover.stop();
		// All the height lost has become speed: one metre at 9.8 gives sqrt(2 * 9.8 * 1), about
		// 4.43.
		CHECK_NEAR(stage.x(body->get("velocity")), std::sqrt(2 * 9.8), 0.1);
		CHECK(PackedVector2Array(line->get("points")).is_empty());

		// A slack rope lets it fall until it catches, a pole doesn't.
		swing(0, -1, { { "rope_length", stage.length(3) } });
		play(10);
		// Ten frames of free fall are about 0.14, so it is near 1.14. Falling the full 2 metres to
		// the rope's end takes some 38 frames, fewer than the 60 played by the second check.
		CHECK(out() < 1.2);
		play(50);
		CHECK_NEAR(out(), 3, 0.01);
		swing(0, -1, { { "rope_length", stage.length(3) }, { "stiff", true } });
		play(3);
		CHECK_NEAR(out(), 3, 0.01);

		swing(0, -3,
				{ { "direction", Vector2(0, -1) }, { "climb_speed", stage.length(2) }, { "shortest", stage.length(2) },
						{ "pump", 0.0 } });
		play(60);
		// At 2 a second for 60 frames it would climb from 3 to 1, but the shortest length stops it
		// at 2. In 3D the same direction doesn't climb, so the rope stays 3 long.
		CHECK_NEAR(out(), stage.dimensions == 2 ? 2 : 3, 0.02);
	});
}

TEST("A swimmer is weightless in the water, and has the weight it was given meanwhile on land") {
	in_both([](Stage &stage) {
		Node *pool = stage.add("Area", 0, 0, 10, 10);
		pool->set_name("Pool");
		Node *body = character(stage);
		body->set("collision_layer", 2);
		body->set_meta("tarnwick_gravity_scale", 0.5);
		const auto pull = [&] { return double(body->get_meta("tarnwick_gravity_scale", 1.0)); };
		const Ref<Resource> swim = resource("TWSwimAction",
				{ { "water_path", NodePath("../../Pool") }, { "up_input", "ui_up" }, { "down_input", "ui_down" },
						{ "settles_at", stage.length(0.4) }, { "swim_speed", stage.length(2) },
						{ "entered_event", "in" }, { "left_event", "out" } });
		// Two machines act on one body, so the swimming and the spell can begin and end in either
		// order.
		Mover swimmer(body), spell(body);
		const auto speed_with = [&](const char *input) {
			hold(input);
			play();
			return stage.y(body->get("velocity"));
		};
		const auto put_at = [&](double x) {
			// An area learns of a body in a later physics step, so the move takes a few frames to
			// be noticed.
			body->set("position", stage.vector(x, 0));
			play(4);
		};
		swimmer.does(swim);
		play(5);
		// The body is on layer 2, which the area didn't look at. The action adds that bit to the
		// mask of 1, which makes 3.
		CHECK_EQ(pool->get("collision_mask"), Variant(3));
		CHECK_EQ(pull(), 0.0);
		CHECK_NEAR(stage.y(body->get("velocity")), -0.4, 0.001);
		CHECK_NEAR(speed_with("ui_down"), -2, 0.001);
		// Down is still held from the line before, so this also shows that up wins over down.
		CHECK_NEAR(speed_with("ui_up"), 2, 0.001);
		hold("ui_down", false);
		hold("ui_up", false);

		spell.does(gravity(SCALE, { { "strength", 3.0 }, { "reset_on_exit", true } }));
		play();
		// A weight given in the water is only kept for later: the body stays weightless, gets the
		// 3 on land, and goes back to 0.5 when the spell ends.
		CHECK_EQ(pull(), 0.0);
		put_at(20);
		CHECK_EQ(pull(), 3.0);
		spell.stop();
		CHECK_EQ(pull(), 0.5);

		spell.does(gravity(SCALE, { { "strength", 3.0 }, { "reset_on_exit", true } }));
		put_at(0);
		spell.stop();
		// The other order: the spell ends while the body swims, so ending it mustn't bring the
		// weight back in the water. When the swimming stops, it is the first 0.5 that returns, not
		// the 3.
		CHECK_EQ(pull(), 0.0);
		swimmer.stop();
		CHECK_EQ(pull(), 0.5);
		// The note of the weight to give back is taken off the body too, or the next swim could
		// start from an old one.
		CHECK(!body->has_meta(swim->call("was_gravity")));
		CHECK_EQ(swimmer.events(), String("in out in"));
	});
}

TEST("Gravity is scaled and turned for rigid bodies and characters, and put back") {
	in_both([](Stage &stage) {
		// The strength is -2, but scaling uses only its size and keeps the body's own sign: -1
		// gives -2 and 1 gives 2. Upside down and right way up set the sign whatever it was. A
		// change of 9 is none of the choices and leaves the body as it is.
		const struct {
			double before;
			int change;
			double after;
		} changes[] = { { -1, SCALE, -2 }, { 1, SCALE, 2 }, { 3, UPSIDE_DOWN, -3 }, { -3, UPSIDE_DOWN, -3 },
			{ -3, RIGHT_WAY_UP, 3 }, { -3, FLIP, 3 }, { 3, 9, 3 } };
		Node *crate = stage.add("RigidBody", 10, 0, 1, 1);
		Mover on_crate(crate);
		for (const auto &[before, change, after] : changes) {
			test::with(crate, { { "gravity_scale", before }, { "sleeping", true } });
			on_crate.does(gravity(change, { { "strength", -2.0 }, { "reset_on_exit", true } }));
			CHECK_EQ(crate->get("gravity_scale"), Variant(after));
			// A sleeping body wouldn't notice its new gravity, so it is woken, but only when the
			// value really changes.
			CHECK_EQ(crate->get("sleeping"), Variant(after == before));
			on_crate.stop();
			CHECK_EQ(crate->get("gravity_scale"), Variant(before));
		}

		Node *body = character(stage);
		body->set("velocity", stage.vector(1, -5));
		// It is the right way up already, so not even its speed may change.
		gravity(RIGHT_WAY_UP)->call("apply", body);
		CHECK_EQ(body->get("velocity"), stage.vector(1, -5));
		Mover mover(body);
		mover.does(gravity(FLIP, { { "reset_on_exit", true } }),
				gravity(SCALE, { { "strength", 2.0 }, { "reset_on_exit", true } }), walk(stage));
		play(30);
		// The flip drops the fall of 5. From 0, twice 9.8 for half a second gives 9.8 upward; had
		// the fall been kept, it would be 4.8.
		CHECK_NEAR(stage.y(body->get("velocity")), 9.8, 0.01);
		mover.stop();
		CHECK(stage.y(body->get("up_direction")) > 0);
		// The body had no scale of its own before, so the entry is removed, not set to 1.
		CHECK(!body->has_meta("tarnwick_gravity_scale"));
	});

	// A mirrored body's scale has other signs once it has moved.
	for (const bool turns_picture : { true, false }) {
		Node *body = test::in_tree(test::node("CharacterBody2D", "Body", { { "scale", Vector2(-1, 1) } }));
		// Reads the transform's own axis, as the scale taken from it can't tell a mirrored body
		// from a turned one.
		const auto its_down = [&] { return Transform2D(body->get("transform")).columns[1].y; };
		Mover mover(body);
		mover.does(gravity(FLIP, { { "reset_on_exit", true }, { "turn_picture", turns_picture } }),
				resource("TWMoveCharacterAction"));
		play(3);
		CHECK_NEAR(its_down(), turns_picture ? -1 : 1, 0.001);
		mover.stop();
		CHECK_NEAR(its_down(), 1, 0.001);
	}
}

TEST("Whoever hears a move's event may free the body") {
	Stage stage{ 3 };
	stage.add("StaticBody", 1.01, 0, 1, 1);
	stage.add("Area", 0, 0, 10, 10)->set_name("Pool");
	const std::pair<const char *, const char *> events[] = { { "TWJumpAction", "jumped_event" },
		{ "TWDashAction", "dashed_event" }, { "TWCrouchAction", "room_above_event" },
		{ "TWLedgeGrabAction", "grabbed_event" }, { "TWWallClingAction", "clinging_event" },
		{ "TWSwimAction", "entered_event" } };
	test::Reports reports;
	for (const auto &[kind, setting] : events) {
		Node *body = character(stage);
		body->set_name("Hero");
		// The push closes the gap of 0.01 to the wall, as the climb and the cling need a wall that
		// is touched.
		test::with(body, { { "velocity", Vector3(3, 0, 0) } })->call("move_and_slide");
		const Variant mortal = body;
		// The machine sits on the stage's root and finds the body by its path, so it lives on when
		// the body is freed.
		Mover mover(stage.root);
		mover.does(resource(kind,
				{ { "body_path", NodePath("../Hero") }, { setting, "heard" }, { "only_from_the_floor", false },
						{ "way", 1 }, { "water_path", NodePath("../Pool") } }));
		mover.machine()->connect("event_sent", test::callable([&](const Array &) {
			memdelete(body);
			return Variant();
		}));
		play(5);
		// The variant knows the object by its id, so it can tell that it is gone without touching
		// it. Stopping here matters, as the next round adds another Hero.
		REQUIRE(!mortal.get_validated_object());
	}
}

TEST("A dash or a climb ends when its body is taken out of the scene") {
	in_both([](Stage &stage) {
		stage.add("StaticBody", 1.01, 0, 1, 1);
		for (const char *kind : { "TWDashAction", "TWLedgeGrabAction" }) {
			Node *body = character(stage);
			test::with(body, { { "velocity", stage.vector(3, 0) } })->call("move_and_slide");
			body->set_name("Hero");
			const Ref<Resource> move = resource(
					kind, { { "way", 1 }, { "reach_up", stage.length(1.2) }, { "over_the_edge", stage.length(0.6) } });
			const Ref<Resource> state = test::state("Only", {}, { { "actions", Array::make(move) } });
			Node *machine = test::machine(test::design(Array::make(state)));
			// The machine is the body's neighbour, not its child, so it keeps running when the
			// body leaves the tree and has to notice that by itself.
			machine->set("target_path", NodePath("../Hero"));
			test::in_tree(machine, stage.root);
			play(3);
			CHECK(!machine->call("is_finished", 0));
			stage.root->remove_child(body);
			play();
			CHECK(machine->call("is_finished", 0));
			memdelete(machine);
			memdelete(body);
		}
	});
}

TEST("Bodies that share a design dash by their own variables, and wait each for itself") {
	in_both([](Stage &stage) {
		const Ref<Resource> move = dash(stage, { { "seconds_variable", "time" }, { "wait_between", 5.0 } });
		const Ref<Resource> design = test::design(
				Array::make(test::state("Idle", { { "go", "Dashing" } }),
						test::state("Dashing", { { "FINISHED", "Idle" } }, { { "actions", Array::make(move) } })),
				{ { "variables", Array::make(test::variable("time", 0.2)) } });
		Node *quick = character(stage);
		Node *slow = character(stage, 0, 5);
		Node *machines[] = { test::in_tree(test::machine(design), quick), test::in_tree(test::machine(design), slow) };
		// Only the second machine gets a time of 1; the first keeps the 0.2 of the design they
		// share.
		machines[1]->call("set_value", "time", 1.0);
		for (Node *machine : machines) {
			machine->call("send_event", "go");
		}
		play(30);
		// The quick body is idle again by now, but its wait of 5 seconds turns this dash down, so
		// it stays at 4. The slow one is halfway, at 2, and that wait doesn't touch it.
		machines[0]->call("send_event", "go");
		CHECK_NEAR(stage.x(slow->get("position")), 2, 0.1);
		play(40);
		CHECK_NEAR(stage.x(quick->get("position")), 4, 0.001);
		CHECK_NEAR(stage.x(slow->get("position")), 4, 0.001);
	});
}
