// The kinds that move a character.

#include "stage.hpp"

#include <godot_cpp/classes/class_db_singleton.hpp>

using namespace godot;
using namespace test;

namespace {

// Seen from the side or in 3D: a floor of 8 metres around the origin, and a body of one that stands on it.
struct Platform : Stage {
	const double metre = in_2d ? 32 : 1;
	Node *body;

	// The floor's box is 8 metres high with its middle at -4, so its top lies at height 0. The
	// body's box is 1 metre high, so 0.51 starts it 0.01 clear of the floor, and at rest its
	// height is about 0.5, which the tests look for.
	explicit Platform(bool p_in_2d) : Stage(p_in_2d) {
		raise(with_box(add("StaticBody", "Floor", 0, 0), 8 * metre, 8 * metre), -4);
		body = raise(with_box(add("CharacterBody", "Body", 0, 0), metre, metre), 0.51);
	}
	// Height counts upwards but y points down in 2D, hence the minus: 0.51 metres becomes y =
	// -16.32 there. It replaces the node's height rather than adding to it, and height() undoes
	// both the sign and the scale.
	Node *raise(Node *p_node, double p_metres) const {
		p_node->set_indexed("position:y", in_2d ? -p_metres * metre : p_metres);
		return p_node;
	}
	double height() const { return double(body->get_indexed("position:y")) / (in_2d ? -metre : metre); }
};

// From (-1, -1) to (4, 1).
void lay_mesh(const Stage &stage) {
	const bool in_2d = stage.in_2d;
	// The corners go round the rectangle in order, as the one polygon below joins them as 0, 1, 2,
	// 3. The region stands at the origin, so these are world positions too.
	const Array corners = Array::make(stage.place(-1, -1), stage.place(4, -1), stage.place(4, 1), stage.place(-1, 1));
	const Ref<Resource> mesh = resource(in_2d ? "NavigationPolygon" : "NavigationMesh",
			{ { "vertices", in_2d ? Variant(PackedVector2Array(corners)) : Variant(PackedVector3Array(corners)) },
					{ "polygons", Array::make(PackedInt32Array(Array::make(0, 1, 2, 3))) } });
	stage.add("NavigationRegion", "Ground", 0, 0)->set(in_2d ? "navigation_polygon" : "navigation_mesh", mesh);
}

double speed_of(const Node *p_body) {
	const Variant velocity = p_body->get("velocity");
	return velocity.get_type() == Variant::VECTOR2 ? Vector2(velocity).length() : Vector3(velocity).length();
}

} // namespace

TEST("A chase tells each arrival and stands when its target is gone, the same for every body and in the lane") {
	Reports reports;
	// The one row that is expected to rest is the plain node that doesn't turn, which is what
	// these tests call being in the lane. Events and stopping place have to be the same for all
	// three rows.
	const struct {
		const char *body;
		bool turns;
		bool rests;
	} chasers[] = { { "Node", false, true }, { "Node", true, false }, { "CharacterBody", false, false } };
	for (const bool in_2d : { true, false }) {
		for (const auto &chaser : chasers) {
			const Stage stage(in_2d);
			Node *prey = stage.add("Node", "Prey", 3, 4);
			Node *body = stage.add(chaser.body, "Dog", 0, 0);
			// At 60 frames a second, speed 6 is 0.1 a frame. The prey is 5 away, so 2.6 is left
			// after 24 steps and 2.5 after 25, and the dog stops at (1.5, 2). 2.55 lies between
			// two steps, so rounding can't shift the arrival.
			Actor dog(body, "TWChaseAction",
					{ { "target_variable", "it" }, { "speed", 6 }, { "stop_within", 2.55 },
							{ "turn_to_face", chaser.turns }, { "falls", false } },
					prey);
			CHECK_EQ(dog.events(40), "Reached:Prey");
			CHECK_EQ(dog.rests(), chaser.rests);
			CHECK(is_at(body, 1.5, 2));
			if (chaser.turns) {
				// In 2D a node faces along +x, so the way (3, 4) is atan2(4, 3). In 3D it faces
				// along -z, so both parts are negated.
				const double turned = body->get_indexed(in_2d ? "rotation" : "rotation:y");
				CHECK(Math::abs(Math::angle_difference(turned, in_2d ? std::atan2(4, 3) : std::atan2(-3, -4))) < 0.05);
			}
			// The prey is now 4 away, outside 2.55 again, and 15 more steps bring the dog back
			// within it. Having left its reach, the same target counts as a new arrival.
			prey->set("position", stage.place(1.5, 6));
			CHECK_EQ(dog.events(30), "Reached:Prey");

			// This is far enough that the dog is still running when its prey is freed. Its place
			// is read before the next frame, so one further step would fail the comparison below.
			prey->set("position", stage.place(1.5, 60));
			play(5);
			memdelete(prey);
			const Vector2 stopped = ground_point(body);
			CHECK_EQ(dog.events(10), "");
			CHECK_EQ(ground_point(body), stopped);
			CHECK(!dog.is_finished());
		}
	}
	CHECK_EQ(reports.take(), "");
}

TEST("A chase and a wander finish when their body is gone, in the lane as outside it") {
	for (const char *kind : { "TWChaseAction", "TWWanderAction" }) {
		for (const bool in_lane : { true, false }) {
			const Stage stage(true);
			Node *body = stage.add("Node", "Dog", 0, 0);
			// The machine hangs under Master and finds the dog by body_path, so it outlives the
			// body that is deleted. The prey is 90 away so that the chase can't end by arriving
			// first.
			Actor master(stage.add("Node", "Master", 0, 0), kind,
					{ { "body_path", body->get_path() }, { "target_variable", "it" }, { "turn_to_face", !in_lane } },
					stage.add("Node", "Prey", 90, 0));
			int finishes = 0;
			master.machine->connect("state_finished", callable([&](const Array &) { return Variant(++finishes); }));
			play(5);
			CHECK_EQ(master.rests(), in_lane);
			memdelete(body);
			play(3);
			CHECK(master.is_finished());
			CHECK_EQ(finishes, 1);
		}
	}
}

TEST("An agent that avoids others moves its body, also after its way has ended and while it has none") {
	for (const bool in_2d : { true, false }) {
		const Stage stage(in_2d);
		lay_mesh(stage);
		// The prey stands beyond the mesh, which ends at x = 4. With a target distance of 0.5 the
		// agent's way can end near 3.5, while 4.48 from the prey is x = 3.52, so the last bit is
		// walked after the way has ended.
		Node *prey = stage.add("Node", "Prey", 8, 0);
		for (const char *kind : { "TWChaseAction", "TWKeepDistanceAction" }) {
			Node *body = stage.add("CharacterBody", "Dog", 0, 0);
			in_tree(node(in_2d ? "NavigationAgent2D" : "NavigationAgent3D", "Agent",
							{ { "avoidance_enabled", true }, { "path_desired_distance", 0.5 },
									{ "target_desired_distance", 0.5 } }),
					body);
			Actor dog(body, kind,
					{ { "target_variable", "it" }, { "stop_within", 4.48 }, { "no_further_than", 4.48 },
							{ "spread", 0 }, { "falls", false } },
					prey);
			CHECK(dog.events(130).ends_with(":Prey"));
			CHECK(is_at(body, 3.53, 0));
			// The agent and the machine go with the body, so the next kind has no second agent to
			// avoid.
			memdelete(body);
		}
	}
}

TEST("Who flees says once that it is safe, and runs again when the threat comes after it") {
	for (const bool in_2d : { true, false }) {
		const Stage stage(in_2d);
		Node *wolf = stage.add("Node", "Wolf", 0, 0);
		// Wolf and deer start on the same spot, which leaves no direction away from the threat.
		// The run then goes along +x in 2D and +z in 3D, which ground_point gives as (0, 2).
		Node *body = stage.add("CharacterBody", "Deer", 0, 0);
		Actor deer(body, "TWFleeAction", { { "target_variable", "it" }, { "safe_distance", 2 }, { "falls", false } },
				wolf);
		CHECK_EQ(deer.events(40), "Safe:Wolf");
		CHECK(in_2d ? is_at(body, 2, 0) : is_at(body, 0, 2));
		CHECK(deer.is_finished());
		// This is 1 from the wolf, inside the distance of 2. The deer has finished by now and
		// still has to run again and tell it a second time.
		body->set("position", stage.place(-1, 0));
		CHECK_EQ(deer.events(30), "Safe:Wolf");
		CHECK(is_at(body, -2, 0));
	}
}

TEST("Keep Distance settles in its band from both sides, and only there") {
	Reports reports;
	for (const bool in_2d : { true, false }) {
		const Stage stage(in_2d);
		Node *prey = stage.add("Node", "Prey", 0, 0);
		Node *body = stage.add("CharacterBody", "Wolf", 5, 0);
		Actor wolf(body, "TWKeepDistanceAction",
				{ { "target_variable", "it" }, { "spread", 0 }, { "speed_variable", "pace" }, { "falls", false } },
				prey);
		// The wolf starts at 5, outside the default band of 2 to 3.5, and a pace of 0 must hold it
		// there without an event. At 3 it makes 0.05 a frame, so the 1.5 to the outer edge takes
		// 30 of the 40 frames.
		wolf.machine->call("set_value", "pace", 0.0);
		CHECK_EQ(wolf.events(5), "");
		wolf.machine->call("set_value", "pace", 3.0);
		CHECK_EQ(wolf.events(40), "InPosition:Prey");
		CHECK(is_at(body, 3.5, 0));
		// The prey is now 1 away, nearer than the band begins. The wolf backs off along y and
		// stops at the near edge, 2 away.
		prey->set("position", stage.place(3.5, 1));
		CHECK_EQ(wolf.events(40), "InPosition:Prey");
		CHECK(is_at(body, 3.5, -1));

		Actor crate(stage.add("Node", "Crate", 9, 0), "TWStrafeAroundAction", { { "target_variable", "it" } }, prey);
		play(3);
		CHECK(reports.take().begins_with("Strafe Around on Machine: Crate is not a character body"));
	}
}

TEST("Strafe Around circles at its speed, turns round in time, and shares a body with Keep Distance") {
	for (const bool in_2d : { true, false }) {
		const Stage stage(in_2d);
		Node *prey = stage.add("Node", "Prey", 0, 0);
		const auto circling = [](double every, double radius) {
			return resource("TWStrafeAroundAction",
					{ { "target_variable", "it" }, { "way", 1 }, { "change_direction_every", every },
							{ "random_extra", 0 }, { "radius", radius }, { "falls", false } });
		};
		Node *alone = stage.add("CharacterBody", "Alone", -5, 0);
		Node *on_ring = stage.add("CharacterBody", "OnRing", -6, 0);
		Node *in_band = stage.add("CharacterBody", "InBand", -6, 0);
		const Actor first(alone, Array::make(circling(1, 0)), prey);
		const Actor second(on_ring, Array::make(circling(0, 4)), prey);
		// Both actions steer one body: Strafe Around moves it sideways, and Keep Distance draws it
		// in from 6 to the band's outer edge at 3.5. The checks below therefore look at both its
		// distance and its y.
		const Actor third(in_band,
				Array::make(circling(0, 0),
						resource("TWKeepDistanceAction",
								{ { "target_variable", "it" }, { "spread", 0 }, { "falls", false } })),
				prey);
		// This is just short of the turn after one second. Alone has gone 2.5 * 58 / 60, about
		// 2.4, round a circle of radius 5, so its y is near -2.3. After 61 more frames it is a
		// frame short of being back at its start.
		play(58);
		CHECK(ground_point(alone).y < -2);
		CHECK(Math::abs(speed_of(alone) - 2.5) < 0.001);
		play(61);
		CHECK(is_at(alone, -5, 0, 0.2));
		CHECK(Math::abs(ground_point(on_ring).length() - 4) < 0.2);
		CHECK(Math::abs(ground_point(in_band).length() - 3.5) < 0.1);
		CHECK(ground_point(in_band).y < -1);
	}
}

TEST("Who circles on a ring doesn't shake on it, however short a pixel is") {
	const Stage stage(true);
	Node *prey = stage.add("Node", "Prey", 0, 0);
	Node *wolf = stage.add("CharacterBody", "Wolf", -120, 0);
	// Speed 180 is 3 pixels a frame. A straight step of 3 from a ring of 100 ends about 100.05
	// out, so the distance needs correcting all the time, and a correction that overshoots would
	// show as shaking.
	const Actor circling(wolf, "TWStrafeAroundAction",
			{ { "target_variable", "it" }, { "radius", 100 }, { "speed", 180 }, { "change_direction_every", 0 },
					{ "falls", false } },
			prey);
	play(60);
	real_t furthest_off = 0;
	// The worst of 60 frames counts, since a single look could catch a shaking body just when it
	// is in place.
	for (int frame = 0; frame < 60; frame++) {
		play(1);
		furthest_off = MAX(furthest_off, Math::abs(ground_point(wolf).length() - 100));
	}
	CHECK(furthest_off < 0.2);
}

TEST("Seen from the side, Strafe Around is no faster than its speed, and stands beside a level target") {
	const Platform platform(true);
	Node *prey = platform.add("Node", "Prey", -100, -46);
	const Actor wolf(platform.body, "TWStrafeAroundAction",
			{ { "target_variable", "it" }, { "speed", 100 }, { "change_direction_every", 0 } }, prey);
	play(30);
	CHECK_EQ(Math::abs(Vector2(platform.body->get("velocity")).x), real_t(100));
	// On one level with the prey, the way round it is straight up or down, which leaves nothing
	// sideways to walk.
	prey->set_indexed("position:y", platform.body->get_indexed("position:y"));
	play(2);
	CHECK_EQ(Vector2(platform.body->get("velocity")).x, real_t(0));
}

TEST("A patrol takes its markers in the order asked for") {
	// Order 0 goes round, 1 goes there and back, and 2 goes once and finishes. The third row
	// repeats the second without a progress variable and expects the same round.
	const struct {
		int order;
		const char *progress_variable;
		const char *events;
	} rounds[] = {
		{ 0, "patrol point", "at:A at:B at:C at:A at:B" },
		{ 1, "patrol point", "at:A at:B at:C at:B at:A at:B" },
		{ 1, "", "at:A at:B at:C at:B at:A at:B" },
		{ 2, "patrol point", "at:A at:B at:C PatrolDone" },
	};
	for (const auto &round : rounds) {
		const Stage stage(true);
		stage.add("Node", "A", 3, 0, "east");
		stage.add("Node", "B", 3, 3, "east");
		stage.add("Node", "C", 0, 3, "east");
		Actor guard(stage.add("Node", "Guard", 0, 0), "TWPatrolAction",
				{ { "route_group_variable", "it" }, { "order", round.order }, { "speed", 60 }, { "wait_at_each", 0.05 },
						{ "progress_variable", round.progress_variable }, { "reached_event", "at" } },
				"east");
		// At 1 a frame, a leg of 3 and a wait of 0.05 seconds take about 6 frames. The endless
		// rounds get further than their lists in 60 frames, so the rest is cut off before
		// comparing.
		CHECK_EQ(guard.events(60).left(String(round.events).length()), round.events);
		CHECK_EQ(guard.is_finished(), round.order == 2);
	}
}

TEST("Who falls patrols and wanders as far as the edge of its floor") {
	Reports reports;
	for (const bool in_2d : { true, false }) {
		for (const char *kind : { "TWPatrolAction", "TWWanderAction" }) {
			const Platform platform(in_2d);
			const double metre = platform.metre;
			platform.add("Node", "East", 20 * metre, 0, "ends");
			platform.add("Node", "West", -20 * metre, 0, "ends");
			// The markers are 20 metres out and the floor ends at 4, so a marker has to count as
			// reached where the floor stops the walker. At 0.1 metre a frame, the first edge takes
			// up to 40 frames, the wait 6 and the way across up to 80, so 170 frames hold two
			// arrivals and not a third.
			Actor walker(platform.body, kind,
					{ { "route_group", "ends" }, { "reached_event", "at" }, { "wait_at_each", 0.1 },
							{ "radius", 100 * metre }, { "pause_for", 0.1 }, { "random_extra_pause", 0 },
							{ "speed", 6 * metre } });
			double furthest = 0;
			for (int frame = 0; frame < 170; frame++) {
				play();
				furthest = MAX(furthest, ground_point(platform.body).length() / metre);
			}
			CHECK(furthest > 3.3);
			CHECK(Math::abs(platform.height() - 0.5) < 0.05);
			CHECK_EQ(walker.events(), String(kind) == "TWPatrolAction" ? "at:East at:West" : "");
		}

		// Without a home it still falls.
		const Platform platform(in_2d);
		platform.raise(platform.body, 1.5);
		const Actor lost(platform.body, "TWWanderAction", { { "home_path", "Gone" }, { "pause_for", 0 } });
		play(40);
		CHECK(Math::abs(platform.height() - 0.5) < 0.05);
		CHECK(reports.take().begins_with("Wander on Machine: the node named in Home"));
	}
}

TEST("A plain node wanders in the lane, unless the scene that it begins with has a mesh to keep to") {
	for (const bool in_2d : { true, false }) {
		for (const bool has_mesh : { false, true }) {
			const Stage stage(in_2d);
			if (has_mesh) {
				// The mesh has to be laid before the machine starts, because what the scene begins
				// with decides whether the sheep goes in the lane.
				lay_mesh(stage);
			}
			Node *body = stage.add("Node", "Sheep", 0, 0);
			const Actor sheep(body, "TWWanderAction",
					{ { "radius", 5 }, { "speed", 30 }, { "pause_for", 0 }, { "random_extra_pause", 0 },
							{ "turn_to_face", false }, { "falls", false } });
			// An empty Rect2 is a point at the origin, where the sheep starts, so it adds no place
			// that wasn't visited.
			Rect2 roamed;
			for (int frame = 0; frame < 200; frame++) {
				play();
				roamed.expand_to(ground_point(body));
			}
			CHECK_EQ(sheep.rests(), !has_mesh);
			CHECK(roamed.size.x > 2);
			CHECK((has_mesh ? Rect2(-1, -1, 5, 2) : Rect2(-5, -5, 10, 10)).grow(0.01).encloses(roamed));
		}
	}
}

TEST("A search goes to the last place, or as far as it gets, looks to both sides and gives up") {
	Reports reports;
	for (const bool in_2d : { true, false }) {
		for (const bool is_blocked : { false, true }) {
			const Stage stage(in_2d);
			if (is_blocked) {
				// The wall begins at x = 1.5 and the guard is 1 wide, so he is stopped with his
				// middle at 1. With no wall he goes to 3, which is 1 short of the remembered
				// place.
				stage.with_box(stage.add("StaticBody", "Wall", 2, 0), 1, 4);
			}
			Node *body = stage.with_box(stage.add("CharacterBody", "Guard", 0, 0), 1, 1);
			give_senses(body, { { "last_lost_position", stage.place(4, 0) } });
			Actor guard(body, "TWSearchLastKnownAction",
					{ { "arrived_event", "there" }, { "look_around_for", 1 }, { "turn_speed", 60 },
							{ "falls", false } });
			int frames = 0;
			for (; frames < 200 && guard.events(1) != "there"; frames++) {
			}
			CHECK(is_at(body, is_blocked ? 1 : 3, 0));
			const NodePath turn(in_2d ? "rotation" : "rotation:y");
			const double faced = body->get_indexed(turn);
			// The second of looking around has a half for each side. After 15 frames he is in the
			// middle of the first, turned by 60 degrees, and after 45 in the middle of the second,
			// turned as far the other way. By frame 65 the time is over.
			play(15);
			CHECK(Math::abs(double(body->get_indexed(turn)) - faced - Math::PI / 3) < 0.01);
			play(30);
			CHECK(Math::abs(double(body->get_indexed(turn)) - faced + Math::PI / 3) < 0.01);
			CHECK_EQ(guard.events(20), "GaveUp");
			CHECK(guard.is_finished());
		}
	}
	const Stage stage(true);
	Node *body = stage.add("Node", "Guard", 0, 0);
	give_senses(body);
	CHECK_EQ(Actor(body, "TWSearchLastKnownAction", {}).events(3), "GaveUp");
	CHECK(reports.take().begins_with("Search Last Known on Machine: its Perception has never seen anything"));
}

TEST("Cover is the nearest place that the danger can't see, whoever hides aside") {
	for (const bool in_2d : { true, false }) {
		const Stage stage(in_2d);
		Node *danger = stage.add("Node", "Archer", 0, 0);
		// The wall covers x from -3.5 to -2.5 and y from -2 to 2. The line from the archer to
		// Behind crosses it at y between 1.25 and 1.75. The line to Open runs through the guard
		// himself, who must not count as cover.
		stage.with_box(stage.add("StaticBody", "Wall", -3, 0), 1, 4);
		Node *body = stage.with_box(stage.add("CharacterBody", "Guard", 0, 6), 1, 4);
		Node *open = stage.add("Node", "Open", 0, 9, "cover");
		Node *behind = stage.add("Node", "Behind", -6, 3, "cover");
		// Asks a fresh machine for its choice, then removes it so that no two steer the guard at
		// once. Speed 0 keeps him in place for the next question. The cover belongs to the stage,
		// so its name can still be read after the machine is gone.
		const auto cover_for = [&](const Properties &settings) {
			const Ref<Resource> action = resource("TWTakeCoverAction",
					{ { "target_variable", "it" }, { "store_cover_in", "cover" }, { "speed", 0 }, { "falls", false } });
			with(action.ptr(), settings);
			Actor guard(body, Array::make(action), danger);
			const String events = guard.events(2);
			const Node *cover = Object::cast_to<Node>(value_in(guard.machine, "cover"));
			memdelete(guard.machine);
			return cover ? String(cover->get_name()) : events;
		};
		play();
		CHECK_EQ(cover_for({}), "Behind");
		// Open is 3 from the guard and Behind about 6.7, so the nearer wins once hiding isn't
		// asked for. Within 5 there is just Open, which is in sight, and a mask of 2 leaves out
		// the wall.
		CHECK_EQ(cover_for({ { "must_be_out_of_sight", false } }), "Open");
		CHECK_EQ(cover_for({ { "within", 5 } }), "NoCover");
		CHECK_EQ(cover_for({ { "blocked_by", 2 } }), "NoCover");
		// The wall's top is at height 2, so eyes at 3 look over it in 3D. In 2D the answer has to
		// stay the same.
		CHECK_EQ(cover_for({ { "eye_height", 3 } }), in_2d ? "Behind" : "NoCover");

		const Ref<Resource> action = resource("TWTakeCoverAction");
		CHECK(action->call("_hidden_at", open, Variant(), body).booleanize());
		const auto is_hidden = [](const Array &arguments) {
			return ClassDBSingleton::get_singleton()
					->class_call_static("TWMachineBase", "native_helper", "take_cover_hidden_at", arguments)
					.booleanize();
		};
		CHECK(!is_hidden(Array::make(action, open, danger, body)));
		CHECK(is_hidden(Array::make(action, behind, danger, body)));
		// Without the guard passed along, his own box blocks the line that was open two checks
		// before.
		CHECK(is_hidden(Array::make(action, open, danger)));
	}
}

TEST("A crowd is pushed apart by how close it stands, whatever the size of the grid's cells") {
	for (const bool in_2d : { true, false }) {
		for (const double first_space : { 0.000001, 0.7, 2.0, 500.0 }) {
			const Stage stage(in_2d);
			// The Actor is a temporary, but its machine is a child of the body and goes on working
			// without it.
			const auto keeping = [](Node *body, double space) {
				Actor(body, "TWKeepApartAction", { { "personal_space", space }, { "push", 60 }, { "falls", false } });
			};
			keeping(stage.add("Node", "First", 5000, 0, "enemies"), first_space);
			for (int i = 0; i < 100; i++) {
				stage.add("Node", "Far", i * 3, 50, "enemies");
			}
			stage.add("Node", "West", -1.5, 0, "enemies");
			stage.add("Node", "South", 0, 1, "enemies");
			stage.add("Node", "OnTop", 0, 0, "enemies");
			Node *member = stage.add("CharacterBody", "Member", 0, 0, "enemies");
			keeping(member, 2);
			// Ending at the first frame that moves it measures a single push, which at 60 is at
			// most 1 for a neighbour, times 1 - distance / 2. West at 1.5 gives 0.25 eastwards,
			// South at 1 gives 0.5 towards -y, and OnTop a full 1 westwards: together (-0.75,
			// -0.5).
			for (int frame = 0; frame < 3 && is_at(member, 0, 0); frame++) {
				play();
			}
			// The one in its own place came first, so it is for this one to go west.
			CHECK(is_at(member, -0.75, -0.5, 0.001));
		}
	}
}

TEST("A 2D body turns the short way, however it or its parent is turned or mirrored") {
	// Angles are in degrees, and weight is the share of the turn made in one frame. From 170 to
	// -170 the short way is 20, and half of it gives 180. Whole turns are kept, so 725 towards 0
	// ends at 720. Under a parent turned by 90, facing 90 in the world is a rotation of 0.
	const struct {
		double parent;
		Vector2 scale;
		double from, toward, weight, to;
	} turns[] = {
		{ 0, { 1, 1 }, 170, -170, 0.5, 180 },
		{ 0, { 1, 1 }, 725, 0, 1, 720 },
		{ 90, { 1, 1 }, -90, 90, 1, 0 },
		{ 0, { -1, 1 }, 0, 90, 1, 90 },
		{ 0, { 1, -1 }, 30, 0, 0, 30 },
	};
	for (const auto &turn : turns) {
		const Stage stage(true);
		const Vector2 way = Vector2::from_angle(Math::deg_to_rad(turn.toward)) * 100;
		Node *parent = stage.add("Node", "Parent", 0, 0);
		parent->set("rotation", Math::deg_to_rad(turn.parent));
		Node *body =
				in_tree(node("Node2D", "Dog", { { "scale", turn.scale }, { "rotation", Math::deg_to_rad(turn.from) } }),
						parent);
		const Actor dog(body, "TWChaseAction", { { "target_variable", "it" }, { "turn_speed", turn.weight * 60 } },
				stage.add("Node", "Prey", way.x, way.y));
		// A second frame would turn the dog further, in the first row from 180 on to 185, so the
		// loop ends with the first that moves it.
		for (int frame = 0; frame < 3 && ground_point(body) == Vector2(); frame++) {
			play();
		}
		CHECK_EQ(Math::round(Math::rad_to_deg(double(body->get("rotation")))), turn.to);
	}
}
