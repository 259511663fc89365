/*
 * Plays the actions that drop items and loot, and checks what lies in the scene, what is left in
 * the bag and which events were told. A test makes a scene, puts a Holder in it as the first
 * child, fills its bag, runs an action on its body and then reads the pickups that follow it among
 * the children. Events, bag and pickups are compared together, since a drop that told one thing
 * and did another would lose or double items.
 */
#include "items.hpp"

#include "support/scripts.hpp"

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/node3d.hpp>

using namespace godot;
using namespace test;

namespace {

// What lies in the scene besides its first node, which has dropped it.
std::vector<Node *> pickups_in(const Node *p_scene) {
	std::vector<Node *> pickups;
	// The Holder must join the scene before anything is dropped, or it would be counted as a
	// pickup itself.
	for (int i = 1; i < p_scene->get_child_count(); i++) {
		pickups.push_back(p_scene->get_child(i));
	}
	return pickups;
}

// Reaches static methods by name through ClassDB, so a wrong function name shows only when the
// test runs.
template <typename... Args>
Variant ask_drop_loot(const char *p_function, const Args &...p_arguments) {
	return ClassDBSingleton::get_singleton()->class_call_static("TWDropLootAction", p_function, p_arguments...);
}

} // namespace

TEST("A drop is all that was asked for in one pickup, or nothing") {
	const Item arrow = item("Arrow", { { "stack_size", 5 } });
	// Seven arrows in stacks of five are carried as 5 and 2. A how_many of 0 drops them all, and
	// slots of 0 puts no limit on the pickup. Taking 3 leaves 4; asking for 8 of 7 drops nothing,
	// and a null dropped means that no pickup may appear.
	const struct {
		int how_many, slots;
		const char *events, *left, *dropped;
	} cases[] = {
		{ 3, 1, "dropped Arrow", "4 Arrow", "3 Arrow" },
		{ 0, 0, "dropped Arrow", "", "5 Arrow, 2 Arrow" },
		{ 8, 0, "cannot", "5 Arrow, 2 Arrow", nullptr },
		// The pickup could hold only five of them.
		{ 6, 1, "cannot", "5 Arrow, 2 Arrow", nullptr },
	};
	for (const auto &one : cases) {
		Node *scene = level();
		const Holder hero("Hero", 0, "Node2D", scene);
		hero.carry(arrow, 7);
		const Outcome outcome = act(hero.body, "TWDropItemAction",
				{ { "item", arrow }, { "how_many", one.how_many }, { "pickup_scene", pickup_scene(one.slots) },
						{ "store_pickup_in", "it" } },
				{ { "it", Variant() } });
		play();
		CHECK_EQ(outcome.events, String(one.events));
		CHECK_EQ(hero.carried(), String(one.left));
		// Settled before the lines below reach for child 1, which is there only after a drop.
		REQUIRE(pickups_in(scene).size() == (one.dropped ? 1 : 0));
		if (one.dropped) {
			CHECK_EQ(outcome.values["it"], Variant(scene->get_child(1)));
			CHECK_EQ(contents_of(scene->get_child(1)->get_child(0)), String(one.dropped));
		}
		memdelete(scene);
	}
}

TEST("A pickup's Inventory may set itself up as it joins the scene") {
	// This bag claims no room until it is ready, which a node becomes only in the tree. Asking it
	// for room before adding the pickup to the scene would turn the drop into "cannot".
	const test::Script late("res://late_bag.gd", R"(
		extends TWInventory
		func room_for(item: Resource) -> int:
			return super(item) if is_node_ready() else 0
	)");
	Node *root = node("Node2D", "Pickup");
	Node *inside = bag(root);
	inside->set_script(ResourceLoader::get_singleton()->load("res://late_bag.gd"));
	// PackedScene packs only nodes owned by the root, so without this the pickup would come out
	// with no bag.
	inside->set_owner(root);
	const Ref<PackedScene> scene = resource("PackedScene");
	scene->pack(root);
	memdelete(root);

	const Item arrow = item("Arrow");
	const Holder hero("Hero", 0, "Node2D", level());
	hero.carry(arrow, 7);
	CHECK_EQ(act(hero.body, "TWDropItemAction", { { "item", arrow }, { "how_many", 3 }, { "pickup_scene", scene } })
					 .events,
			"dropped Arrow");
	CHECK_EQ(hero.carried(), "4 Arrow");
}

TEST("A pickup lands beside the node named, in 2D and in 3D") {
	const Item key = item("Key");
	// The offset is added to the place: (10, 20) and (1, 2) give (11, 22). Beside Pack the hero's
	// own place doesn't count, which leaves just the offset. For a missing node not even the
	// offset is used, and the pickup lies at zero.
	const struct {
		const char *kind, *at_path;
		Variant place, offset, lands;
	} cases[] = {
		{ "Node2D", "", Vector2(10, 20), Vector3(), Vector2(10, 20) },
		{ "Node2D", "", Vector2(10, 20), Vector2(1, 2), Vector2(11, 22) },
		{ "Node3D", "", Vector3(1, 2, 3), Vector3(0, 1, 0), Vector3(1, 3, 3) },
		{ "Node3D", "../Pack", Vector3(1, 2, 3), Vector3(0, 1, 0), Vector3(0, 1, 0) },
		{ "Node2D", "../Gone", Vector2(10, 20), Vector2(1, 2), Vector2() },
	};
	Reports reports;
	for (const auto &one : cases) {
		Node *scene = level();
		const Holder hero("Hero", 0, one.kind, scene);
		hero.body->set("position", one.place);
		hero.carry(key);
		act(hero.body, "TWDropItemAction",
				{ { "item", key }, { "pickup_scene", pickup_scene(0, one.kind) }, { "at_path", one.at_path },
						{ "offset", one.offset } });
		REQUIRE(pickups_in(scene).size() == 1);
		CHECK_EQ(scene->get_child(1)->get("global_position"), one.lands);
		// Compares both ways: the row with Gone must warn and the others must not.
		CHECK_EQ(
				reports.take().contains("the node named in At, Gone, was not found"), String(one.at_path) == "../Gone");
		memdelete(scene);
	}
}

TEST("Loot is on the ground and out of the bag before any of it is told, and all is told") {
	Node *scene = level();
	const Holder goblin("Goblin", 0, "Node2D", scene);
	goblin.carry(item("Arrow"), 12);
	goblin.carry(item("Key"));
	const Ref<Resource> clink = resource("AudioStreamWAV");
	const Properties settings = { { "items", Array::make(item("Gem")) }, { "item_chance", 100 }, { "gold_least", 7 },
		{ "gold_most", 7 }, { "gold_goes_into", "coins" }, { "gold_sound", clink } };
	// The callback looks in the bag while the drop is being told, then sends leave in the middle
	// of it. The three item events must still arrive. Gold lies there too but has no event of its
	// own beside items.
	const Outcome outcome = act(goblin.body, "TWDropLootAction", settings, {}, [&](Node *machine) {
		CHECK_EQ(goblin.carried(), "");
		machine->call("send_event", "leave");
	});
	CHECK_EQ(outcome.events, "dropped Gem, dropped Arrow, dropped Key");
	PackedStringArray lying;
	for (const Node *pickup : pickups_in(scene)) {
		lying.push_back(pickup->get_child(0)->get("text"));
	}
	CHECK_EQ(String(", ").join(lying), "Gem, 12 Arrow, Key, 7 gold");
	// Child 0 is the goblin and 1 to 3 are the gem, arrows and key, so the gold is child 4.
	CHECK_EQ(String(scene->get_child(4)->get("gold_variable")), "coins");
	CHECK_EQ(scene->get_child(4)->get("picked_up_sound"), Variant(clink));

	// The bag is empty by now, so gold is all there is and its amount is told. Below, gold_least
	// without gold_most drops nothing.
	CHECK_EQ(act(goblin.body, "TWDropLootAction", { { "gold_least", 3 }, { "gold_most", 3 } }).events, "dropped 3");
	CHECK_EQ(act(goblin.body, "TWDropLootAction",
					 { { "items", Array::make(item("Gem")) }, { "item_chance", 0 }, { "gold_least", 3 } })
					 .events,
			"");
}

TEST("Loot that no pickup was made for stays in the bag, untold") {
	const Item anvil = item("Anvil");
	// Refuses the anvil, and gold too, which comes without an item. The second drop therefore has
	// nothing it can lay down and must tell nothing.
	const test::Script choosy("res://addons/tarnwick/runtime/ground_loot.gd", R"(
		extends Node
		func _show_words() -> void:
			pass
		static func lay(home: Node, _place: Vector2, item: Resource, _count: int, _spread: Vector2) -> Node:
			if not item or item.display_name == "Anvil":
				return null
			var pickup := new()
			home.add_child(pickup)
			return pickup
	)");
	const Holder goblin("Goblin", 0, "Node2D", level());
	goblin.carry(anvil, 2);
	goblin.carry(item("Key"), 3);
	CHECK_EQ(act(goblin.body, "TWDropLootAction", {}).events, "dropped Key");
	CHECK_EQ(act(goblin.body, "TWDropLootAction", { { "gold_least", 1 }, { "gold_most", 1 } }).events, "");
	CHECK_EQ(goblin.carried(), "2 Anvil");
}

TEST("Loot falls in a ring on the floor, or along it in a game seen from the side") {
	enum { FROM_ABOVE, SIDE_ON, PLAYER_SIDE_ON, IN_3D };
	for (const int view : { FROM_ABOVE, SIDE_ON, PLAYER_SIDE_ON, IN_3D }) {
		Node *scene = level();
		const Holder pot("Pot", 0, view == IN_3D ? "Node3D" : "Node2D", scene);
		pot.body->set("position", view == IN_3D ? Variant(Vector3(5, 1, 5)) : Variant(Vector2(500, 100)));
		// The mark that a game is seen from the side counts on the dropping node itself or on a
		// node in the player group.
		if (view == SIDE_ON || view == PLAYER_SIDE_ON) {
			(view == SIDE_ON ? pot.body : pot.pack)->set_meta("tarnwick_side_on", true);
			pot.pack->add_to_group("player");
		}
		pot.carry(item("Shard", { { "stack_size", 1 } }), 30);
		act(pot.body, "TWDropLootAction", {});
		CHECK(pickups_in(scene).size() == 30);
		for (const Node *pickup : pickups_in(scene)) {
			if (view == IN_3D) {
				const Vector3 away = Vector3(pickup->get("global_position")) - Vector3(5, 1, 5);
				CHECK(away.y == 0 && away.length() > 0.749 && away.length() < 1.751);
			} else {
				// The ring is half as high as it is wide, so y is doubled before measuring: an
				// offset of (30, 10) counts as (30, 20), about 36, which lies between 24 and 56.
				// Seen from the side, y must not change at all.
				const Vector2 away = (Vector2(pickup->get("global_position")) - Vector2(500, 100)) * Vector2(1, 2);
				CHECK(away.length() < 56.01 && (view == FROM_ABOVE ? away.length() > 23.99 : away.y == 0));
			}
		}
		memdelete(scene);
	}
}

TEST("The same seed drops the same loot, and varying an item leaves the original alone") {
	const Ref<Resource> shared = change("speed", 10);
	shared->set_path("res://swift.tres");
	const Item sword = item("Sword",
			{ { "damage", 0.3 },
					{ "changes",
							Array::make(shared, change("luck", 1.5), Variant(), change("weight", -5),
									change("charm", 0)) } });
	sword->set_path("res://sword.tres");
	const String as_made = ask_drop_loot("numbers_of", sword);

	const auto drop_with = [&](int seed) {
		Node *scene = level();
		const Holder goblin("Goblin", 0, "Node2D", scene);
		UtilityFunctions::seed(seed);
		for (int i = 0; i < 40; i++) {
			// The gold limits are given the wrong way round on purpose; amounts must still fall
			// between 2 and 9.
			act(goblin.body, "TWDropLootAction",
					{ { "items", Array::make(sword) }, { "gold_least", 9 }, { "gold_most", 2 } });
		}
		String loot;
		for (const Node *pickup : pickups_in(scene)) {
			const Item copy = pickup->get("item");
			const int how_many = pickup->get("how_many");
			loot += vformat("%s %d ", pickup->get("position"), how_many);
			if (copy.is_null()) {
				CHECK(how_many >= 2 && how_many <= 9);
				continue;
			}
			const Dictionary numbers = ask_drop_loot("numbers_of", copy);
			const PackedFloat64Array amounts = numbers["changes"];
			loot += Variant(numbers).stringify();
			// A fifth more or less than 0.3 would round to nothing, yet the damage must come out
			// as 1.
			CHECK_EQ(double(numbers["damage"]), 1.0);
			// Whole amounts stay whole and move by at most a fifth, so 10 gives 8 to 12. The
			// fraction 1.5 must really move, and 0 stays 0. The empty entry keeps its index 2,
			// which puts weight at 3 and charm at 4.
			CHECK(amounts[0] >= 8 && amounts[0] <= 12 && amounts[0] == Math::round(amounts[0]));
			CHECK(amounts[1] >= 1.2 && amounts[1] <= 1.8 && amounts[1] != 1.5);
			CHECK(amounts[3] >= -6 && amounts[3] <= -4 && amounts[4] == 0);

			// As a saved game brings it back.
			CHECK_EQ(copy->get_meta(ask_drop_loot("varied_from")), Variant("res://sword.tres"));
			CHECK_EQ(Item(ask_drop_loot("with_numbers", sword, numbers))->call("key"), copy->call("key"));
		}
		memdelete(scene);
		return loot;
	};
	const String first = drop_with(1);
	// Makes sure a sword fell at all, since the checks in the loop pass over gold.
	CHECK(first.contains("damage"));
	CHECK(drop_with(2) != first);
	CHECK_EQ(drop_with(1), first);
	CHECK_EQ(String(ask_drop_loot("numbers_of", sword)), as_made);
}
