// The kinds that look, listen, tell others and offer things to be used.

#include "stage.hpp"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/classes/input_event_key.hpp>

using namespace godot;
using namespace test;

namespace {

// A thing to use: its machine goes from Shut to Open on USED and keeps the user. Open has no way
// out, so an opened chest is no longer offered. Tests reach the machine as child 0.
Node *chest(const Stage &p_stage, const char *p_name, double p_x, const char *p_prompt = "") {
	Node *thing = p_stage.add("Node", p_name, p_x, 0, "usable");
	in_tree(machine(design(Array::make(state("Shut", { { "USED", "Open", "user" } }), state("Open")),
					{ { "variables", Array::make(variable("prompt", p_prompt), variable("user", Variant())) } })),
			thing);
	return thing;
}

// The release matters as much as the press: without it the second tap would find the key still
// down.
void tap_e() {
	for (const bool is_down : { true, false }) {
		Input::get_singleton()->parse_input_event(resource(
				"InputEventKey", { { "keycode", KEY_E }, { "physical_keycode", KEY_E }, { "pressed", is_down } }));
		play(2);
	}
}

// The last false lets find_child() return nodes without an owner, as those made in code are.
Node *floating_prompt() {
	return tree()->get_root()->find_child("Prompt", true, false);
}

} // namespace

TEST("Look For Target tells what comes into view, what was there already, and what is lost") {
	const Stage stage(true);
	Node *thief = stage.add("Node", "Thief", 5, 0, "thieves");
	Node *body = stage.add("Node", "Guard", 0, 0);
	Node *senses = give_senses(body, { { "sight_range", 20 }, { "remember_for", 0.2 } });
	const Properties watch = { { "look_for", "thieves" }, { "store_target_in", "it" } };
	Actor guard(body, "TWLookForTargetAction", watch);
	CHECK_EQ(value_in(guard.machine, "it"), Variant(thief));
	CHECK_EQ(guard.events(3), "Spotted:Thief");
	CHECK(guard.is_finished());

	thief->set("position", stage.place(50, 0));
	CHECK_EQ(guard.events(3), "");
	// What is only remembered is no news.
	Actor late(body, "TWLookForTargetAction", watch);
	CHECK_EQ(late.events(2), "");
	late.machine->call("stop");
	thief->set("position", stage.place(5, 0));
	CHECK_EQ(guard.events(2), "Spotted:Thief");
	thief->set("position", stage.place(50, 0));
	CHECK_EQ(guard.events(20), "Lost");
	CHECK_EQ(value_in(guard.machine, "it"), Variant());
	CHECK_EQ(late.events(), "");
	// It was lost between two states that look.
	CHECK_EQ(Actor(body, "TWLookForTargetAction", watch, thief).events(2), "Lost");
	// Three machines have looked. The stopped one has let go of the signal, so two connections are
	// left.
	CHECK_EQ(senses->get_signal_connection_list("lost").size(), 2);
}

TEST("A look that ends its own state leaves nobody listening") {
	const Stage stage(true);
	stage.add("Node", "Thief", 5, 0, "player");
	Node *body = stage.add("Node", "Guard", 0, 0);
	Node *senses = give_senses(body);
	// The order counts: the first action has to listen for `spotted` before the look starts, so
	// that what the look finds can end its own state.
	const Array actions = Array::make(
			resource("TWEventOnSignalAction",
					{ { "node_path", "../Perception" }, { "signal_name", "spotted" }, { "event_name", "seen" } }),
			resource("TWLookForTargetAction"));
	Node *guard = in_tree(machine(design(Array::make(
								  state("Watch", { { "seen", "Run" } }, { { "actions", actions } }), state("Run")))),
			body);
	play(2);
	CHECK_EQ(state_of(guard), "Run");
	CHECK(!senses->has_connections("spotted"));
	CHECK(!senses->has_connections("lost"));
}

// Near, at 10, has a machine but no Perception; Far, at 10.1, has a Perception but no machine;
// either counts. So 5 reaches nobody, 10 reaches Near, as the edge belongs to the range, and 0
// sets no limit and reaches both.
TEST("An alarm reaches the allies in range who can hear it") {
	Reports reports;
	const Stage stage(false);
	Node *thief = stage.add("Node", "Thief", 90, 0);
	Node *body = stage.add("Node", "Guard", 0, 0, "guards");
	const auto raise = [&](double within) {
		Actor guard(body, "TWAlertAlliesAction",
				{ { "target_variable", "it" }, { "within", within }, { "store_count_in", "told" },
						{ "nobody_event", "alone" } },
				thief);
		const String outcome = vformat("%s %s", value_in(guard.machine, "told"), guard.events()).strip_edges();
		memdelete(guard.machine);
		return outcome;
	};
	for (const char *name : { "A", "B", "C", "D" }) {
		stage.add("Node", name, 1, 0, "guards");
	}
	Actor near(stage.add("Node", "Near", 10, 0, "guards"));
	Node *senses = give_senses(stage.add("Node", "Far", 10.1, 0, "guards"));

	CHECK_EQ(raise(5), "0 alone");
	CHECK(reports.take().begins_with(
			"Alert Allies on Machine: A, B, C and others in reach, but with no Machine to take Alerted"));
	CHECK_EQ(raise(10), "1");
	CHECK_EQ(near.events(), "Alerted:Thief");
	CHECK_EQ(senses->get("target"), Variant());
	CHECK_EQ(raise(0), "2");
	CHECK_EQ(senses->get("target"), Variant(thief));
	// A to D are still in reach, but bring no warning once somebody has been told.
	CHECK_EQ(reports.take(), "");
}

TEST("A noise is heard within both ranges, in its own world, and not by its maker") {
	Reports reports;
	const Stage flat(true);
	const Stage solid(false);
	const auto listener = [](const Stage &stage, const char *name, double x, double range,
								  const char *group = nullptr) {
		Node *body = stage.add("Node", name, x, 0, group);
		give_senses(body, { { "hearing_range", range } });
		return body;
	};
	Node *maker = listener(flat, "Maker", 0, 99);
	Node *on_edge = listener(flat, "OnEdge", 15, 15);
	Actor hearer(on_edge);
	listener(flat, "TooFar", 15.1, 99);
	listener(flat, "HardOfHearing", 5, 4);
	listener(flat, "Ann", 1, 0, "old");
	listener(flat, "Bob", 1, 0, "old");
	listener(solid, "Elsewhere", 1, 99);

	CHECK_EQ(value_in(Actor(maker, "TWMakeNoiseAction", { { "store_count_in", "n" } }).machine, "n"), Variant(1));
	CHECK_EQ(hearer.events(), "HEARD");
	CHECK_EQ(reports.take(), "");
	// In 2D the z is dropped: from 15, 0 to 29, 1 it is about 14.04, within 15. With the 7 it
	// would be about 15.68 and go unheard.
	Actor(maker, "TWMakeNoiseAction", { { "at", 1 }, { "place", Vector3(29, 1, 7) } });
	CHECK_EQ(on_edge->get_child(0)->get("last_heard_position"), Variant(Vector2(29, 1)));
	Actor(maker, "TWMakeNoiseAction", { { "only_group", "old" } });
	CHECK(reports.take().contains("Ann, Bob would hear it, but their Perception has Hearing Range 0"));
}

// The machine hangs under the stage's root, not under the teller, so it outlives the body that the
// first ally's event frees in the middle of the telling.
TEST("All are told although the first to hear frees the one who tells") {
	for (const char *kind : { "TWAlertAlliesAction", "TWMakeNoiseAction" }) {
		const Stage stage(true);
		const auto ally = [&](const char *name) {
			Node *body = stage.add("Node", name, 1, 0, "guards");
			give_senses(body);
			return Actor(body);
		};
		const Actor first = ally("First");
		Actor second = ally("Second");
		Node *body = stage.add("Node", "Teller", 0, 0);
		first.on_event([body] { memdelete(body); });
		const Array states = Array::make(state("Only", {}, { { "actions", Array::make(resource(kind)) } }));
		in_tree(node("TWMachine", "Machine", { { "template", design(states) }, { "target_path", "../Teller" } }),
				stage.root);
		CHECK(!second.events().is_empty());
	}
}

// Hidden and Rock are nearest but passed over, one invisible and the other without a machine. Near
// at 1 comes before OnEdge at 2, and Far at 2.1 is out of reach.
TEST("The nearest thing that would react is offered, prompted for and used") {
	Reports reports;
	for (const bool in_2d : { true, false }) {
		const Stage stage(in_2d);
		chest(stage, "Hidden", 0.5)->set("visible", false);
		stage.add("Node", "Rock", 0.5, 0, "usable");
		Node *near = chest(stage, "Near", 1, "to open");
		Node *on_edge = chest(stage, "OnEdge", 2);
		chest(stage, "Far", 2.1);
		Node *body = stage.add("Node", "Player", 0, 0);
		const Actor player(body, "TWInteractionAction", { { "store_in", "it" } });
		play(3);
		CHECK_EQ(value_in(player.machine, "it"), Variant(near));
		Node *prompt = floating_prompt();
		REQUIRE(prompt);
		CHECK_EQ(prompt->get("text"), Variant("E to open"));
		const Vector2 size = in_2d ? Vector2(prompt->get("size")) : Vector2();
		// In 2D the prompt is centred over the thing with its lower edge 34 above it: a size of 60
		// by 20 would put it at -29, -54.
		CHECK_EQ(prompt->get("global_position"),
				in_2d ? Variant(Vector2(1 - size.x / 2, -34 - size.y)) : Variant(Vector3(1, 1.35, 0)));

		// Near is open after this and reacts to nothing more, so the offer moves to OnEdge, which
		// has no words of its own.
		tap_e();
		CHECK_EQ(value_in(near->get_child(0), "user"), Variant(body));
		CHECK_EQ(state_of(on_edge->get_child(0)), "Shut");
		CHECK_EQ(prompt->get("text"), Variant("E to use"));
		tap_e();
		CHECK_EQ(value_in(player.machine, "it"), Variant());
		CHECK(!prompt->get("visible").booleanize());
		// With nothing to offer the prompt is just hidden; it goes when the action stops, so the
		// next round doesn't find it.
		player.machine->call("stop");
		play();
		CHECK(!floating_prompt());
		CHECK_EQ(reports.take(),
				"Interaction on Machine: Rock is in usable but has no machine, so pressing E cannot tell it it was used. Give it a machine with a way out on USED.");
	}
}

TEST("A prompt floats just over the meshes of a thing that is in reach as the scene begins, or stands in a picked node") {
	Reports reports;
	const Stage stage(false);
	Node *thing = chest(stage, "Chest", 1);
	// A BoxMesh is 1 high, so its top is at 0.5 and the prompt 0.35 above that. The bounds of the
	// lamp and the sparks are far larger and would lift it if they counted.
	in_tree(node("MeshInstance3D", "Box", { { "mesh", resource("BoxMesh") } }), thing);
	in_tree(node("OmniLight3D", "Lamp"), thing);
	in_tree(node("GPUParticles3D", "Sparks"), thing);

	Node *scene = node("Node3D", "Scene");
	doing("TWInteractionAction", {}, {}, scene);
	// The scene becomes the current one on entering the tree, before the machine in it is ready,
	// as when a game starts with it.
	scene->connect("tree_entered", callable([scene](const Array &) {
		tree()->set_current_scene(scene);
		return Variant();
	}));
	in_tree(scene);
	play(2);
	REQUIRE(floating_prompt());
	CHECK_EQ(floating_prompt()->get_parent()->get_name(), StringName("Scene"));
	CHECK(floating_prompt()->get("visible").booleanize());
	CHECK(Vector3(floating_prompt()->get("global_position")).is_equal_approx(Vector3(1, 0.85, 0)));

	Node *button = in_tree(node("Button", "Hint", { { "visible", false } }), stage.root);
	const Actor player(stage.add("Node", "Player", 0, 0), "TWInteractionAction",
			{ { "prompt_path", "../../Hint" }, { "prompt", "" } });
	CHECK_EQ(button->get("text"), Variant("E"));
	CHECK(button->get("visible").booleanize());
	player.machine->call("stop");
	// A picked node is part of the scene, so stopping hides it and doesn't free it.
	CHECK(!button->get("visible").booleanize());
	CHECK_EQ(reports.take(), "");
}
