// Scenes that are spawned, and nodes that are copied.

#include "stage.hpp"

#include <godot_cpp/classes/performance.hpp>
#include <godot_cpp/classes/resource_saver.hpp>

// Runs the spawning and copying actions in a live tree and checks where the new nodes end up, when
// they come and what they leave behind. The helper spawn() wraps one action in a machine with a
// single state, puts it under a node and reads the new node back out of the variable "it"; other
// cases go through doing() and once(). The machine is a child of the node it acts for, so a path
// of ".." in the settings means that node and "../.." means its parent. Cases about timing step
// the frames with play() and check in between.
extern "C" [[gnu::weak]] size_t __sanitizer_get_current_allocated_bytes();

using namespace godot;
using namespace test;

namespace {

// These go to the action's "at" setting as bare numbers counted from 0, so their order has to stay
// in step with the action's own choices.
enum { SELF, A_NODE, A_PLACE, WHERE_THE_SCENE_SAYS, ONE_OF_THE_NODES_UNDER, SOMEWHERE_INSIDE };

// The action has run by the time in_tree() returns, which is why the variable can be read on the
// very next line. The machine is not removed here, so each call adds another child to self.
Node *spawn(Node *self, const Ref<PackedScene> &scene, const Properties &settings = {}) {
	const Ref<Resource> action = resource("TWInstantiateAction", { { "scene", scene }, { "store_in", "it" } });
	with(action.ptr(), settings);
	const Array states = Array::make(state("Only", {}, { { "actions", Array::make(action) } }));
	Node *spawner = in_tree(machine(design(states, { { "variables", Array::make(variable("it", Variant())) } })), self);
	return node_in(value_in(spawner, "it"));
}

// Works for 2D and 3D nodes alike, because the property has the same name in both and rounded()
// looks at the type it gets.
Variant place_of(const Node *node) {
	return rounded(node->get("global_position"));
}

int objects_alive() {
	return int(Performance::get_singleton()->get_monitor(Performance::OBJECT_COUNT));
}

} // namespace

TEST("A spawn takes the place and the turn of where it appears, and keeps its own size") {
	Node *world = stage();
	const Ref<PackedScene> solid =
			packed(node("Node3D", "Solid", { { "scale", Vector3(2, 2, 2) }, { "position", Vector3(0, 9, 0) } }));
	// The quarter turn about y takes the local -z to the world's -x. An offset of (0, 0, -1)
	// therefore lands at x = 2 - 1 = 1. With the gun's scale of 5 mixed in, it would land at -3
	// instead.
	Node *gun = under(world, "Node3D", "Gun",
			{ { "position", Vector3(2, 0, 0) }, { "rotation", Vector3(0, Math::PI / 2, 0) },
					{ "scale", Vector3(5, 5, 5) } });
	const Node3D *shot = Object::cast_to<Node3D>(spawn(gun, solid, { { "offset", Vector3(0, 0, -1) } }));
	CHECK_EQ(place_of(shot), Variant(Vector3(1, 0, 0)));
	// The z axis points along x like the gun's, and its length of 2 is the scene's own scale, not
	// the gun's 5.
	CHECK_EQ(rounded(shot->get_global_basis().get_column(2)), Variant(Vector3(2, 0, 0)));
	CHECK_EQ(shot->get_meta("tarnwick_made_by"), Variant(gun));
	// At a fixed place the offset is added along the world's axes: (5, 0, 0) and (0, 0, -1) make
	// (5, 0, -1). The new node goes under the gun here, and the gun's place, turn and scale must
	// not shift it.
	CHECK_EQ(place_of(spawn(gun, solid,
					 { { "at", A_PLACE }, { "place", Vector3(5, 0, 0) }, { "offset", Vector3(0, 0, -1) },
							 { "parent_path", NodePath("..") } })),
			Variant(Vector3(5, 0, -1)));
	// A number outside the enum leaves the node where its scene has it.
	CHECK_EQ(place_of(spawn(gun, solid, { { "at", 17 } })), Variant(Vector3(0, 9, 0)));
	// The two directions lie along the turned gun's own x and z axes. The length of 3 must not
	// reach the size, so the node's y axis comes out as the direction times the scene's scale of
	// 2.
	for (const Vector3 &up : { Vector3(0, 0, -1), Vector3(1, 0, 0) }) {
		const Node3D *mark = Object::cast_to<Node3D>(
				spawn(gun, solid, { { "stand_on", up * 3 }, { "parent_path", NodePath("..") } }));
		CHECK_EQ(rounded(mark->get_global_basis().get_column(1)), Variant(up * 2));
	}

	const Ref<PackedScene> flat = packed(node("Node2D", "Flat"));
	under(world, "Control", "Panel", { { "position", Vector2(300, 40) } });
	// Facing left mirrors the offset's x and leaves its y: 100 - 20 = 80 and 0 + 5 = 5. The parent
	// is a Control at (300, 40), which must not add its own position.
	Node *hero = under(
			world, "Node2D", "Hero", { { "position", Vector2(100, 0) }, { "metadata/tarnwick_faces_left", true } });
	const Node2D *arrow = Object::cast_to<Node2D>(
			spawn(hero, flat, { { "offset", Vector2(20, 5) }, { "parent_path", NodePath("../../Panel") } }));
	CHECK_EQ(place_of(arrow), Variant(Vector2(80, 5)));
	CHECK_EQ(rounded(arrow->get_global_transform()[0]), Variant(Vector2(-1, 0)));
}

TEST("Places are picked at random, away from the player, and never at a machine") {
	Node *world = stage();
	const Ref<PackedScene> solid = packed(node("Node3D", "Solid"));
	under(world, "Node3D", "Player");
	Node *points = under(world, "Node3D", "Points");
	// With the player at the origin, each x is also the distance. At least 10 rules out the point
	// at 1; at least 20 rules out all three, and then the farthest one, 14, is taken.
	for (const int x : { 1, 12, 14 }) {
		under(points, "Node3D", "Point", { { "position", Vector3(x, 0, 0) } });
	}
	const NodePath player("../../Player");
	const auto places_picked = [&](double at_least) {
		Dictionary seen;
		// If the three points are equally likely, the chance that 40 draws miss one of them is
		// about 3 * (2/3)^40, less than one in a million. Each draw also leaves a machine under
		// Points, which must not be picked as a place.
		for (int i = 0; i < 40; i++) {
			seen[int(Vector3(place_of(spawn(points, solid,
									 { { "at", ONE_OF_THE_NODES_UNDER }, { "at_node_path", NodePath("..") },
											 { "away_from_path", player }, { "at_least", at_least } })))
							 .x)] = true;
		}
		Array places = seen.keys();
		places.sort();
		return places;
	};
	CHECK_EQ(places_picked(0), Array::make(1, 12, 14));
	CHECK_EQ(places_picked(10), Array::make(12, 14));
	CHECK_EQ(places_picked(20), Array::make(14));

	// The box reaches 2 to each side in x and 3 in z. Its height is not used for the pick: y stays
	// at the yard's own 1. The yard has its shape in a child, while the pond further down is a
	// shape itself.
	Node *yard = under(world, "Area3D", "Yard", { { "position", Vector3(0, 1, 0) } });
	under(yard, "CollisionShape3D", "Shape", { { "shape", resource("BoxShape3D", { { "size", Vector3(4, 2, 6) } }) } });
	Node *pond = under(world, "CollisionShape2D", "Pond",
			{ { "shape", resource("CircleShape2D", { { "radius", 10 } }) }, { "position", Vector2(50, 0) } });
	const Ref<PackedScene> flat = packed(node("Node2D", "Flat"));
	for (int i = 0; i < 30; i++) {
		const Vector3 at = spawn(yard, solid,
				{ { "at", SOMEWHERE_INSIDE }, { "at_node_path", NodePath("..") }, { "away_from_path", player },
						{ "at_least", 2 } })
								   ->get("position");
		CHECK(Math::abs(at.x) <= 2 && at.y == 1 && Math::abs(at.z) <= 3 && at.length() >= 2);
		CHECK(Vector2(spawn(pond, flat, { { "at", SOMEWHERE_INSIDE }, { "at_node_path", NodePath("..") } })
							  ->get("position"))
						.distance_to(Vector2(50, 0)) <= 10);
	}
}

TEST("Spawns come at their interval, and after a warning also without their machine") {
	Node *world = stage();
	Node *spawner = under(nullptr, "Node2D", "Spawner", { { "position", Vector2(30, 0) } });
	const Ref<PackedScene> enemy = packed(node("Node2D", "Enemy"));
	Node *machine = doing("TWInstantiateAction", { { "scene", enemy }, { "every_seconds", 0.5 } }, {}, spawner);
	// An action that repeats counts as finished from the start, so it doesn't hold up the state.
	CHECK(machine->call("is_finished", 0));
	// At sixty frames a second this is about 1.17 s, which has room for spawns at 0, 0.5 and 1 s.
	play(70);
	CHECK_EQ(world->get_child_count(), 3);
	Ref<Resource>(Array(Ref<Resource>(machine->get("current_state"))->get("actions"))[0])->call("_spawn", machine, 0);
	CHECK_EQ(world->get_child_count(), 4);
	memdelete(machine);

	Node *lair = under(world, "Node2D", "Lair");
	const Properties warned = { { "scene", enemy }, { "warning_scene", packed(node("Node2D", "Marker")) },
		{ "warning_seconds", 0.2 }, { "offset", Vector2(5, 0) }, { "parent_path", lair->get_path() } };
	// Deletes its machine before it returns, so the warning has to run out and the enemy has to
	// appear without it.
	once(spawner, "TWInstantiateAction", warned);
	tree()->set_pause(true);
	// Thirty frames would be more than the 0.2 s of warning, so the marker is still there only
	// because the pause holds the time back.
	play(30);
	CHECK(lair->has_node("Marker") && !lair->has_node("Enemy"));
	tree()->set_pause(false);
	play(15);
	REQUIRE(!lair->has_node("Marker") && lair->has_node("Enemy"));
	CHECK_EQ(place_of(lair->get_child(0)), Variant(Vector2(35, 0)));

	// Removing the marker during the warning calls the spawn off, and the one child left is the
	// enemy from before.
	once(spawner, "TWInstantiateAction", warned);
	lair->get_node_or_null("Marker")->queue_free();
	play(15);
	CHECK_EQ(lair->get_child_count(), 1);
}

TEST("A scene that spawns itself under itself is stopped too") {
	Reports reports;
	const Ref<Resource> split = resource(
			"TWInstantiateAction", { { "scene_path", "user://cell.tscn" }, { "parent_path", NodePath("..") } });
	Node *cell = node("Node", "Cell");
	// The action is listed twice, so each cell would make two more and the number would double
	// with every generation.
	cell->add_child(machine(design(Array::make(state("Only", {}, { { "actions", Array::make(split, split) } })))));
	const Ref<PackedScene> scene = packed(cell);
	// Has to be saved before the first spawn, because the action inside the scene loads it by this
	// path.
	ResourceSaver::get_singleton()->save(scene, "user://cell.tscn");
	spawn(stage(), scene);
	play(2);
	const String told = reports.take();
	// However many cells are cut short, one line is reported.
	CHECK(told.begins_with("Instantiate on Machine stopped") && !told.contains("\n"));
}

TEST("Ten thousand spawns that free themselves leave nothing behind") {
	Node *world = stage();
	Node *spark = node("Node2D", "Spark");
	doing("TWQueueFreeAction", { { "delay", 0.02 } }, {}, spark);
	const Ref<Resource> action = resource("TWInstantiateAction", { { "scene", packed(spark) } });
	Array actions;
	actions.resize(200);
	actions.fill(action);
	// The event leads from the state back into itself, which runs its 200 actions again.
	Node *spawner = in_tree(
			machine(design(Array::make(state("Only", { { "again", "Only" } }, { { "actions", actions } })))), world);
	const auto run = [&](int rounds) {
		for (int i = 0; i < rounds; i++) {
			spawner->call("send_event", "again");
			CHECK(world->get_child_count() > 200);
			// Four frames are about 0.07 s, enough for the 0.02 s after which each spark frees
			// itself.
			play(4);
		}
		// The symbol is weak, so its address is null when no sanitizer is linked in. The byte
		// check then compares 0 with 10000.
		return __sanitizer_get_current_allocated_bytes ? __sanitizer_get_current_allocated_bytes() : 0;
	};
	// The first rounds let caches and pools fill up before anything is measured. The 50 rounds
	// after that make 50 * 200 = 10000 sparks, so the margin of 10000 bytes is less than one lost
	// byte for each.
	const size_t bytes = run(3);
	const int objects = objects_alive();
	CHECK(run(50) < bytes + 10000);
	CHECK_EQ(objects_alive(), objects);
	CHECK_EQ(world->get_child_count(), 1);
}

TEST("A copy joins at the end of the frame, and one that copies itself is stopped") {
	Reports reports;
	Node *world = stage();
	Node *coin = under(world, "Node2D", "Coin", { { "position", Vector2(1, 1) } });
	// The offset's z is dropped for a 2D node: (1, 1) and (16, 8) make (17, 9).
	const Node *copy = node_in(once(world, "TWDuplicateAction",
			{ { "node_path", NodePath("../Coin") }, { "offset", Vector3(16, 8, 3) }, { "store_in", "it" } }));
	CHECK(!copy->is_inside_tree());
	play();
	CHECK_EQ(place_of(copy), Variant(Vector2(17, 9)));

	// The copy takes the coin's machine along, so it copies itself again as soon as it joins. The
	// count is made up of the coin, the copy from above, the coin's first copy and the hundred.
	doing("TWDuplicateAction", {}, {}, coin);
	play(3);
	// The first was made a frame earlier than the hundred.
	CHECK_EQ(world->get_child_count(), 103);
	const String told = reports.take();
	CHECK(told.contains("made 100 copies in one frame") && !told.contains("\n"));
}

TEST("An offset or a place that is no number leaves nothing nowhere") {
	Node *world = stage();
	Node *coin = under(world, "Node2D", "Coin", { { "position", Vector2(1, 1) } });
	const Ref<PackedScene> spark = packed(node("Node2D", "Spark", { { "position", Vector2(7, 7) } }));
	const Vector2 broken(NAN, INFINITY);
	const Node *copy = node_in(once(world, "TWDuplicateAction",
			{ { "node_path", NodePath("../Coin") }, { "offset", broken }, { "store_in", "it" } }));
	play();
	CHECK_EQ(place_of(copy), Variant(Vector2(1, 1)));
	// At 0 the broken offset is dropped and the coin's place is kept. At 2 the place itself is
	// broken, so the scene's own position stands.
	const auto spawned_at = [&](int at) {
		return place_of(node_in(once(coin, "TWInstantiateAction",
				{ { "scene", spark }, { "at", at }, { "place", broken }, { "offset", broken },
						{ "store_in", "it" } })));
	};
	CHECK_EQ(spawned_at(0), Variant(Vector2(1, 1)));
	CHECK_EQ(spawned_at(2), Variant(Vector2(7, 7)));
}
