#include "support/callables.hpp"
#include "support/kind_tables.hpp"

#include <godot_cpp/classes/fast_noise_lite.hpp>
#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/physics_direct_space_state2d.hpp>
#include <godot_cpp/classes/physics_point_query_parameters2d.hpp>
#include <godot_cpp/classes/random_number_generator.hpp>
#include <godot_cpp/classes/resource_saver.hpp>
#include <godot_cpp/classes/world2d.hpp>

#include <map>

using namespace godot;
using namespace test;

namespace {

// Takes over p_root and deletes it, so callers must not touch it afterwards. Packing stores the
// nodes that the root owns, so each descendant gets that owner first; the last false lets
// find_children return nodes without an owner.
Ref<PackedScene> packed(Node *p_root) {
	for (const Variant &part : p_root->find_children("*", "", true, false)) {
		Object::cast_to<Node>(part)->set_owner(p_root);
	}
	const Ref<PackedScene> scene = resource("PackedScene");
	scene->pack(p_root);
	memdelete(p_root);
	return scene;
}

String scene_file(const char *p_class, const char *p_name) {
	const String path = vformat("user://%s.tscn", p_name);
	ResourceSaver::get_singleton()->save(packed(node(p_class, p_name)), path);
	return path;
}

Ref<PackedScene> room_with_doors() {
	const Ref<Resource> idle = design(Array::make(state("Idle")));
	Node *room = node("Node2D", "Room");
	room->add_child(machine(idle));
	for (const char *name : { "DoorNorth", "DoorSouth", "DoorEast", "DoorWest" }) {
		Node *door = node("Node2D", name);
		door->add_child(machine(idle));
		room->add_child(door);
	}
	return packed(room);
}

// A shape, and a node beside it that takes the copies.
struct Field {
	Node *shape;
	Node *copies;

	Field(const char *p_shape, const Properties &p_sizes, const Properties &p_place = {}) {
		const bool is_2d = String(p_shape).ends_with("2D");
		Node *field = in_tree(node("Node", "Field"));
		shape = in_tree(node(is_2d ? "CollisionShape2D" : "CollisionShape3D", "Shape", p_place), field);
		shape->set("shape", resource(p_shape, p_sizes));
		copies = in_tree(node(is_2d ? "Node2D" : "Node3D", "Copies"), field);
	}

	// Where all copies then stand in the world.
	Array fill(const String &p_scene, const Properties &p_settings) const {
		const Ref<Resource> action = resource("TWProceduralPlacementAction",
				{ { "scene_path", p_scene }, { "parent_path", NodePath("../Copies") }, { "placement_seed", 7 } });
		// Applied after the defaults, so a caller can replace them, as the case with the parent
		// Nobody does.
		with(action.ptr(), p_settings);
		Node *filling = in_tree(machine(design(Array::make(state("Only", {}, { { "actions", Array::make(action) } })))),
				copies->get_parent());
		play();
		CHECK(bool(filling->call("is_finished", 0)));
		memdelete(filling);
		Array places;
		// Copies from earlier fills of the same field are counted too, unless the settings cleared
		// them.
		for (const Variant &copy : copies->get_children()) {
			places.push_back(copy.get("global_position"));
		}
		return places;
	}
};

} // namespace

TEST("A floor's rooms know what they are and where their doors lead, and the next floor takes their place") {
	Node *floor = in_tree(node("Node2D", "Floor"));
	Node *hero = in_tree(node("CharacterBody2D", "Hero", { { "position", Vector2(-999, 0) } }));
	in_tree(node("CollisionShape2D", "Shape", { { "shape", resource("CircleShape2D") } }), hero);
	play(2);
	const Ref<PackedScene> room = room_with_doors();
	const Properties settings = { { "start_room", room }, { "fight_rooms", Array::make(room) }, { "boss_room", room },
		{ "treasure_room", room }, { "shop_room", room }, { "secret_room", room }, { "room_size", Vector2(100, 50) },
		{ "parent_path", NodePath("../Floor") }, { "player_path", NodePath("../Hero") }, { "floor_seed", INT64_MAX } };
	doing("TWBuildDungeonAction", settings);
	// Held as a Variant so that it can still be asked for its object after the second floor has
	// replaced it.
	const Variant first_start = floor->get_node_or_null("Room 0,0");
	doing("TWBuildDungeonAction", settings);

	// Physics has him there at once, or the doors on his way would see him pass.
	CHECK_EQ(hero->get("position"), Variant(Vector2(50, 25)));
	// The start room is cell 0,0 and measures 100 by 50, so its middle is (50, 25). Asking before
	// another frame is played shows that the physics space has moved the hero, not just his node.
	Ref<PhysicsPointQueryParameters2D> query;
	query.instantiate();
	query->set("position", Vector2(50, 25));
	CHECK_EQ(Object::cast_to<Node2D>(hero)->get_world_2d()->get_direct_space_state()->intersect_point(query).size(), 1);
	play();
	CHECK(!first_start.get_validated_object());

	std::map<String, int> kinds;
	for (const Variant &entry : floor->get_children()) {
		const Node *built = Object::cast_to<Node>(entry);
		const String kind = value_in(built->get_node_or_null("Machine"), "room_kind");
		const Vector2 cell = value_in(built->get_node_or_null("Machine"), "room_cell");
		kinds[kind]++;
		CHECK_EQ(String(built->get_name()), vformat("Room %d,%d", cell.x, cell.y));
		CHECK_EQ(built->get("position"), Variant(cell * Vector2(100, 50)));
		// East and north are enough to visit each wall between two rooms once, since the
		// neighbour's west or south door faces them. North is -1 because y grows downwards in 2D.
		for (const auto &[door, facing, step] : { std::tuple("DoorEast/Machine", "DoorWest/Machine", Vector2(1, 0)),
					 std::tuple("DoorNorth/Machine", "DoorSouth/Machine", Vector2(0, -1)) }) {
			const Node *next = floor->get_node_or_null(vformat("Room %d,%d", cell.x + step.x, cell.y + step.y));
			const bool is_secret = next &&
					(kind == "secret" || value_in(next->get_node_or_null("Machine"), "room_kind") == Variant("secret"));
			CHECK_EQ(value_in(built->get_node_or_null(door), "secret"), Variant(is_secret));
			// Neighbours need not be connected, but their two doors must agree. Where no room
			// follows, the door must not be connected.
			CHECK_EQ(value_in(built->get_node_or_null(door), "connected"),
					next ? value_in(next->get_node_or_null(facing), "connected") : Variant(false));
		}
	}
	CHECK((kinds ==
			std::map<String, int>{ { "start", 1 }, { "fight", 6 }, { "boss", 1 }, { "treasure", 1 }, { "shop", 1 },
					{ "secret", 1 } }));

	// Two floors in the frame in which the scene starts: only the second comes to stand.
	Node *scene = node("Node2D", "Scene");
	const Ref<Resource> build = resource("TWBuildDungeonAction",
			{ { "start_room", room }, { "fight_rooms", Array::make(room) }, { "parent_path", NodePath("..") } });
	// The state runs the same build twice. Without the special rooms a floor is 1 start room and 6
	// fight rooms, so those 7 and the machine are left.
	scene->add_child(machine(design(Array::make(state("Twice", {}, { { "actions", Array::make(build, build) } })))));
	in_tree(scene);
	play();
	CHECK_EQ(scene->get_child_count(), 1 + 7);
}

TEST("Copies stand where the layout and the seed say, in the world") {
	const String bush = scene_file("Node2D", "bush");
	const String rock = scene_file("Node3D", "rock");

	// A box of 5 by 5 scaled by 2 covers 10 by 10. Cells of 2 give 5 per side, with centres from
	// -5 + 1 = -4 to 4, filled along x first.
	const Field square("RectangleShape2D", { { "size", Vector2(5, 5) } }, { { "scale", Vector2(2, 2) } });
	const Array rows = square.fill(bush, { { "layout", 1 } });
	REQUIRE(rows.size() == 25);
	CHECK_EQ(Array::make(rows[0], rows[1], rows[24]), Array::make(Vector2(-4, -4), Vector2(-2, -4), Vector2(4, 4)));
	// A jitter of 9 is held to half a cell, which is 1 each way, so a copy stays inside its own
	// cell.
	const Array nudged = square.fill(bush, { { "layout", 1 }, { "jitter", 9 }, { "clear_first", true } });
	REQUIRE(nudged.size() == 25);
	for (int i = 0; i < 25; i++) {
		const Vector2 off = (Vector2(nudged[i]) - Vector2(rows[i])).abs();
		CHECK(off.x <= 1 && off.y <= 1 && off != Vector2());
	}
	// Only copies of the same scene are cleared.
	CHECK_EQ(
			square.fill(scene_file("Node2D", "well"), { { "layout", 1 }, { "cell_size", 99 }, { "clear_first", true } })
					.slice(25),
			Array::make(Vector2()));
	// Clearing takes the bushes and chance 0 plants none, so the 1 left is the well from the fill
	// before.
	CHECK_EQ(square.fill(bush, { { "layout", 1 }, { "chance", 0 }, { "clear_first", true } }).size(), 1);
	// The grid of 25 loses its four corners: (4, 4) lies about 5.66 from the middle, outside the
	// radius of 5, while (4, 2) lies about 4.47 from it.
	CHECK_EQ(Field("CircleShape2D", { { "radius", 5 } }).fill(bush, { { "layout", 1 } }).size(), 21);

	// Players keep seeds: all places are drawn first, each by angle and then by distance, and then the turns.
	const Field disc("CylinderShape3D", { { "radius", 10 } }, { { "position", Vector3(100, 3, 0) } });
	// Moved and turned so that a place set in the local space of Copies instead of the world would
	// miss.
	with(disc.copies, { { "position", Vector3(1, 2, 3) }, { "rotation", Vector3(0, 1, 0) } });
	const Array scattered = disc.fill(rock, { { "count", 3 }, { "random_rotation", true } });
	REQUIRE(scattered.size() == 3);
	Ref<RandomNumberGenerator> chance;
	chance.instantiate();
	// The seed that fill sets. Each place costs two draws, and the square root of the second
	// spreads the places evenly over the disc. The disc lies flat, so wanted.y becomes z and the
	// height stays 3.
	chance->set_seed(7);
	for (const Variant &place : scattered) {
		const Vector2 way = Vector2::from_angle(chance->randf() * Math::TAU);
		const Vector2 wanted = way * std::sqrt(chance->randf()) * 10;
		CHECK(Vector3(place).distance_to(Vector3(100 + wanted.x, 3, wanted.y)) < 0.001);
	}
	const Node3D *first = Object::cast_to<Node3D>(disc.copies->get_child(0));
	// This is the seventh draw, after two for each of the 3 places. It is compared with the local
	// basis, so the turn of Copies comes on top.
	CHECK(first->get_basis().is_equal_approx(Basis(Vector3(0, 1, 0), chance->randf() * Math::TAU)));
	CHECK(first->get_meta("tarnwick_made_by") == Variant(disc.copies->get_parent()));

	Ref<FastNoiseLite> noise;
	noise.instantiate();
	with(noise.ptr(), { { "seed", 7 }, { "frequency", 0.1 } });
	const Array clumps = disc.fill(rock, { { "by", 1 }, { "threshold", 0.2 }, { "clear_first", true } });
	CHECK_EQ(clumps.size(), 20);
	for (const Variant &place : clumps) {
		CHECK(noise->get_noise_2d(Vector3(place).x, Vector3(place).z) > 0.199);
	}
	// No place passes a threshold of 1, so the search has to give up by itself.
	CHECK(disc.fill(rock, { { "by", 1 }, { "threshold", 1 }, { "clear_first", true } }).is_empty());
}

TEST("What can't be placed is told, and never freezes the game") {
	Reports reports;
	const String bush = scene_file("Node2D", "bush");
	// A RectangleShape2D is 20 by 20 by default, so cells of 0.25 make 80 * 80 = 6400. Cells of 20
	// / 2^32 make 2^32 per side, and the square of that is 2^64, which wraps to 0 in 64 bits and
	// would slip under the limit of 5000.
	const struct {
		const char *shape;
		Properties settings;
		const char *warning;
		int placed = 0;
	} cases[] = {
		{ "SegmentShape2D", {}, "has no box, sphere, cylinder" },
		{ "RectangleShape2D", { { "count", 0 } }, ": Count is 0, so nothing is placed." },
		{ "RectangleShape2D", { { "count", 6000 } },
				": Count is 6000, and 5000 is the most at once, so 5000 are placed.", 5000 },
		{ "RectangleShape2D", { { "layout", 1 }, { "cell_size", Math::NaN } }, "a grid needs cells of some size" },
		{ "RectangleShape2D", { { "layout", 1 }, { "cell_size", 0.25 } },
				": a grid of 0.25 cells across Shape has 6400 cells, and 5000 is" },
		{ "RectangleShape2D", { { "layout", 1 }, { "cell_size", 20.0 / 4294967296 } },
				"is the most at once, so nothing is placed" },
		{ "RectangleShape2D", { { "parent_path", NodePath("Nobody") } }, ": Parent points at nothing" },
		{ "BoxShape3D", {},
				": bush.tscn is a 2D scene and the area is in 3D, so it cannot be put in place. Use a 3D scene" },
	};
	for (const auto &[shape, settings, warning, placed] : cases) {
		CHECK_EQ(Field(shape, {}).fill(bush, settings).size(), placed);
		if (const String told = reports.take(); !told.contains(warning) || told.contains("\n")) {
			fail(__FILE__, __LINE__, vformat("\"%s\" was told, not \"%s\"", told, warning));
		}
	}
}

TEST("Building ends well with numbers that have run away, and when the first thing built ends the builder") {
	const String bush = scene_file("Node2D", "bush");
	for (const char *setting : { "cell_size", "jitter", "frequency", "threshold" }) {
		// 1e300 is finite as a double but becomes infinite in the 32-bit floats of a Vector2. The
		// number of copies is left open here.
		for (const double number : { Math::INF, 1e300 }) {
			const Field field("CircleShape2D", {});
			for (const Variant &place : field.fill(bush, { { "layout", 1 }, { "by", 1 }, { setting, number } })) {
				CHECK(Vector2(place).is_finite());
			}
		}
	}

	const Ref<PackedScene> room = packed(node("Node2D", "Room"));
	const Properties floor = { { "start_room", room }, { "fight_rooms", Array::make(room) },
		{ "parent_path", NodePath("../..") }, { "fight_room_count", INT64_MAX } };
	const Properties bushes = { { "scene_path", bush }, { "parent_path", NodePath("../..") } };
	for (const auto &[kind, settings] :
			{ std::pair("TWBuildDungeonAction", floor), std::pair("TWProceduralPlacementAction", bushes) }) {
		Node *ground = in_tree(node("CollisionShape2D", "Ground", { { "shape", resource("CircleShape2D") } }));
		const Array states = Array::make(state("Idle", { { "build", "Building" } }),
				state("Building", {}, { { "actions", Array::make(resource(kind, settings)) } }));
		Node *builder = in_tree(machine(design(states), "Builder"), in_tree(node("Node", "Crew"), ground));
		builder->set("target", ground);
		// Connected after Crew went in, so what sets it off is the first room or bush, while the
		// action is still building. One shot keeps a second child from deleting the builder again.
		ground->connect("child_entered_tree", callable([builder](const Array &) {
			memdelete(builder);
			return Variant();
		}),
				Object::CONNECT_ONE_SHOT);
		builder->call("send_event", "build");
		play();
		// Crew, and the one thing that was built before the builder was gone.
		CHECK_EQ(ground->get_child_count(), 2);
	}
}
