/*
 * Plays the item actions against real Inventories: carrying, wearing, giving, picking, using and
 * showing items. A Holder supplies a body with a pack and a worn Inventory, and act runs one
 * action on that body and hands back the events told and the variables left behind. The tests then
 * compare events with the contents of both Inventories and with the damage stat, because an action
 * must leave all three in agreement even when it refuses. Later tests press on the order of steps
 * inside an action: machines that react to a stat in the middle of it, thousands of random moves,
 * and listeners that free the machine while it acts.
 */
#include "items.hpp"

#include "support/scripts.hpp"

#include <random>

using namespace godot;
using namespace test;

TEST("Item actions read as what they do") {
	const Item arrow = item("Arrow");
	const Item potion = item("Potion", { { "used_up", true } });
	const Array two = Array::make(arrow, potion);
	// Variables are named in place of the item or number they hold, so price and it give "Take
	// price it out of Shop". A how_many of 0 reads as every, a chance of 12.9 is cut to 12%, and
	// an amount of -2 turns the plus into a minus. An order of 7, which is none of the known ones,
	// falls back to ordering by name.
	expect_captions({
			{ "TWAddItemAction", { { "item", arrow }, { "how_many", 3 } }, "Put 3 Arrow in the inventory" },
			{ "TWRemoveItemAction",
					{ { "item_variable", "it" }, { "how_many_variable", "price" }, { "bag_path", "../Shop" } },
					"Take price it out of Shop" },
			{ "TWGiveItemAction", {}, "Give (pick one) to this machine" },
			{ "TWGiveItemAction", { { "what", 1 }, { "item", arrow }, { "machine_path", "../Hero" } },
					"Take Arrow back from Hero" },
			{ "TWCountItemAction", {}, "Count the nothing in the inventory into how many" },
			{ "TWCountItemAction", { { "counts", 2 } }, "Count the slots the inventory has free into how many" },
			{ "TWMoveItemAction", {}, "Move everything to the other inventory" },
			{ "TWMoveItemAction", { { "item", arrow }, { "how_many", 0 }, { "to_path", "../Chest" } },
					"Move every Arrow to Chest" },
			{ "TWPickItemAction", { { "items", two } }, "item = an item from 2 not seen yet" },
			{ "TWOfferItemAction", { { "store_in", "" }, { "not_taken_this_run", false } },
					"(pick one) = an item offered from 0" },
			{ "TWSortInventoryAction", { { "order", 2 } }, "Order the inventory with the rarest first" },
			{ "TWSortInventoryAction", { { "order", 7 } }, "Order the inventory by name" },
			{ "TWDropItemAction", { { "item", arrow }, { "how_many", 0 } }, "Drop every Arrow" },
			{ "TWDropLootAction", { { "items", two }, { "item_chance", 12.9 }, { "gold_most", 5 } },
					"Drop 12% an item from 2 and 0 to 5 gold and what it carries" },
			{ "TWDropLootAction", { { "drops_what_it_carries", false } }, "Drop nothing yet" },
			{ "TWEquipItemAction", { { "item", arrow } }, "Wear Arrow" },
			{ "TWUnequipItemAction", {}, "Take off nothing yet" },
			{ "TWUnequipItemAction", { { "slot", "head" } }, "Take off what is worn in head" },
			{ "TWModifyStatAction",
					{ { "variable_name", "speed" }, { "amount", -2 }, { "source", "mud" }, { "for_seconds", 1.5 } },
					"speed - 2 (mud) for 1.5 s" },
			{ "TWModifyStatAction", { { "change", 1 }, { "amount", 2 } }, U"(pick one) × 2" },
			{ "TWModifyStatAction", { { "variable_name", "speed" }, { "change", 2 } },
					"Take away the unnamed change from speed" },
			{ "TWShowItemAction", { { "item", arrow }, { "picture_path", "A" }, { "line_path", "B" } },
					"Show Arrow's picture, line" },
			{ "TWUseItemAction", {}, "Use (pick one)" },
			{ "TWUseItemAction", { { "item", potion } }, "Use Potion from the inventory" },
			{ "TWUseItemAction", { { "item", arrow } }, "Use Arrow when charge is full" },
	});
}

TEST("The inspector shows the settings that count for the item at hand") {
	// The hidden names are joined with spaces in the order the property list gives them, so the
	// order within a row matters. A used up item hides the charge settings and any other hides the
	// bag settings. With item_variable the item is known only during play, so nothing may be
	// hidden.
	const struct {
		const char *kind;
		Properties settings;
		const char *hidden;
	} cases[] = {
		{ "TWGiveItemAction", { { "what", 1 } }, "item_event" },
		{ "TWCountItemAction", { { "counts", 1 } }, "item item_variable" },
		{ "TWMoveItemAction", {}, "how_many how_many_variable" },
		{ "TWMoveItemAction", { { "item_variable", "it" } }, "" },
		{ "TWModifyStatAction", { { "change", 2 } }, "amount stack for_seconds" },
		{ "TWUseItemAction", { { "item", item("Potion", { { "used_up", true } }) } },
				"charge_variable not_ready_event" },
		{ "TWUseItemAction", { { "item", item("Bomb") } }, "bag_path none_left_event" },
		{ "TWUseItemAction", { { "item", item("Bomb") }, { "item_variable", "it" } }, "" },
	};
	for (const auto &one : cases) {
		PackedStringArray hidden;
		for (const Dictionary property : resource(one.kind, one.settings)->get_property_list()) {
			// Looks for a getter declared on the class itself, with inherited ones left out, so
			// that properties of the base classes don't end up in the list.
			const bool is_its_own = ClassDBSingleton::get_singleton()->class_has_method(
					one.kind, "get_" + String(property["name"]), true);
			// A hidden property stays in the list and only loses its editor flag. It is still
			// there to be saved and set.
			if (is_its_own && !(int64_t(property["usage"]) & PROPERTY_USAGE_EDITOR)) {
				hidden.push_back(property["name"]);
			}
		}
		CHECK_EQ(String(" ").join(hidden), String(one.hidden));
	}
}

TEST("Without an Inventory, an item or a machine, an item action says so and finishes") {
	const Item sword = weapon("Sword", 2);
	const Item potion = item("Potion", { { "used_up", true } });
	// The number from a variable is cut towards zero before it is judged and quoted: -2.9 is told
	// as -2. These rows run without the Holder's Inventories, so what is missing is the bag, the
	// item, the stat or the node that a path names.
	expect_warnings({
			{ "TWAddItemAction", { { "how_many_variable", "n" } },
					"Add Item on Machine: how many is -2 (from n), so nothing is put in", "Node", { { "n", -2.9 } } },
			{ "TWAddItemAction", {},
					"Add Item on Machine: there is no Inventory to put anything in. Add an Inventory node under Self," },
			{ "TWRemoveItemAction", { { "how_many", 0 } }, "Remove Item on Machine: how many is 0, so" },
			{ "TWCountItemAction", { { "bag_path", "../Chest" } },
					"Count Item on Machine: there is no Inventory to count in. Add an Inventory node under Chest," },
			{ "TWGiveItemAction", { { "what", 1 } },
					"Give Item on Machine: no item is picked under Item, so nothing is taken back." },
			{ "TWGiveItemAction", { { "machine_path", "../Gone" } },
					"Give Item on Machine: the node named in Machine was not found, so" },
			{ "TWMoveItemAction", {},
					"Move Item on Machine: it needs an Inventory at both ends, and From is missing." },
			{ "TWPickItemAction", { { "store_in", "" } }, "Pick Item on Machine has no Store In" },
			{ "TWOfferItemAction", { { "store_in", "" } }, "Offer Item on Machine has no Store In" },
			{ "TWSortInventoryAction", {}, "Sort Inventory on Machine: there is no Inventory" },
			{ "TWDropItemAction", {}, "Drop Item on Machine: there is no Inventory" },
			{ "TWDropLootAction", {},
					"Drop Loot on Machine drops loot onto the floor where Owner is, and Owner has no place",
					"Control" },
			{ "TWEquipItemAction", {}, "Equip Item on Machine: it needs two Inventories" },
			{ "TWUnequipItemAction", {}, "Unequip Item on Machine: it needs two Inventories" },
			{ "TWModifyStatAction", {}, "Modify Stat on Machine has no stat picked" },
			{ "TWModifyStatAction", { { "variable_name", "n" }, { "source", " " } },
					"Modify Stat on Machine has no Source", "Node", { { "n", 1 } } },
			{ "TWShowItemAction", { { "picture_path", ".." } },
					"Show Item on Machine: Owner is a Node2D, so no picture is shown.", "Node2D" },
			{ "TWShowItemAction", { { "line_path", "../Gone" }, { "run_mode", 1 } },
					"Show Item on Machine: the node named in Line, Gone, was not found, so the item's line is not shown. Line wants",
					"Node", {}, false },
			{ "TWShowItemAction", { { "item_variable", "it" }, { "run_mode", 1 } }, "it on Machine holds", "Node",
					{ { "it", 3 } }, false },
			{ "TWUseItemAction", {}, "Use Item on Machine: no item is picked" },
			{ "TWUseItemAction", { { "item", potion } },
					"Use Item on Machine: Potion is used up when used, but there is no Inventory" },
	});

	// With both Inventories, which stay as they are.
	const Holder hero("Hero");
	hero.carry(sword);
	// A node with no Machine on it or above it, placed beside the hero. A machine under the hero's
	// body reaches it by going up twice, as ../../Rock.
	in_tree(node("Node", "Rock"));
	// Rows without events expect the action to warn and tell nothing. Those with "cannot" are
	// refusals that the machine must also be able to react to.
	const struct {
		const char *kind;
		Properties settings;
		const char *warning;
		const char *events = "";
	} cases[] = {
		{ "TWAddItemAction", { { "item_variable", "it" } },
				"there is no item in the variable it, so there is nothing to put in" },
		{ "TWRemoveItemAction", {}, "no item is picked under Item, so there is nothing to take out." },
		{ "TWCountItemAction", {}, "so there is nothing to count." },
		{ "TWGiveItemAction", { { "machine_path", "../../Rock" } }, "Rock has no Machine on it or above it" },
		{ "TWMoveItemAction", {}, "and To is missing" },
		{ "TWMoveItemAction", { { "to_path", "../Worn" }, { "item_variable", "it" } }, "so nothing is moved." },
		{ "TWDropItemAction", {}, "so there is nothing to put down." },
		{ "TWDropItemAction", { { "item", sword } }, "nowhere for Sword to go", "cannot" },
		{ "TWDropItemAction", { { "item", sword }, { "pickup_scene", pickup_scene(-1) } }, "has no Inventory on it",
				"cannot" },
		{ "TWEquipItemAction", { { "from_path", "../Worn" } }, "the carried Inventory is missing" },
		{ "TWEquipItemAction", {}, "so there is nothing to wear." },
		{ "TWEquipItemAction", { { "item", potion } }, "Potion goes in no slot Worn has", "cannot" },
		{ "TWEquipItemAction", { { "item", sword }, { "on_path", "../../Rock" } },
				"Rock has no Machine on it, so there is nobody for Sword", "cannot" },
		{ "TWUnequipItemAction", { { "item", potion } }, "no Slot is named and the item's Equips To is empty",
				"cannot" },
		{ "TWUnequipItemAction", { { "slot", "tail" } },
				"Worn has no slot called tail, so nothing can be taken off it. Its Slot Names are hand, head.",
				"cannot" },
		{ "TWUnequipItemAction", { { "slot", "hand" }, { "on_path", "../Gone" } }, "nobody whose changes to undo",
				"cannot" },
	};
	Reports reports;
	for (const auto &one : cases) {
		CHECK_EQ(act(hero.body, one.kind, one.settings).events, String(one.events));
		const String told = reports.take();
		// Compares the warning with itself when it is found in a single line of report. Otherwise
		// the whole report goes into the comparison, so a failure shows what was really said,
		// including a second warning that should not be there.
		CHECK_EQ(told.contains(one.warning) && !told.contains("\n") ? String(one.warning) : told, String(one.warning));
		// Checked after every row, so a refusal that took the sword out before giving up is caught
		// at the row that did it.
		CHECK_EQ(hero.carried(), "1 Sword");
	}
}

TEST("Every item action finishes without the add-on's scripts") {
	std::vector<std::string> scripts;
	for (const char *name : { "item", "bag", "tarnwick_items", "tarnwick_stats", "ground_loot" }) {
		scripts.push_back(std::string("res://addons/tarnwick/runtime/") + name + ".gd");
	}
	// The scripts that items, bags and stats are built on are left out of this game, which is why
	// a plain Resource serves as the item below.
	begin_without(scripts);
	Reports reports;
	Node *hero = in_tree(node("Node2D", "Hero"));
	const Ref<Resource> thing = resource("Resource");
	for (const char *kind : { "TWAddItemAction", "TWGiveItemAction", "TWPickItemAction", "TWOfferItemAction",
				 "TWNewRunAction", "TWDropLootAction", "TWModifyStatAction" }) {
		// One set of settings serves all these kinds. Nothing is compared afterwards; what matters
		// is that each action comes back instead of calling into a script that isn't there.
		act(hero, kind,
				{ { "item", thing }, { "items", Array::make(thing) }, { "gold_most", 5 }, { "variable_name", "n" } });
	}
}

TEST("Items are added, counted, moved, sorted and removed, and what doesn't fit stays where it was") {
	const Item arrow = item("Arrow", { { "stack_size", 10 }, { "type", "weapon" } });
	const Item gem = item("Gem", { { "rarity", 2 }, { "type", "treasure" } });
	const Holder hero("Hero", 2);
	const Holder chest("Chest");
	const Properties number = { { "n", 99 } };
	// The variable starts at 99, so an action that stored nothing would be noticed. A counts of 0
	// gives how many of the item there are, 1 the slots in use and 2 the slots free.
	const auto count = [&](const Holder &holder, int counts) {
		return int(act(holder.body, "TWCountItemAction",
				{ { "counts", counts }, { "item", arrow }, { "store_in", "n" } }, number)
						   .values["n"]);
	};
	// Moves from the chest to the hero and puts the event and the number moved in one text. An
	// empty item stands for everything, and how_many is then ignored.
	const auto loot = [&](const Variant &what, int how_many) {
		const Outcome outcome = act(chest.body, "TWMoveItemAction",
				{ { "to_path", "../../Hero" }, { "item", what }, { "how_many", how_many }, { "store_moved_in", "n" } },
				number);
		return vformat("%s %d", outcome.events, outcome.values["n"]);
	};

	CHECK_EQ(act(hero.body, "TWAddItemAction", { { "item_variable", "it" }, { "how_many_variable", "n" } },
					 { { "it", arrow }, { "n", 2.9 } })
					 .events,
			"added");
	// 2.9 was cut to 2 arrows, which share one of the two slots.
	CHECK_EQ(count(hero, 2), 1);
	// Two slots of ten hold 20 and 2 are there already, so 18 of the 30 go in. What fits is kept
	// although the event is no_room. Removing is different: asking for 21 of 20 takes none.
	CHECK_EQ(act(hero.body, "TWAddItemAction", { { "item", arrow }, { "how_many", 30 } }).events, "no_room");
	CHECK_EQ(count(hero, 0), 20);
	CHECK_EQ(act(hero.body, "TWRemoveItemAction", { { "item", arrow }, { "how_many", 21 } }).events, "not_enough");
	CHECK_EQ(act(hero.body, "TWRemoveItemAction", { { "item", arrow }, { "how_many", 3 } }).events, "removed");
	CHECK_EQ(hero.carried(), "10 Arrow, 7 Arrow");

	chest.carry(arrow, 15);
	chest.carry(gem);
	// Fifteen arrows make stacks of 10 and 5, and the gem makes the third slot in use. A bag
	// without a limit answers -1 for its free slots.
	CHECK_EQ(count(chest, 1), 3);
	CHECK_EQ(count(chest, 2), -1);
	// The gem comes first by rarity and also by type, since treasure sorts before weapon; by name
	// the arrows lead. No two neighbouring rounds want the same order, so each one has to sort
	// anew.
	for (const auto &[order, sorted] : { std::pair(2, "1 Gem, 10 Arrow, 5 Arrow"),
				 std::pair(0, "10 Arrow, 5 Arrow, 1 Gem"), std::pair(1, "1 Gem, 10 Arrow, 5 Arrow") }) {
		act(chest.body, "TWSortInventoryAction", { { "order", order } });
		CHECK_EQ(chest.carried(), sorted);
	}
	// The hero holds 17 of 20 arrows. One more makes 18, then only 2 of the next 5 fit, and after
	// that not even a part of the rest can move.
	CHECK_EQ(loot(arrow, 1), "moved 1");
	CHECK_EQ(loot(arrow, 5), "no_room 2");
	CHECK_EQ(loot(Variant(), 1), "no_room 0");
	// Two stacks in a bag cut down to one slot must count as 0 free. A plain subtraction would
	// give -1, which already means no limit.
	hero.pack->set("slots", 1);
	CHECK_EQ(count(hero, 2), 0);
	// Zero slots lift the limit. The gem moves once and a second try finds none, told as no_room
	// with 0 moved. The last 12 arrows then join the 20, which makes 32.
	hero.pack->set("slots", 0);
	CHECK_EQ(loot(gem, 0), "moved 1");
	CHECK_EQ(loot(gem, 0), "no_room 0");
	CHECK_EQ(loot(Variant(), 1), "moved 12");
	CHECK_EQ(count(hero, 0), 32);
	CHECK_EQ(chest.carried(), "");
}

TEST("What is worn changes the stats, and stays on when there is no room for it") {
	const Item sword = weapon("Sword", 2);
	const Item axe = weapon("Axe", 5);
	const Item dart = item("Dart", { { "equips_to", "hand" } });
	const Item hat = item("Hat", { { "equips_to", "head" } });
	const Holder hero("Hero", 2);
	// Puts the event, both Inventories and the damage in one text, so each step shows at once that
	// nothing else moved. Bare hands do 1, the sword adds 2 and the axe adds 5. The steps build on
	// each other and can't be reordered.
	const auto after = [&](const char *kind, const Properties &settings) {
		const String events = act(hero.body, kind, settings).events;
		return vformat("%s; wears %s; has %s; does %d", events, contents_of(hero.worn), hero.carried(), hero.damage());
	};
	hero.carry(sword);
	hero.carry(axe);
	// The dart fits the hand but isn't carried, so it can't be put on.
	CHECK_EQ(after("TWEquipItemAction", { { "item", dart } }), "cannot; wears ; has 1 Sword, 1 Axe; does 1");
	CHECK_EQ(after("TWEquipItemAction", { { "item", axe } }), "equipped Axe; wears 1 Axe; has 1 Sword; does 6");
	hero.carry(dart, 2);
	// The sword's slot takes the axe; one dart of two leaves none for the sword.
	CHECK_EQ(after("TWEquipItemAction", { { "item", sword } }),
			"equipped Sword; wears 1 Sword; has 2 Dart, 1 Axe; does 3");
	// Wearing one of the two darts leaves the other in its slot, and the axe fills the second. The
	// sword would have nowhere to go, so the swap is refused before anything changes.
	CHECK_EQ(after("TWEquipItemAction", { { "item", dart } }), "cannot; wears 1 Sword; has 2 Dart, 1 Axe; does 3");
	CHECK_EQ(after("TWUnequipItemAction", { { "slot", "hand" } }), "cannot; wears 1 Sword; has 2 Dart, 1 Axe; does 3");
	// More stacks than slots: the axe could not come back.
	hero.pack->set("slots", 1);
	CHECK_EQ(after("TWEquipItemAction", { { "item", axe } }), "cannot; wears 1 Sword; has 2 Dart, 1 Axe; does 3");

	// It has a name for a second slot, but only one slot.
	hero.pack->set("slots", 4);
	hero.worn->set("slots", 1);
	hero.carry(hat);
	CHECK_EQ(
			after("TWEquipItemAction", { { "item", hat } }), "cannot; wears 1 Sword; has 2 Dart, 1 Axe, 1 Hat; does 3");
	// Nor could the hat come back into a bag with more stacks than slots.
	hero.pack->set("slots", 1);
	CHECK_EQ(
			after("TWEquipItemAction", { { "item", hat } }), "cannot; wears 1 Sword; has 2 Dart, 1 Axe, 1 Hat; does 3");
	hero.pack->set("slots", 4);
	// The axe is in the bag, not worn. Naming an item that isn't on must not take off whatever
	// else fills its slot.
	CHECK_EQ(after("TWUnequipItemAction", { { "item", axe } }),
			"cannot; wears 1 Sword; has 2 Dart, 1 Axe, 1 Hat; does 3");
	// Four slots are just enough: darts, axe and hat fill three and the sword takes the last. The
	// damage falls back to 1.
	CHECK_EQ(after("TWUnequipItemAction", { { "item", sword } }),
			"taken_off Sword; wears ; has 2 Dart, 1 Axe, 1 Hat, 1 Sword; does 1");
}

TEST("A machine that fills the bag when its stat falls doesn't take the room of what came off") {
	const Item sword = weapon("Sword", 2);
	// A single slot is what makes the order show: it is free while the sword is worn, and both the
	// sword and a stone will want it.
	const Holder hero("Hero", 1);
	hero.carry(sword);
	// With the value 2 this holds at a damage of 1 and not at 3, the damage with the sword on.
	const Ref<Resource> is_weak =
			resource("TWVariableCondition", { { "variable_name", "damage" }, { "test", 4 }, { "value", 2 } });
	const Ref<Resource> watch =
			resource("TWCheckAction", { { "condition", is_weak }, { "true_event", "weak" }, { "run_mode", 1 } });
	const Ref<Resource> grab = resource("TWAddItemAction", { { "item", item("Stone") } });
	const Array states = Array::make(state("Idle", { { "armed", "Watching" } }),
			state("Watching", { { "weak", "Grabbing" } }, { { "actions", Array::make(watch) } }),
			state("Grabbing", {}, { { "actions", Array::make(grab) } }));
	Node *watcher = in_tree(
			machine(design(states, { { "variables", Array::make(variable("damage", 1.0)) } }), "Watcher"), hero.body);

	act(hero.body, "TWEquipItemAction", { { "item", sword }, { "on_path", "../Watcher" } });
	// Sent only after the sword is on. Before that the damage is 1, and the watcher would go for
	// the stone at once.
	watcher->call("send_event", "armed");
	// The falling stat sends the watcher to Grabbing in the middle of this action. The sword must
	// be back in the bag by then; if its change were undone first, the stone would take the only
	// slot.
	act(hero.body, "TWUnequipItemAction", { { "item", sword }, { "on_path", "../Watcher" } });
	CHECK_EQ(state_of(watcher), "Grabbing");
	CHECK_EQ(hero.carried(), "1 Sword");
}

TEST("What was done with an item is told, though the variable it changed has ended the state") {
	const Item sword = weapon("Sword", 2);
	const Holder hero("Hero", 0, "Node2D", level());
	// Equipping takes one sword out of the pack, and the move after it needs another still there.
	hero.carry(sword, 2);
	bag(hero.body->get_parent(), 0, "Chest");
	const auto after = [&](const char *kind, const Properties &settings) {
		// Holds as soon as the damage is no longer 5, the value each machine starts with.
		const Ref<Resource> has_changed =
				resource("TWVariableCondition", { { "variable_name", "damage" }, { "test", 1 }, { "value", 5 } });
		const Ref<Resource> watch = resource(
				"TWCheckAction", { { "condition", has_changed }, { "true_event", "changed" }, { "run_mode", 1 } });
		const Ref<Resource> action = resource(kind, settings);
		action->set("item", sword);
		// The check stands before the action so that it is already waiting when the damage
		// changes. It then moves the machine to Changed, where only the action's own done event
		// leads on to Told. An action that fell silent once its state had ended would leave the
		// machine in Changed.
		const Array states =
				Array::make(state("Doing", { { "changed", "Changed" } }, { { "actions", Array::make(watch, action) } }),
						state("Changed", { { "done", "Told" } }), state("Told"));
		const Array variables = Array::make(variable("damage", 5.0));
		return state_of(in_tree(machine(design(states, { { "variables", variables } })), hero.body));
	};
	CHECK_EQ(after("TWGiveItemAction", { { "item_event", "done" } }), "Told");
	CHECK_EQ(after("TWEquipItemAction", { { "equipped_event", "done" } }), "Told");
	CHECK_EQ(after("TWMoveItemAction",
					 { { "to_path", NodePath("../../Chest") }, { "store_moved_in", "damage" },
							 { "moved_event", "done" } }),
			"Told");
}

TEST("No item is lost or doubled in thousands of moves between bags that are nearly full") {
	Node *scene = level();
	const Item things[] = { weapon("Sword", 2), weapon("Axe", 5),
		item("Dart", { { "equips_to", "hand" }, { "stack_size", 3 } }),
		item("Hat", { { "equips_to", "head" }, { "stack_size", 2 } }) };
	// Each holder gets a full stack of the four things. That fills A and B to the last slot and
	// leaves C a single free one, so refusals and swaps come up often.
	const Holder holders[] = { Holder("A", 4, "Node2D", scene), Holder("B", 4, "Node2D", scene),
		Holder("C", 5, "Node2D", scene) };
	for (const Holder &holder : holders) {
		for (const Item &thing : things) {
			holder.carry(thing, thing->get("stack_size"));
		}
	}
	const Ref<PackedScene> sack = pickup_scene(1);
	// A fixed seed gives the same moves in every run. The numbers are cut down with a plain
	// remainder because the standard's distributions may differ between libraries.
	std::mt19937 dice(24);
	Dictionary outcomes;
	for (int step = 0; step < 3000; step++) {
		const Holder &who = holders[dice() % 3];
		const Item thing = things[dice() % 4];
		const int how_many = dice() % 4;
		// May be another holder, a dropped sack or the mover itself, so a move into the very bag
		// it comes from is tried too.
		const NodePath other = scene->get_child(dice() % scene->get_child_count())->get_path();
		// The newest sack, or holder C while there are none. It is fetched before the action,
		// which may add another sack behind it.
		Node *last = scene->get_child(scene->get_child_count() - 1);
		String events;
		switch (dice() % 6) {
			case 0:
				events = act(who.body, "TWEquipItemAction", { { "item", thing } }).events;
				break;
			case 1:
				events = act(who.body, "TWUnequipItemAction", { { "slot", thing->get("equips_to") } }).events;
				break;
			case 2:
				events = act(who.body, "TWDropItemAction",
						{ { "item", thing }, { "how_many", how_many }, { "pickup_scene", sack } })
								 .events;
				break;
			case 3:
				events = act(who.body, "TWMoveItemAction",
						{ { "item", thing }, { "how_many", how_many }, { "to_path", other } })
								 .events;
				break;
			// Takes two of the six throws, so sacks are emptied more often than they are dropped
			// and the scene doesn't fill up with them.
			default:
				events = act(who.body, "TWMoveItemAction", { { "from_path", last->get_path() }, { "to_path", ".." } })
								 .events;
				// The first three children are the holders and must stay. Only a sack that has
				// been emptied is freed, or its items would vanish from the count below.
				if (last->get_index() >= 3 && contents_of(last->get_child(0)).is_empty()) {
					memdelete(last);
				}
		}
		// Keeps just the first word, so "dropped Dart" and "dropped Hat" count as one outcome. A
		// step that told nothing would add an empty one and spoil the total at the end.
		outcomes[events.get_slice(" ", 0)] = true;

		// Adds up every bag in the scene and what the three holders wear. Three full stacks went
		// in at the start, so there must be 9 darts after any step, wherever they are.
		int64_t there = 0;
		for (int i = 0; i < scene->get_child_count(); i++) {
			there += int64_t(scene->get_child(i)->get_child(0)->call("count", thing));
			there += i < 3 ? int64_t(holders[i].worn->call("count", thing)) : 0;
		}
		REQUIRE(there == 3 * int64_t(thing->get("stack_size")));
		// The stat must follow the hand: 3 with the sword, 6 with the axe, and 1 with a dart or
		// nothing. This catches a change that was added twice or never undone.
		const Item held = who.worn->call("worn", "hand");
		REQUIRE(who.damage() == (held == things[0] ? 3 : held == things[1] ? 6 : 1));
	}
	// Moved, no room, dropped, equipped, taken off and cannot.
	CHECK_EQ(outcomes.size(), 6);
}

TEST("An item turns up once in a run when picked, and until it is taken when offered") {
	const Item boots = item("Boots", { { "changes", Array::make(change("damage", 4)) } });
	const Item crown = item("Crown", { { "rarity", 3 } });
	const Holder hero("Hero");
	// The variable starts with another item. An action that told none_left without clearing it
	// would give "Oldnone_left", so the bare event shows that the variable is empty.
	const auto choose = [&](const char *kind, const Properties &settings) {
		const Outcome outcome = act(hero.body, kind, settings, { { "item", item("Old") } });
		const Item chosen = outcome.values["item"];
		return chosen.is_valid() ? String(chosen->call("shown_name")) + outcome.events : outcome.events;
	};
	// The empty entry in the middle must be passed over, not picked.
	const Array both = Array::make(boots, Variant(), crown);
	const Properties common_only = { { "items", both }, { "legendary_chance", 0 } };
	// Without legendaries only the boots can come up. Offering them uses nothing up, so they can
	// still be picked, and after that picking has none left. The crown needs the list with its
	// usual chances. Offering goes on until the boots are given.
	CHECK_EQ(choose("TWOfferItemAction", common_only), "Boots");
	CHECK_EQ(choose("TWPickItemAction", common_only), "Boots");
	CHECK_EQ(choose("TWPickItemAction", common_only), "none_left");
	CHECK_EQ(choose("TWPickItemAction", { { "items", both } }), "Crown");
	CHECK_EQ(choose("TWOfferItemAction", common_only), "Boots");

	// The pack has no machine, but the node above it has.
	CHECK_EQ(act(hero.body, "TWGiveItemAction", { { "item", boots }, { "machine_path", "../Pack" } }).events,
			"item Boots");
	// The boots add 4 to a damage of 1. Taking them back further down has to end at 1 again.
	CHECK_EQ(hero.damage(), 5);
	CHECK_EQ(choose("TWOfferItemAction", common_only), "none_left");
	// Starts the run afresh, so both the boots that were given and those that were picked can turn
	// up again. The hero still has their change.
	act(hero.body, "TWNewRunAction", {});
	CHECK_EQ(choose("TWOfferItemAction", common_only), "Boots");
	CHECK_EQ(choose("TWPickItemAction", common_only), "Boots");
	CHECK_EQ(act(hero.body, "TWGiveItemAction", { { "what", 1 }, { "item", boots }, { "machine_path", ".." } }).events,
			"");
	CHECK_EQ(hero.damage(), 1);

	// The editor knows by the list's type what may go in.
	for (const Properties &settings : { Properties(), common_only }) {
		// The list must keep its element type both when it was never set and when it was set from
		// a plain Array.
		CHECK_EQ(Array(resource("TWPickItemAction", settings)->get("items")).get_typed_script(),
				Variant(addon_script("item")));
	}
}

TEST("An item is used up or spends its charge") {
	const Holder hero("Hero");
	const Array stronger = Array::make(change("damage", 1));
	const Item potion = item("Potion", { { "used_up", true }, { "when_used", stronger } });
	// Used up like the potion but set to stay in the bag, which is why one flask is all that
	// remains at the end.
	const Item flask = item("Flask", { { "used_up", true }, { "leaves_the_bag", false }, { "when_used", stronger } });
	const Item water = item("Water", { { "used_up", true } });
	for (const Item &drink : { potion, flask, water }) {
		hero.carry(drink);
	}
	Reports reports;
	CHECK_EQ(act(hero.body, "TWUseItemAction", { { "item", potion } }).events, "");
	// Only one potion was carried. The second use must change nothing, so the damage stays at 1 +
	// 1 = 2.
	CHECK_EQ(act(hero.body, "TWUseItemAction", { { "item", potion } }).events, "none_left");
	CHECK_EQ(hero.damage(), 2);
	// Pack has no machine, so the change lands on the machine that runs the action. Its own damage
	// starts at 7 and becomes 8.
	CHECK_EQ(act(hero.body, "TWUseItemAction", { { "item", flask }, { "on_path", "../Pack" } }, { { "damage", 7 } })
					 .values["damage"],
			Variant(8));
	CHECK(reports.take().ends_with("Pack has no Machine on it, so the item is used on this machine instead."));
	// Water has nothing to change. It is still used up, but a warning says why nothing came of it.
	act(hero.body, "TWUseItemAction", { { "item", water } });
	CHECK(reports.take().contains("it has no When Used changes"));
	CHECK_EQ(hero.carried(), "1 Flask");

	const Item bomb = item("Bomb", { { "charge", 3 }, { "use_event", "boom" } });
	// The bomb needs a charge of 3. With 2.5 nothing is spent; with 3.5 all of it goes, not just
	// the 3 needed. An empty variable is never ready and leaves the charge alone.
	const struct {
		Variant item, charge;
		const char *events;
		Variant left;
	} cases[] = {
		{ bomb, 2.5, "not_ready", 2.5 },
		{ bomb, 3.5, "boom Bomb", 0.0 },
		{ bomb, 3, "boom Bomb", 0 },
		{ item("Dud"), 1, "", 0 },
		{ Variant(), 9, "not_ready", 9 },
	};
	for (const auto &one : cases) {
		const Outcome outcome = act(hero.body, "TWUseItemAction", { { "item_variable", "it" } },
				{ { "it", one.item }, { "charge", one.charge } });
		CHECK_EQ(outcome.events, String(one.events));
		// Compared as text because 0 and 0.0 are equal as Variants. A whole number must stay whole
		// and a float must stay a float.
		CHECK_EQ(UtilityFunctions::var_to_str(outcome.values["charge"]), UtilityFunctions::var_to_str(one.left));
	}
	CHECK_EQ(reports.take(), "");
}

TEST("What is shown of an item follows the variable, and is cleared without one") {
	const Ref<Resource> icon = resource("PlaceholderTexture2D");
	const Item bomb = item(
			"Bomb", { { "icon", icon }, { "line", "Loud" }, { "price", 15 }, { "charge", 3 }, { "active", true } });
	// One row each for 2D, 3D and the interface. Between them they cover the different classes
	// that show a picture or a text.
	const char *displays[][3] = { { "Sprite2D", "Label", "RichTextLabel" }, { "Sprite3D", "Label3D", "Label3D" },
		{ "TextureRect", "Button", "Label" } };
	for (const auto &classes : displays) {
		Node *shelf = in_tree(node("Node", "Shelf"));
		Node *picture = in_tree(node(classes[0], "Picture"), shelf);
		Node *name = in_tree(node(classes[1], "Name"), shelf);
		Node *line = in_tree(node(classes[2], "Line"), shelf);
		// With a run_mode of 1 the action goes on following the variable after its first showing,
		// which the change below depends on.
		Node *shop = doing("TWShowItemAction",
				{ { "run_mode", 1 }, { "item_variable", "it" }, { "picture_path", "../Picture" },
						{ "name_path", "../Name" }, { "line_path", "../Line" }, { "store_price_in", "price" },
						{ "store_charge_in", "charge" }, { "store_active_in", "active" } },
				{ { "it", bomb }, { "price", 0 }, { "charge", 0 }, { "active", false } }, shelf);
		const auto shown = [&] {
			return vformat("%s|%s|%s|%s|%s", name->get("text"), line->get("text"), value_in(shop, "price"),
					value_in(shop, "charge"), value_in(shop, "active"));
		};
		CHECK_EQ(shown(), "Bomb|Loud|15|3|true");
		CHECK(Ref<Resource>(picture->get("texture")) == icon);
		shop->call("set_value", "it", Variant());
		play(2);
		// Without an item each variable gets the empty value of its own type, so the numbers
		// become 0 and the switch false instead of null.
		CHECK_EQ(shown(), "||0|0|false");
		CHECK(Ref<Resource>(picture->get("texture")).is_null());
	}
}

TEST("Whoever hears of a change in an Inventory may free the machine that made it") {
	// A Variant and not a plain pointer, because it can tell whether the object it names has been
	// freed already.
	Variant victim;
	// Each override does the real work first and springs the trap just before it returns. The
	// action that called it therefore comes back to a machine that no longer exists.
	const test::Script trapped("res://addons/tarnwick/runtime/trapped_bag.gd", R"(
		extends TWInventory
		func add(item: Resource, how_many: int) -> int:
			var added := super(item, how_many)
			spring.call()
			return added
		func take(item: Resource, how_many: int) -> void:
			super(item, how_many)
			spring.call()
		func has(item: Resource, how_many := 1) -> bool:
			var is_there := super(item, how_many)
			spring.call()
			return is_there
	)",
			{ { "spring", [&](const Array &) {
				   // Gives null for an empty or freed victim. Filling the store springs the trap
				   // too, before a new victim is set, and an action may spring it more than once.
				   if (Object *alive = victim.get_validated_object()) {
					   memdelete(alive);
				   }
				   return Variant();
			   } } });
	const Item sword = weapon("Sword", 2);
	// Makes the use action go to the bag for the sword, as an item that isn't used up would never
	// spring the trap.
	sword->set("used_up", true);
	Reports reports;
	for (const char *kind : { "TWAddItemAction", "TWRemoveItemAction", "TWDropItemAction", "TWEquipItemAction",
				 "TWUnequipItemAction", "TWUseItemAction" }) {
		Node *scene = level();
		const Holder store("Store", 0, "Node2D", scene);
		store.pack->set_script(addon_script("trapped_bag"));
		store.carry(sword);
		// Gives the unequip action something in the hand to take off.
		store.worn->call("add", weapon("Axe", 5), 1);
		const Ref<Resource> action =
				resource(kind, { { "item", sword }, { "slot", "hand" }, { "pickup_scene", pickup_scene(0) } });
		// All the paths lead to Store, which lies outside the hero, so the Inventories outlive the
		// machine and only the action's own footing is lost.
		for (const char *path : { "bag_path", "from_path", "to_path", "worn_path" }) {
			action->set(path, NodePath("../../Store"));
		}
		Node *hero = in_tree(node("Node2D", "Hero"), scene);
		// The machine waits in Idle so that the victim can be named before the action runs.
		const Array states = Array::make(
				state("Idle", { { "go", "Busy" } }), state("Busy", {}, { { "actions", Array::make(action) } }));
		Node *doomed = in_tree(machine(design(states)), hero);
		victim = hero;
		// After this the hero and the machine may both be gone, so neither pointer may be used
		// again. Only the Variant is asked.
		doomed->call("send_event", "go");
		play();
		// Shows that the trap really went off; without it a kind that never touched the Inventory
		// would pass unnoticed.
		CHECK(!victim.get_validated_object());
		memdelete(scene);
	}
}
