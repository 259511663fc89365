/*
 * Checks the actions that look into the physics world along a ray, along a whole line or with a
 * shape. Past the caption and warning tables, the tests place one-metre boxes on a line, build a
 * machine with casting, and compare the names, points, normals and distances that it stores. A log
 * of events has to be attached before the machine joins the tree, because the action starts right
 * then; cast joins it and plays a frame in one go for tests that need no log.
 */
#include "yard.hpp"

#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/variant/utility_functions.hpp>

using namespace godot;
using namespace test;

// Five metres to the right, unless it is told otherwise. It starts as it joins the tree.
static Node *casting(const Yard &yard, const char *kind, const Properties &settings = {}) {
	// One list of settings serves all three actions: the names for a single result and for a list
	// lead to the same variables, so hit_by and the checks read them alike. The direction is 2
	// long on purpose, as its length must not change the reach of 5.
	const Ref<Resource> action = resource(kind,
			{ { "direction", yard.at(2, 0) }, { "distance", 5 * yard.unit }, { "radius", 0.5 * yard.unit },
					{ "hit_event", "HIT" }, { "miss_event", "MISS" }, { "store_node_in", "node" },
					{ "store_in", "all" }, { "store_nodes_in", "all" }, { "store_point_in", "point" },
					{ "store_points_in", "point" }, { "store_normal_in", "normal" }, { "store_normals_in", "normal" },
					{ "store_distance_in", "far" }, { "store_distances_in", "far" } });
	// Comes after the defaults, so a test's own settings replace them.
	with(action.ptr(), settings);
	// The distance starts at -1, which no cast can store, so an untouched variable can be told
	// from a distance of 0.
	const Properties found = { { "node", Variant() }, { "all", Array() }, { "point", Variant() },
		{ "normal", Variant() }, { "far", -1.0 } };
	Array variables;
	for (const auto &[name, value] : found) {
		variables.push_back(variable(name, value));
	}
	return machine(design(
			Array::make(state("Only", {}, { { "actions", Array::make(action) } })), { { "variables", variables } }));
}

static Node *cast(const Yard &yard, Node *from, const char *kind, const Properties &settings = {}) {
	Node *machine = in_tree(casting(yard, kind, settings), from);
	play();
	return machine;
}

static String hit_by(Node *machine) {
	// Gives an empty name both when nothing was stored and when the stored node has been deleted
	// since, without touching a dead pointer.
	const Object *hit = value_in(machine, "node").get_validated_object();
	return hit ? String(hit->get("name")) : String();
}

TEST("casts read as what they look for, and say why they can't look") {
	// A direction straight along -Z reads as "ahead", whatever its length. With a Toward node the
	// reach and the spread drop out of the caption, since the goal decides both.
	expect_captions({
			{ "TWRaycastAction", {}, "Look 5 along (0, -1, 0)" },
			{ "TWRaycastAction", { { "direction", Vector3(0, 0, -3) }, { "spread", 2 } },
					String::utf8("Look ahead 5, spread 2°") },
			{ "TWRaycastAction", { { "toward_path", NodePath("../Door") }, { "spread", 2 } }, "Look toward Door" },
			{ "TWRaycastAllAction", {}, "Find everything 5 along (0, -1, 0)" },
			{ "TWRaycastAllAction", { { "store_nodes_in", "row" }, { "direction", Vector3(0, 0, -1) } },
					"row = everything ahead 5" },
			{ "TWRaycastAllAction", { { "toward_path", NodePath("../Door") } }, "Find everything toward Door" },
			{ "TWRaycastAllAction", { { "toward_path", NodePath("../Door") }, { "store_nodes_in", "row" } },
					"row = everything between here and Door" },
			{ "TWShapeCastAction", {}, "Look inside a circle of radius 0.5" },
			{ "TWShapeCastAction", { { "shape", 1 }, { "distance", 2 } },
					"Sweep a box of size (1, 1, 1) 2 along (0, -1, 0)" },
	});
	const NodePath nowhere("Nowhere");
	expect_warnings({
			{ "TWRaycastAction", { { "from_path", nowhere }, { "run_mode", 0 } },
					"Raycast on Machine: there is no node to look from." },
			{ "TWRaycastAction", {}, "Raycast on Machine: Owner is not a 2D or a 3D node", "Control", {}, false },
			{ "TWRaycastAllAction", { { "from_path", nowhere }, { "run_mode", 0 } },
					"Raycast All on Machine: there is no node here" },
			{ "TWRaycastAllAction", { { "run_mode", 0 } }, "Raycast All on Machine: Owner is not a 2D or a 3D node" },
			{ "TWRaycastAllAction", { { "toward_path", nowhere } }, "Raycast All on Machine: Toward points at nothing",
					"Node2D", {}, false },
			{ "TWRaycastAllAction", { { "max_results", -2 } }, "Raycast All on Machine: Max Results is -2, so",
					"Node3D", {}, false },
			{ "TWShapeCastAction", { { "from_path", nowhere } },
					"Shape Cast on Machine: there is no node here to cast from. Pick" },
			{ "TWShapeCastAction", {}, "Shape Cast on Machine: Owner is not a 2D or 3D node" },
	});
}

TEST("a ray stores what it meets, and sends an event only when the answer turns") {
	in_2d_and_3d([](const Yard &yard) {
		Node *wall = yard.box("StaticBody", "Wall", 3, 0);
		play();
		Node *machine = casting(yard, "TWRaycastAction");
		// The log listens first; a HIT sent in the first frames would otherwise be missed.
		EventLog events(machine);
		in_tree(machine, yard.box("StaticBody", "Gun", 0, 0));
		// Three frames give three casts with the same answer, yet one event. The ray starts inside
		// Gun, the body that carries the machine, and has to leave it out.
		play(3);
		CHECK_EQ(events.take(), "HIT");
		CHECK_EQ(hit_by(machine), "Wall");
		CHECK(yard.is_at(value_in(machine, "point"), 2.5, 0));
		CHECK(yard.points(value_in(machine, "normal"), -1, 0));
		CHECK(yard.measures(value_in(machine, "far"), 2.5));

		memdelete(wall);
		play(3);
		CHECK_EQ(events.take(), "MISS");
		// A miss leaves the last distance alone, so it is the event that tells a fresh answer from
		// an old one.
		CHECK(yard.measures(value_in(machine, "far"), 2.5));
	});
}

TEST("a ray goes by its node's turn, its reach, its layers and its goal") {
	in_2d_and_3d([](const Yard &yard) {
		Node *eye = yard.add("Node", "Eye", 0, 0,
				{ { "rotation", yard.is_flat ? Variant(-Math::PI / 2) : Variant(Vector3(0, 0, Math::PI / 2)) } });
		// The eye sits inside this box without belonging to it. A ray must not count a shape that
		// it starts in, or each row would find Around.
		yard.box("StaticBody", "Around", 0, 0);
		yard.box("StaticBody", "Roof", 0, 3);
		yard.box("StaticBody", "Wall", 3, 0);
		yard.box("StaticBody", "Behind", 9, 0);
		// The turned eye looks up, so the plain row finds Roof, whose underside is at 2.5; a reach
		// of 2.4 falls just short. No direction or an endless reach finds nothing. A goal is not
		// an obstacle to itself: Wall as goal gives nothing, while Behind as goal gives the Wall
		// in front of it.
		const struct {
			Properties settings;
			const char *hit;
		} rows[] = {
			{ {}, "Roof" },
			{ { { "local_space", false } }, "Wall" },
			{ { { "distance", 2.4 * yard.unit } }, "" },
			{ { { "layers", 2 } }, "" },
			{ { { "direction", Vector3() } }, "" },
			{ { { "distance", Math::INF } }, "" },
			{ { { "toward_path", NodePath("../../Wall") } }, "" },
			{ { { "toward_path", NodePath("../../Behind") } }, "Wall" },
			{ { { "toward_path", NodePath("Nowhere") } }, "" },
		};
		for (const auto &row : rows) {
			CHECK_EQ(hit_by(cast(yard, eye, "TWRaycastAction", row.settings)), row.hit);
		}
	});
}

TEST("a ray stops at areas only on the layers of pickups") {
	in_2d_and_3d([](const Yard &yard) {
		Node *eye = yard.add("Node", "Eye", 0, 0);
		yard.box("Area", "Trigger", 1, 0);
		yard.box("Area", "Coin", 2, 0, { { "collision_layer", 8 } });
		yard.box("Area", "Gem", 3, 0, { { "collision_layer", 2 } });
		yard.box("StaticBody", "Wall", 4, 0);
		CHECK_EQ(hit_by(cast(yard, eye, "TWRaycastAction")), "Wall");
		// The mask is 1 + 2 + 8, so all three areas are on layers that are looked at. Still the
		// ray passes Trigger and stops at Coin, on layer 4, which counts for pickups while no
		// layer is named so.
		CHECK_EQ(hit_by(cast(yard, eye, "TWRaycastAction", { { "layers", 11 } })), "Coin");
		ProjectSettings::get_singleton()->set_setting(
				vformat("layer_names/%dd_physics/layer_2", yard.is_flat ? 2 : 3), " PICKUPS ");
		// Once layer 2 has the name, Gem counts and Coin no longer does. Capitals and spaces
		// around the name make no difference.
		CHECK_EQ(names_of(value_in(cast(yard, eye, "TWRaycastAllAction", { { "layers", 11 } }), "all")), "Gem Wall");
	});
}

TEST("a spread scatters rays over the cone and no further") {
	in_2d_and_3d([](const Yard &yard) {
		// Twenty metres wide around 12, so its near face is at 2. It is tall enough to catch rays
		// at the full 30 degrees, which meet it after 2 / cos 30 = 2.31.
		yard.add_shape(yard.add("StaticBody", "Wall", 12, 0), 20, 20);
		Node *machine = cast(yard, yard.add("Node", "Gun", 0, 0), "TWRaycastAction", { { "spread", 30 } });
		double widest = 0;
		for (int shot = 0; shot < 60; shot++) {
			play();
			// Works the angle back from the distance: a ray at angle a travels 2 / cos a, so the
			// arc cosine of 2 / far gives a. The cap at 1 keeps rounding on a straight shot from
			// turning the result into NaN.
			widest = MAX(
					widest, Math::rad_to_deg(std::acos(MIN(2 * yard.unit / double(value_in(machine, "far")), 1.0))));
		}
		// Sixty random shots should come near the edge, hence more than 25. The extra 0.1 is for
		// rounding.
		CHECK(widest > 25 && widest < 30.1);
	});
}

TEST("Raycast All lists each thing on the line once, nearest first") {
	in_2d_and_3d([](const Yard &yard) {
		Node *gun = yard.box("StaticBody", "Gun", 0, 0);
		// C, A and B are added out of order so that the result shows sorting by distance, and A
		// has a second shape that must not list it twice.
		yard.box("StaticBody", "C", 5, 0);
		yard.add_shape(yard.box("StaticBody", "A", 2, 0), 0.5, 0.5);
		yard.box("StaticBody", "B", 3.5, 0);
		Node *machine = cast(yard, gun, "TWRaycastAllAction");
		// Must hold before going on, as the next lines index into lists of three.
		REQUIRE(names_of(value_in(machine, "all")) == "A B C");
		CHECK(yard.measures(Array(value_in(machine, "far"))[1], 3));
		CHECK(yard.is_at(Array(value_in(machine, "point"))[2], 4.5, 0));
		CHECK(yard.points(Array(value_in(machine, "normal"))[0], -1, 0));
		// The limit keeps the nearest ones. Without a sort before the cut, C could take a place.
		CHECK_EQ(names_of(value_in(cast(yard, gun, "TWRaycastAllAction", { { "max_results", 2 } }), "all")), "A B");
		CHECK_EQ(names_of(value_in(
						 cast(yard, gun, "TWRaycastAllAction", { { "toward_path", NodePath("../../B") } }), "all")),
				"A");
	});
}

TEST("a shape is swept to its first touch, or tells what it starts in") {
	in_2d_and_3d([](const Yard &yard) {
		yard.box("StaticBody", "Wall", 3, 0);
		yard.box("StaticBody", "Post", 4.2, 0);
		yard.box("Area", "Coin", 1.5, 0);
		play();
		// The width is negative on purpose: the box is meant to be 2 wide all the same.
		const Variant wide = yard.is_flat ? Variant(Vector2(-200, 50)) : Variant(Vector3(-2, 0.5, 0.5));
		// The distance is how far the centre travels. Wall's face is at 2.5, so a radius of 0.5
		// stops at 2 and a box 2 wide at 1.5; a radius of -1 shrinks to about a point and gets to
		// 2.5. A cast that goes nowhere lists what it overlaps: from 3.8 it reaches into both Wall
		// and Post, and Post is the hit because its centre is 0.4 away against 0.8.
		const struct {
			double from;
			Properties settings;
			const char *all;
			const char *hit;
			double far;
		} rows[] = {
			{ 0, {}, "Wall", "Wall", 2 },
			{ 0, { { "shape", 1 }, { "size", wide } }, "Wall", "Wall", 1.5 },
			{ 0, { { "include_areas", true } }, "Coin", "Coin", 0.5 },
			{ 0, { { "radius", -1 } }, "Wall", "Wall", 2.5 },
			{ 0, { { "distance", 1.9 * yard.unit } }, "", "", 0 },
			{ 0, { { "distance", 0 } }, "", "", 0 },
			{ 0, { { "radius", Math::INF } }, "", "", 0 },
			// Just touching, and inside.
			{ 2.002, {}, "Wall", "Wall", 0 },
			{ 3, {}, "Wall", "Wall", 0 },
			{ 3.8, { { "distance", 0 } }, "Wall Post", "Post", 0.4 },
			{ 3.8, { { "direction", Vector3() } }, "Wall Post", "Post", 0.4 },
		};
		for (const auto &row : rows) {
			Node *from = yard.box("StaticBody", "From", row.from, 0);
			Node *machine = casting(yard, "TWShapeCastAction", row.settings);
			EventLog events(machine);
			in_tree(machine, from);
			play(2);
			CHECK_EQ(names_of(value_in(machine, "all")), row.all);
			CHECK_EQ(hit_by(machine), row.hit);
			CHECK_EQ(events.take(), *row.hit ? "HIT" : "MISS");
			// The engine finds the touch to a 256th of the way.
			CHECK(!*row.hit || yard.measures(value_in(machine, "far"), row.far, 0.025));
			// From is a solid box itself and would stand in the way of the next row.
			memdelete(from);
		}
		Node *machine = cast(yard, yard.add("Node", "From", 0, 0), "TWShapeCastAction");
		// With a reach of 5, a 256th is 0.0195 metres, which is why 0.025 is allowed.
		CHECK(yard.is_at(value_in(machine, "point"), 2.5, 0, 0.025));
		CHECK(yard.points(value_in(machine, "normal"), -1, 0));
	});
}
