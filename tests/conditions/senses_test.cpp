// Questions about what is near, what touches, what is seen and what is in the water.

#include "support/asking.hpp"
#include "support/reports.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/classes/script.hpp>

using namespace godot;

namespace {

// The position goes through the property name, so a Vector2 serves a Node2D and a Vector3 a
// Node3D. It is set before the node enters the tree, so nothing there meets it at the origin
// first.
Node *put(const char *p_class, const char *p_name, const Variant &p_place, const test::Properties &p_settings = {},
		Node *p_parent = nullptr) {
	Node *node = test::node(p_class, p_name, p_settings);
	node->set("position", p_place);
	return test::in_tree(node, p_parent);
}

// A body or an area with one box for a shape, in the dimension of its place.
Node *box(const char *p_class, const char *p_name, const Variant &p_place, const Variant &p_size,
		const test::Properties &p_settings = {}) {
	// The type of the place picks the 2D or 3D shape classes, so p_place, p_size and p_class must
	// agree on the dimension.
	const bool in_2d = p_place.get_type() == Variant::VECTOR2;
	Node *body = test::node(p_class, p_name, p_settings);
	body->set("position", p_place);
	const Ref<Resource> shape = test::resource(in_2d ? "RectangleShape2D" : "BoxShape3D", { { "size", p_size } });
	// The shape is hung in before the body enters the tree, so the body has its full extent from
	// its first physics frame.
	body->add_child(test::node(in_2d ? "CollisionShape2D" : "CollisionShape3D", "Shape", { { "shape", shape } }));
	return test::in_tree(body);
}

// Hands the node back so that it can wrap the call that makes the node.
Node *in_group(const char *p_group, Node *p_node) {
	p_node->add_to_group(p_group);
	return p_node;
}

Node *perception(Node *p_character, const test::Properties &p_settings = {}) {
	Node *senses = test::node("Node", "Perception");
	// The script must be attached before the settings are applied: sight_range and remember_for
	// are properties of the script, and a bare Node doesn't have them.
	senses->set_script(ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/senses.gd"));
	test::with(senses, p_settings);
	return test::in_tree(senses, p_character);
}

// Where something is, and what the question's answer is then.
struct Step {
	Variant place;
	const char *answer;
};

// Walks the thing through the places in order and asks after each. The steps build on one another:
// a "no" after a "yes" also proves that leaving is noticed.
void follow(const test::Question &p_question, Node *p_thing, std::initializer_list<Step> p_steps) {
	for (const Step &step : p_steps) {
		p_thing->set("position", step.place);
		// Physics needs frames to take in the new place before overlaps and contacts can be asked
		// for.
		test::play(2);
		p_question.expect(step.answer, vformat("%s is at %s", p_thing->get_name(), step.place));
	}
}

} // namespace

TEST("Distance asks for a node, or for the nearest of a group") {
	// The door is in the group that it asks about, at distance 0 from itself. The "no" below
	// therefore also shows that the asker isn't counted as its own nearest.
	Node *door = in_group("player", put("Node2D", "Door", Vector2()));
	Node *player = in_group("player", put("Node2D", "Player", Vector2(50, 0)));
	const Array variables = Array::make(test::variable("who", Variant()));
	const test::Question near(door, "TWDistanceCondition", { { "distance", 5.0 }, { "store_in", "who" } }, variables);
	// The limit itself still counts: (3, 4) is exactly 5 away, while (3, 4.1) is about 5.08.
	follow(near, player, { { Vector2(3, 4), "yes" }, { Vector2(3, 4.1), "no" }, { Vector2(0, -5), "yes" } });
	// The player was left at (0, -5), 5 away, so this one at distance 2 is the nearer of two that
	// are both in range.
	Node *other = in_group("player", put("Node2D", "Other", Vector2(0, 2)));
	CHECK_EQ(near.answer(), "yes");
	CHECK_EQ(near.value("who"), Variant(other));
	// Of two that are as near, the later one. Who was found last is kept.
	player->set("position", Vector2(2, 0));
	test::play(2);
	CHECK_EQ(near.value("who"), Variant(other));
	player->set("position", Vector2(50, 0));
	other->set("position", Vector2(50, 0));
	test::play(2);
	CHECK_EQ(near.answer(), "no");
	// A "no" doesn't empty the variable here. Touching behaves differently and clears its own.
	CHECK_EQ(near.value("who"), Variant(other));

	Node *lamp = put("Node3D", "Lamp", Vector3());
	Node *moth = put("Node3D", "Moth", Vector3(0, 50, 0));
	// The path climbs two levels, as it starts from a child of the lamp and the moth is the lamp's
	// sibling. No distance is given, so the default has to be at least 5: (1, 10, 0) is about
	// 10.05 away and (0, 3, 4) exactly 5.
	follow(test::Question(lamp, "TWDistanceCondition", { { "to_node_path", NodePath("../../Moth") } }), moth,
			{ { Vector3(1, 10, 0), "no" }, { Vector3(0, 3, 4), "yes" } });
	// Without the height (1, 10, 0) is only 1 away. The second step is level with the lamp and 9
	// away, so ignoring height doesn't let everything through.
	follow(test::Question(lamp, "TWDistanceCondition",
				   { { "to_node_path", NodePath("../../Moth") }, { "ignore_height", true } }),
			moth, { { Vector3(1, 10, 0), "yes" }, { Vector3(9, 0, 0), "no" } });
}

TEST("In Range asks about a band around what the character deals with") {
	Node *guard = put("Node3D", "Guard", Vector3());
	Node *thief = put("Node3D", "Thief", Vector3());
	const Array variables =
			Array::make(test::variable("who", Variant()), test::variable("reach", 3.0), test::variable("far", 0.0));
	const test::Question near(
			guard, "TWInRangeCondition", { { "but_further_than", 1.0 }, { "store_distance_in", "far" } }, variables);
	// Without senses there is nothing to be near to.
	CHECK_EQ(near.answer(), "no");
	// A child that is no perception comes first, so the senses have to be told apart from other
	// children and not just taken as the first one.
	test::in_tree(test::node("Node", "Ears"), guard);
	Node *senses = perception(guard);
	// The senses would otherwise look around by themselves and could replace the target that is
	// set by hand on the next line.
	senses->set_physics_process(false);
	senses->set("target", thief);
	// The inner limit counts as in range: 1 is "yes" and 0.5 is "no". The outer limit is left at
	// its default, which these steps place between 2 and 2.5.
	follow(near, thief,
			{ { Vector3(0.5, 0, 0), "no" }, { Vector3(1, 0, 0), "yes" }, { Vector3(0, 2, 0), "yes" },
					{ Vector3(0, 0, 2.5), "no" } });
	// The distance is stored even though the last answer was "no".
	CHECK_EQ(near.value("far"), Variant(2.5));

	// This one takes its target and its limit from variables instead of from the senses. The
	// variable is still empty at first, which has to mean "no".
	const test::Question reached(guard, "TWInRangeCondition",
			{ { "target_variable", "who" }, { "closer_than_variable", "reach" } }, variables);
	CHECK_EQ(reached.answer(), "no");
	reached.set_value("who", thief);
	follow(reached, thief, { { Vector3(0, 0, 3), "yes" }, { Vector3(0, 0, 3.5), "no" } });

	// It waits outside the scene to be used again. That is nowhere, and no error either.
	thief->get_parent()->remove_child(thief);
	// It must exist before the questions are asked, or errors they raise would go uncounted.
	test::Reports reports;
	CHECK_EQ(reached.answer(), "no");
	CHECK_EQ(near.answer(), "no");
	CHECK_EQ(reports.take(), "");
	// Out of the tree it has no parent to free it, and the questions above still needed it alive.
	memdelete(thief);
}

TEST("Touching tells what is in an area, of those that count") {
	for (const bool flat : { true, false }) {
		// One unit is 32 pixels in 2D and 1 in 3D, the width of a box in each. Two boxes overlap
		// when their middles are less than one unit apart: 0.5 touches, 5 doesn't.
		const auto at = [&](real_t x) { return flat ? Variant(Vector2(x * 32, 0)) : Variant(Vector3(x, 0, 0)); };
		const auto named = [&](const char *in_2d, const char *in_3d) { return flat ? in_2d : in_3d; };
		const Variant size = flat ? Variant(Vector2(32, 32)) : Variant(Vector3(1, 1, 1));
		Node *plate = box(named("Area2D", "Area3D"), "Plate", at(0), size);
		// Nobody set the plate's mask, and each of these is on a layer of its own.
		const char *body = named("CharacterBody2D", "CharacterBody3D");
		// Layers are bit masks, and an area's default mask is 1. It covers neither 2 nor 4, so a
		// "yes" for the hero or the crate depends on the question widening the plate's mask.
		Node *hero = in_group("player", box(body, "Hero", at(20), size, { { "collision_layer", 2 } }));
		Node *crate = in_group("crate", box(body, "Crate", at(-20), size, { { "collision_layer", 4 } }));
		Node *ghost = box(named("Area2D", "Area3D"), "Ghost", at(-40), size);

		const Array variables = Array::make(test::variable("who", Variant()));
		const test::Question by_hero(plate, "TWTouchingCondition",
				{ { "only_group", "player" }, { "store_touching_in", "who" } }, variables);
		follow(by_hero, hero, { { at(0.5), "yes" }, { at(5), "no" }, { at(0), "yes" } });
		CHECK_EQ(by_hero.value("who"), Variant(hero));
		const test::Question by_crate(plate, "TWTouchingCondition", { { "only_group", "crate" } });
		follow(by_crate, crate, { { at(-5), "no" }, { at(-0.5), "yes" }, { at(-5), "no" } });
		follow(by_hero, hero, { { at(5), "no" } });
		// Once nobody touches the plate the variable is emptied, so it can't go on naming somebody
		// who left.
		CHECK_EQ(by_hero.value("who"), Variant());

		// The hero and the crate were both moved away before this, so the ghost is the only thing
		// on the plate, and an area doesn't count unless asked for.
		follow(test::Question(plate, "TWTouchingCondition"), ghost, { { at(0), "no" } });
		const test::Question by_area(plate, "TWTouchingCondition", { { "include_areas", true } });
		follow(by_area, ghost, { { at(5), "no" }, { at(0), "yes" } });
		// The ghost still lies on the plate. An area that doesn't monitor can't list its overlaps,
		// and the question has to answer "no" to that.
		plate->set("monitoring", false);
		test::play(2);
		CHECK_EQ(by_area.answer(), "no");
		// The second round uses the same names again, and siblings in a tree can't share one.
		for (Node *node : { plate, hero, crate, ghost }) {
			memdelete(node);
		}
	}
}

TEST("A check of a quiet area sleeps until somebody comes") {
	Node *plate = box("Area2D", "Plate", Vector2(), Vector2(32, 32), { { "collision_mask", 3 } });
	Node *hero = box("CharacterBody2D", "Hero", Vector2(500, 0), Vector2(32, 32));
	const test::Question question(plate, "TWTouchingCondition");
	CHECK_EQ(question.answer(), "no");
	// A machine at rest gets frames for another half second.
	const int until_asleep = 35;
	test::play(until_asleep);
	CHECK(!question.machine_at_work()->is_physics_processing());
	// The machine is asleep when the hero arrives, so the "yes" can only come if the arrival wakes
	// it. The same question must then notice the hero leaving.
	follow(question, hero, { { Vector2(), "yes" }, { Vector2(500, 0), "no" } });
	test::play(until_asleep);
	CHECK(!question.machine_at_work()->is_physics_processing());

	// Another area takes the place of the one that it sleeps by.
	const test::Question from_outside(
			put("Node2D", "Door", Vector2()), "TWTouchingCondition", { { "node_path", NodePath("../../Plate") } });
	CHECK_EQ(from_outside.answer(), "no");
	// The old plate has to be gone before the new one is made: the path finds it by name, and a
	// second "Plate" beside the first would be renamed.
	memdelete(plate);
	box("Area2D", "Plate", Vector2(), Vector2(32, 32), { { "collision_mask", 3 } });
	follow(from_outside, hero, { { Vector2(), "yes" } });
}

TEST("A check of a quiet area misses nobody who turns up later, nor a setting that changes") {
	const Vector2 size(32, 32);
	Node *plate = box("Area2D", "Plate", Vector2(), size);
	in_group("player", box("CharacterBody2D", "Hero", Vector2(500, 0), size, { { "collision_layer", 2 } }));
	// Asking once is enough to widen the plate's mask for the hero's layer. The question itself is
	// gone after this line, but the mask stays as it was left.
	test::Question(plate, "TWTouchingCondition", { { "only_group", "player" } }).expect("no", "the hero is far away");
	// The mask was widened for the hero before there was any crate. Only a check that runs all the time asks here.
	const test::Asker by_crate(plate, test::resource("TWTouchingCondition", { { "only_group", "crate" } }), true);
	test::play(2);
	// The crate comes with a layer that nobody had when the check began, and it lies on the plate
	// from the start.
	Node *crate = in_group("crate", box("CharacterBody2D", "Crate", Vector2(), size, { { "collision_layer", 4 } }));
	test::play(3);
	CHECK(by_crate.says("yes"));
	crate->set("position", Vector2(-500, 0));
	test::play(35);
	// Both halves matter: the crate's leaving was noticed, and the check went back to sleep
	// instead of running on.
	CHECK(by_crate.says("no") && !by_crate.machine->is_physics_processing());

	box("Area2D", "Ghost", Vector2(), size);
	// The dictionary maps a setting of the condition to the variable that supplies it, so
	// include_areas follows "it".
	const test::Question haunted(plate, "TWTouchingCondition",
			{ { "from_variables", test::dictionary({ { StringName("include_areas"), StringName("it") } }) } },
			Array::make(test::variable("it", false)));
	haunted.expect("no", "areas don't count");
	// Nothing moves here. The ghost has been on the plate all along, so no arrival can wake the
	// check; the changed variable alone has to bring a new answer.
	haunted.set_value("it", true);
	haunted.expect("yes", "areas count");
}

TEST("Touching asks a character what it stands on and bumps into") {
	// These are values of the condition's "test" setting. They start at 1 because 0 is plain
	// touching, which the next test uses.
	enum { ON_FLOOR = 1, ON_WALL, ON_CEILING, AT_A_LEDGE };
	struct Case {
		int test;
		Variant place;
		Variant velocity;
		const char *answer;
	};
	const auto ask = [](Node *hero, std::initializer_list<Case> cases) {
		// The questions are made in the order of the enum, since a case finds its own by test - 1.
		// A new value must go into both in the same place.
		std::vector<test::Question> questions;
		for (int test : { ON_FLOOR, ON_WALL, ON_CEILING, AT_A_LEDGE }) {
			questions.emplace_back(hero, "TWTouchingCondition", test::Properties{ { "test", test } });
		}
		for (const Case &entry : cases) {
			hero->set("position", entry.place);
			// The velocity is given anew before each move, because move_and_slide changes it on a
			// collision: after landing, the downward part is gone.
			for (int i = 0; i < 2; i++) {
				hero->set("velocity", entry.velocity);
				hero->call("move_and_slide");
			}
			// For the ledge it is the way it goes that counts, not what it bumped into.
			hero->set("velocity", entry.velocity);
			questions[entry.test - 1].expect(
					entry.answer, vformat("question %d is asked at %s", entry.test, entry.place));
		}
	};
	// A floor of 400 pixels with a wall at its left and a ceiling over that.
	box("StaticBody2D", "Floor", Vector2(0, 10), Vector2(400, 20));
	box("StaticBody2D", "Wall", Vector2(-190, -100), Vector2(20, 200));
	box("StaticBody2D", "Ceiling", Vector2(-150, -110), Vector2(100, 20));
	Node *hero = box("CharacterBody2D", "Hero", Vector2(0, -16), Vector2(20, 32));
	// The hero is 20 by 32. At x = -169 its left side is one pixel from the wall, and at y = -83
	// its head is one pixel under the ceiling; at x = 140 no ceiling is above. At x = 198 the edge
	// is two pixels ahead when it goes right and behind it when it goes left. At y = -60 it is in
	// the air, and without a floor there is no ledge.
	ask(hero,
			{ { ON_FLOOR, Vector2(0, -16), Vector2(0, 60), "yes" }, { ON_FLOOR, Vector2(0, -60), Vector2(0, 60), "no" },
					{ ON_WALL, Vector2(-169, -40), Vector2(-120, 0), "yes" },
					{ ON_WALL, Vector2(-100, -40), Vector2(-120, 0), "no" },
					{ ON_CEILING, Vector2(-140, -83), Vector2(0, -120), "yes" },
					{ ON_CEILING, Vector2(140, -83), Vector2(0, -120), "no" },
					{ AT_A_LEDGE, Vector2(0, -16), Vector2(60, 60), "no" },
					{ AT_A_LEDGE, Vector2(198, -16), Vector2(60, 60), "yes" },
					{ AT_A_LEDGE, Vector2(198, -16), Vector2(-60, 60), "no" },
					{ AT_A_LEDGE, Vector2(198, -60), Vector2(60, 60), "no" } });

	// Whether a character's place is at its feet or at its middle makes no difference.
	box("StaticBody3D", "Ground", Vector3(0, -0.5, 0), Vector3(10, 1, 10));
	Node *middle = box("CharacterBody3D", "Middle", Vector3(0, 1, 0), Vector3(0.5, 2, 0.5));
	// The ground ends 5 from the middle, so 4.8 is just before the edge. In the last case it has
	// no speed along the ground, yet the edge lies ahead along -z, which is forward in Godot.
	ask(middle,
			{ { ON_FLOOR, Vector3(0, 1, 0), Vector3(0, -1, 0), "yes" },
					{ AT_A_LEDGE, Vector3(0, 1, 0), Vector3(1, -1, 0), "no" },
					{ AT_A_LEDGE, Vector3(4.8, 1, 0), Vector3(1, -1, 0), "yes" },
					{ AT_A_LEDGE, Vector3(4.8, 1, 0), Vector3(-1, -1, 0), "no" },
					{ AT_A_LEDGE, Vector3(0, 1, -4.8), Vector3(0, -1, 0), "yes" } });
}

TEST("A character tells what it last slid against, of those that count") {
	Node *floor = in_group("ice", box("StaticBody2D", "Floor", Vector2(0, 10), Vector2(400, 20)));
	Node *hero = box("CharacterBody2D", "Hero", Vector2(0, -17), Vector2(20, 32));
	// The variable starts out holding the hero, so an empty result proves that the condition
	// cleared it and didn't merely leave it alone.
	const auto asked = [&](int what, const char *group) {
		const test::Question question(hero, "TWTouchingCondition",
				{ { "test", what }, { "only_group", group }, { "store_touching_in", "it" } },
				Array::make(test::variable("it", hero)));
		const String answer = question.answer();
		return Array::make(answer, question.value("it"));
	};
	enum { TOUCHING, ON_FLOOR };
	// The hero hangs one pixel above the floor and hasn't moved yet, so there is no collision to
	// tell of.
	CHECK_EQ(asked(ON_FLOOR, ""), Array::make("no", Variant()));
	hero->set("velocity", Vector2(0, 600));
	hero->call("move_and_slide");
	CHECK_EQ(asked(TOUCHING, "ice"), Array::make("yes", floor));
	CHECK_EQ(asked(TOUCHING, "lava"), Array::make("no", Variant()));
	CHECK_EQ(asked(ON_FLOOR, ""), Array::make("yes", floor));
	// For the floor test the group only decides who is stored. The hero still stands on a floor,
	// so the answer stays "yes" while the variable is emptied.
	CHECK_EQ(asked(ON_FLOOR, "lava"), Array::make("yes", Variant()));
}

TEST("A rigid body is asked for its contacts, which it doesn't count before") {
	box("StaticBody2D", "Floor", Vector2(0, 30), Vector2(400, 20));
	Node *crate = box("RigidBody2D", "Crate", Vector2(0, 0), Vector2(20, 20));
	// A rigid body reports no contacts by default, and nothing here switches that on, so the "yes"
	// below depends on the condition doing it.
	const test::Question question(crate, "TWTouchingCondition");
	CHECK_EQ(question.answer(), "no");
	// The crate's underside is 10 pixels above the floor. One second is ample for it to fall and
	// settle, and it must still count as touching once at rest.
	test::play(60);
	CHECK_EQ(question.answer(), "yes");
}

TEST("A character sees what is near, before it and not behind a wall, and remembers it for a while") {
	for (const bool flat : { true, false }) {
		// The character looks along x.
		const real_t metre = flat ? 32 : 1;
		// Takes metres ahead and metres to the right. In 3D forward is -z and right is +x, so x
		// becomes -z and y becomes x.
		const auto at = [&](real_t x, real_t y) {
			return flat ? Variant(Vector2(x, y) * metre) : Variant(Vector3(y, 0, -x));
		};
		// The wall is thin along the line of sight and wide across it, so that nobody can look
		// past its ends.
		const Variant size = flat ? Variant(Vector2(16, 64)) : Variant(Vector3(3, 3, 0.2));
		Node *guard = put(flat ? "Node2D" : "Node3D", "Guard", at(0, 0));
		Node *senses = perception(guard, { { "sight_range", 10 * metre }, { "remember_for", 1.0 } });
		Node *thief = in_group("player", put(flat ? "Node2D" : "Node3D", "Thief", at(-5, 0)));
		const Array variables = Array::make(test::variable("who", Variant()));
		const test::Question sees(guard, "TWCanSeeCondition", { { "store_seen_in", "who" } }, variables);
		const test::Question sees_crate(guard, "TWCanSeeCondition", { { "group", "crate" } });
		const test::Question lost(guard, "TWTargetLostCondition", { { "out_of_sight_for", 0.5 } });
		const test::Question forgot(guard, "TWTargetLostCondition", { { "only_when_forgotten", true } });
		// In turn: behind the guard, in plain view, beyond the range of 10, and 45 degrees to the
		// side at about 7.1, which is still in view.
		follow(sees, thief, { { at(-5, 0), "no" }, { at(5, 0), "yes" }, { at(11, 0), "no" }, { at(5, 5), "yes" } });
		CHECK_EQ(sees_crate.answer(), "no");
		CHECK_EQ(lost.answer(), "no");

		thief->set("position", at(5, 0));
		Node *wall = box(flat ? "StaticBody2D" : "StaticBody3D", "Wall", at(3, 0), size);
		// Ten frames are about 0.17 seconds: the thief is hidden, but not yet for the 0.5 that the
		// lost question wants.
		test::play(10);
		CHECK_EQ(sees.answer(), "no");
		CHECK_EQ(sees.value("who"), Variant(thief));
		CHECK_EQ(lost.answer(), "no");
		// Now 35 frames have passed, about 0.58 seconds. That is over the 0.5 for lost, but still
		// under the 1.0 for which the guard remembers.
		test::play(25);
		CHECK_EQ(lost.answer(), "yes");
		CHECK_EQ(forgot.answer(), "no");
		// After 75 frames, 1.25 seconds, the thief is forgotten. With no target left there is
		// nobody to be out of sight, so lost goes back to "no" just as forgot turns to "yes".
		test::play(40);
		CHECK_EQ(lost.answer(), "no");
		CHECK_EQ(forgot.answer(), "yes");
		// It goes to look where a noise came from: that isn't the place where it lost somebody.
		senses->set("last_heard_position", senses->get("last_lost_position"));
		test::play(2);
		CHECK_EQ(forgot.answer(), "no");
		memdelete(wall);
		test::play(2);
		CHECK_EQ(sees.answer(), "yes");
		// Put by for later, as games do with what they use again.
		thief->get_parent()->remove_child(thief);
		// No frame is played in between, so the answer must not rest on what the senses saw last.
		CHECK_EQ(sees.answer(), "no");
		memdelete(guard);
		memdelete(thief);
	}
}

TEST("A character says whom it spots and loses, is told of them by others, and hears noises") {
	Node *guard = put("Node2D", "Guard", Vector2());
	Node *senses = perception(guard, { { "sight_range", 100.0 }, { "remember_for", 0.5 } });
	CHECK(senses->is_in_group("tarnwick_hearing"));
	PackedStringArray told;
	for (const char *news : { "spotted", "seen_again", "lost" }) {
		senses->connect(news, test::callable([&told, news](const Array &arguments) {
			// The "lost" signal comes without arguments, so only its name is noted; the other two
			// bring the node.
			told.push_back(arguments.is_empty()
							? String(news)
							: vformat("%s %s", news, Object::cast_to<Node>(arguments[0])->get_name()));
			return Variant();
		}));
	}
	// Empties the list as it reads it, so each check sees only the news since the one before.
	const auto take = [&] {
		const String taken = String(", ").join(told);
		told.clear();
		return taken;
	};
	const auto knows = [&] {
		return vformat("%s %s %s", senses->get("last_known_position"), senses->get("last_lost_position"),
				senses->get("last_heard_position"));
	};
	Node *thief = in_group("player", put("Node2D", "Thief", Vector2(50, 0)));
	// Looks at once, without waiting for a physics frame.
	senses->call("look_now");
	CHECK_EQ(take(), "spotted Thief");
	test::play(2);
	thief->set("position", Vector2(500, 0));
	test::play(2);
	// The thief is at 500, but what is known is where it was last seen. Nothing is lost yet, as
	// the memory of 0.5 seconds still runs.
	CHECK_EQ(knows(), "(50.0, 0.0) <null> <null>");
	thief->set("position", Vector2(60, 0));
	test::play(2);
	// It came back within that time, so it is the same sighting going on and not a new "spotted".
	CHECK_EQ(take(), "seen_again Thief");
	thief->set("position", Vector2(500, 0));
	test::play(40);
	CHECK_EQ(take(), "lost");
	// On forgetting, the last known place moves over to the last lost one, and nothing is known
	// any more.
	CHECK_EQ(knows(), "<null> (60.0, 0.0) <null>");

	senses->call("hear", Vector2(7, 0));
	// With nobody in mind, the noise also becomes the place to go and look.
	CHECK_EQ(knows(), "<null> (7.0, 0.0) (7.0, 0.0)");
	// Being told twice of the same one is news only once.
	senses->call("notice", thief);
	senses->call("notice", thief);
	CHECK_EQ(take(), "spotted Thief");
	// The thief is 500 away with a range of 100: the guard knows of it without seeing it.
	CHECK(!senses->get("can_see_target"));
	senses->call("hear", Vector2(8, 0));
	// While there is a target a noise is only noted. It neither changes the known place nor sets a
	// lost one.
	CHECK_EQ(knows(), "(500.0, 0.0) <null> (8.0, 0.0)");

	Node *wall = box("StaticBody2D", "Wall", Vector2(30, 0), Vector2(10, 100), { { "collision_layer", 4 } });
	const auto is_clear = [&](Node *danger, int64_t mask, const Array &exclude) {
		return bool(
				senses->get_script().call("line_is_clear", guard, Vector2(), Vector2(60, 0), danger, mask, exclude));
	};
	// The wall stands across the line at x = 25 to 35. It blocks only if the mask has its layer,
	// it isn't the one looked for, and it isn't excluded; the three checks after this each lift
	// one of these.
	CHECK(!is_clear(thief, 4, Array()));
	CHECK(is_clear(wall, 4, Array()));
	CHECK(is_clear(thief, 1, Array()));
	CHECK(is_clear(nullptr, 4, Array::make(wall->call("get_rid"))));
}

TEST("Water is measured from its top to the feet, the waist and the head of who is in it") {
	enum { FEET, WAIST, HEAD };
	for (const bool flat : { true, false }) {
		const real_t metre = flat ? 32 : 1;
		// How far the middle of somebody two metres tall is below the surface. There the bottom is three metres down.
		const auto sunk = [&](real_t depth) {
			// Down is +y in 2D and -y in 3D, hence the turned sign.
			return flat ? Variant(Vector2(0, depth * metre)) : Variant(Vector3(0, -depth, 0));
		};
		const auto size = [&](real_t height) {
			return flat ? Variant(Vector2(1, height) * metre) : Variant(Vector3(1, height, 1));
		};
		// Its middle is 1.5 down and it is 3 high, which puts the surface at depth 0.
		Node *lake = box(flat ? "Area2D" : "Area3D", "Lake", sunk(1.5), size(3));
		lake->add_to_group("water");
		const char *body = flat ? "CharacterBody2D" : "CharacterBody3D";
		Node *hero = box(body, "Hero", sunk(-9), size(2), { { "collision_layer", 8 } });
		Node *crab = box(body, "Crab", sunk(-9), size(2), { { "collision_layer", 16 } });
		// The feet are one metre below the middle and the head one above. At -0.5 the feet are 0.5
		// under; at 0 the waist is level with the surface, which isn't in the water yet; at 1.25
		// the head is 0.25 under. The last entry repeats the first to show that getting out is
		// noticed.
		const std::vector<std::pair<real_t, const char *>> places = { { -2, "no no no" }, { -0.5, "yes no no" },
			{ 0, "yes no no" }, { 0.25, "yes yes no" }, { 1.25, "yes yes yes" }, { -2, "no no no" } };
		// Each is on a layer of its own, and the water was never told to notice them.
		for (Node *who : { hero, crab }) {
			const test::Question feet(who, "TWInWaterCondition", { { "how_deep", FEET } });
			const test::Question waist(who, "TWInWaterCondition", { { "how_deep", WAIST } });
			// The head is asked with a path to the lake, the other two without one, so those must
			// find the water by its group.
			const test::Question head(
					who, "TWInWaterCondition", { { "how_deep", HEAD }, { "water_path", NodePath("../../Lake") } });
			for (const auto &[depth, answers] : places) {
				who->set("position", sunk(depth));
				test::play(2);
				CHECK_EQ(
						String(" ").join(PackedStringArray({ feet.answer(), waist.answer(), head.answer() })), answers);
			}
		}

		const Ref<Resource> measure =
				test::resource("TWGetWaterDepthAction", { { "store_in", "depth" }, { "run_mode", 1 } });
		// The variable starts at 5, so the 0 expected below proves that the action writes a depth
		// even out of the water. The machine has a single state, so later values must come from
		// measuring again within it.
		Node *machine = test::in_tree(
				test::machine(test::design(Array::make(test::state("A", {}, { { "actions", Array::make(measure) } })),
						{ { "variables", Array::make(test::variable("depth", 5.0)) } })),
				hero);
		const auto depth_at = [&](real_t depth) {
			hero->set("position", sunk(depth));
			test::play(3);
			// The depth comes in the units of the dimension. It is turned into metres, and rounded
			// because 32-bit positions aren't exact.
			return Math::snapped(double(machine->call("get_value", "depth")) / metre, 0.001);
		};
		CHECK_EQ(depth_at(-2), 0.0);
		CHECK_EQ(depth_at(-0.75), 0.25);
		// Of two waters the deeper counts.
		Node *pool = box(flat ? "Area2D" : "Area3D", "Pool", sunk(1), size(4));
		pool->add_to_group("water");
		CHECK_EQ(depth_at(-0.5), 1.5);
		for (Node *node : { lake, pool, hero, crab }) {
			memdelete(node);
		}
	}
}

TEST("What has no body is in the water by its place or its area, and a lake may lie under the node that is picked") {
	Node *terrain = put("Node2D", "Terrain", Vector2());
	Node *lake = box("Area2D", "Lake", Vector2(0, 50), Vector2(100, 100));
	lake->reparent(terrain);
	Node *cork = put("Node2D", "Cork", Vector2(0, 10));
	const test::Properties in_terrain = { { "water_path", NodePath("../../Terrain") } };
	// This must come before the lake joins the group: until then there is no water under the
	// terrain to be found.
	test::expect_warning(cork, "TWInWaterCondition", in_terrain,
			"In Water on Machine: Terrain is not water and holds none. Pick an Area2D or Area3D under Water, or a Terrain with a lake or sea.");
	lake->add_to_group("water");
	// The lake covers x from -50 to 50 and y from 0 to 100. The left edge is in and the right edge
	// is out, and neither the surface line nor the bottom line counts.
	follow(test::Question(cork, "TWInWaterCondition", in_terrain), cork,
			{ { Vector2(0, 0), "no" }, { Vector2(-50, 99), "yes" }, { Vector2(50, 99), "no" },
					{ Vector2(0, 100), "no" } });
	Node *net = box("Area2D", "Net", Vector2(0, -50), Vector2(20, 20));
	// The net reaches 10 from its middle, and its lower edge is what counts: at -11 it ends at -1,
	// above the water, and at -9 it ends at 1, inside. At x = 70 it starts at 60, beside the lake.
	follow(test::Question(net, "TWInWaterCondition"), net,
			{ { Vector2(0, -11), "no" }, { Vector2(0, -9), "yes" }, { Vector2(70, 50), "no" } });
}
