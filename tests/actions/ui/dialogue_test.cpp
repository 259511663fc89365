// Dialogues: which answers are offered, and what is given back however one ends.

#include "ui.hpp"

#include <godot_cpp/classes/resource_loader.hpp>

using namespace godot;
using namespace test;

namespace {

// Plays dialogues built from the runtime scripts and checks what the box shows, which events go
// out and how the player is left. The helpers make lines and answers, a dialogue takes them in
// order, and TWStartDialogueAction plays it in the box, which it finds in the scene when no path
// is given. The tests then act as the reader, by taps, clicks or the box's own signals, and
// compare the box's text. What was said and how quests stand is asked of the scripts themselves,
// not of an instance.
Ref<Resource> script_of(const String &p_name) {
	return ResourceLoader::get_singleton()->load("res://addons/tarnwick/runtime/" + p_name + ".gd");
}

// The script goes on first, because the properties set after it are the ones it declares.
Ref<Resource> made(const char *p_script, const Properties &p_properties = {}) {
	const Ref<Resource> part = resource("Resource", { { "script", script_of(p_script) } });
	with(part.ptr(), p_properties);
	return part;
}

Ref<Resource> answer(const Properties &p_properties) {
	return made("dialogue_answer", p_properties);
}

// The id doubles as the words, so an expected text such as \"Rats\" also tells which line is
// showing. Properties passed in are set last and can replace either.
Ref<Resource> line(const char *p_id, const Properties &p_properties = {}) {
	const Ref<Resource> one = made("dialogue_line", { { "id", p_id }, { "words", p_id } });
	with(one.ptr(), p_properties);
	return one;
}

template <typename... Lines>
Ref<Resource> dialogue(const Lines &...p_lines) {
	return made("dialogue", { { "lines", Array::make(p_lines...) } });
}

Node *new_box() {
	return in_tree(node("PanelContainer", "Box", { { "script", script_of("dialogue_box") } }));
}

// "Guard: Halt [Why?] [Bye]"
String shown_in(Node *p_box) {
	// A closed box is told apart before its labels are read, so words left in them can't pass for
	// an open dialogue.
	if (!p_box->call("is_talking").booleanize()) {
		return "closed";
	}
	String shown = text_in(p_box, "Column/Speaker") + ": " + text_in(p_box, "Column/Words");
	const Node *answers = p_box->get_node_or_null("Column/Answers");
	for (int32_t i = 0; i < answers->get_child_count(); i++) {
		shown += " [" + text_in(answers->get_child(i)) + "]";
	}
	return shown;
}

} // namespace

TEST("A dialogue offers the answers that are open, and follows the one picked") {
	Node *box = new_box();
	const Ref<Resource> quest = made("quest");
	// The empty slot between the answers must be skipped. The second answer opens once the first
	// has set knows, and the first is then gone because it is offered only once. Nowhere is no
	// line of this dialogue, so going there ends it.
	const Ref<Resource> talk = dialogue(
			line("Halt",
					{ { "speaker", "{target}" },
							{ "answers",
									Array::make(
											answer({ { "words", "Why?" }, { "only_once", true }, { "to_line", "Rats" },
													{ "set_variable", "knows" }, { "to_value", true } }),
											Variant(),
											answer({ { "words", "For {gold}" },
													{ "only_if",
															resource("TWVariableCondition",
																	{ { "variable_name", "knows" }, { "test", 6 } }) },
													{ "start_quest", quest }, { "send_event", "hired" },
													{ "to_line", "Nowhere" } })) } }),
			line("Rats", { { "answers_are", 1 }, { "answers", Array::make(answer({ { "to_line", "Halt" } })) } }));
	const Ref<Resource> action =
			resource("TWStartDialogueAction", { { "conversation", talk }, { "finished_event", "done" } });
	// The action lists its own finished event ahead of the answers' events. When the dialogue is
	// played the order is the other way round: hired, then done.
	CHECK_EQ(String(" ").join(action->call("events_sent")), "done hired");

	Screen guard(in_tree(node("Node", "Guard")), action, { { "knows", false }, { "gold", 5 } });
	CHECK_EQ(shown_in(box), "Guard: Halt [Why?]");
	// Only one answer is open, so number 7 fits none and must leave the dialogue where it is.
	box->emit_signal("answered", 7);
	// The first press shows the whole line.
	tap("ui_accept");
	tap("ui_accept");
	// The answer of this line is not offered as a button. The next tap follows it back to Halt.
	CHECK_EQ(shown_in(box), ": Rats");
	CHECK(script_of("conversation")->call("was_said", talk, "Rats").booleanize());
	// After this wait the words are out in full, so a single tap moves on where Halt needed two.
	play(30);
	tap("ui_accept");
	CHECK_EQ(shown_in(box), "Guard: Halt [For 5]");
	CHECK(!guard.is_finished());
	// The number counts the answers on offer, not the slots of the line. \"For 5\" stands third in
	// the array but is 0 here, since the used answer and the empty slot don't count.
	box->emit_signal("answered", 0);
	CHECK_EQ(shown_in(box), "closed");
	CHECK(guard.is_finished());
	CHECK_EQ(guard.events(), "hired done");
	CHECK_EQ(script_of("quests")->call("status_of", quest), Variant(1));
}

TEST("Who has no keyboard reads on by clicks and taps, on the box and on the HUD around it") {
	Node *hud = in_tree(node("Control", "Hud", { { "size", Vector2(1000, 600) } }));
	in_tree(node("Button", "Map", { { "size", Vector2(100, 50) } }), hud);
	Node *box = in_tree(node("PanelContainer", "Box",
								{ { "position", Vector2(0, 400) }, { "size", Vector2(1000, 200) },
										{ "script", script_of("dialogue_box") } }),
			hud);
	const Ref<Resource> talk =
			dialogue(line("One", { { "next_line", "Two" } }), line("Two", { { "next_line", "Three" } }), line("Three"));
	const Screen guard(in_tree(node("Node", "Guard")), "TWStartDialogueAction", { { "conversation", talk } });
	// The first click lands on the Map button, which keeps it, so One stays. The second hits the
	// bare HUD and the third the box, and each moves on by one line. The touch on the HUD then
	// closes the dialogue, as Three leads nowhere.
	const struct {
		const char *with;
		Vector2 at;
		const char *shown;
	} cases[] = {
		{ "InputEventMouseButton", Vector2(50, 25), ": One" },
		{ "InputEventMouseButton", Vector2(500, 100), ": Two" },
		{ "InputEventMouseButton", Vector2(500, 500), ": Three" },
		{ "InputEventScreenTouch", Vector2(500, 100), "closed" },
	};
	for (const auto &[with, at, shown] : cases) {
		// Gives the words time to appear in full, so that the click turns to the next line instead
		// of completing this one.
		play(30);
		point_at(at);
		for (const bool is_pressed : { true, false }) {
			input(with, { { "position", at }, { "pressed", is_pressed }, { "button_index", MOUSE_BUTTON_LEFT } });
		}
		CHECK_EQ(shown_in(box), shown);
	}
}

TEST("The player is given back however a dialogue ends") {
	Node *box = new_box();
	Node *player = in_tree(node("RigidBody3D", "Player", { { "process_mode", Node::PROCESS_MODE_ALWAYS } }));
	player->add_to_group("player");
	const Ref<Resource> talk = dialogue(
			line("Hello",
					{ { "speaker", "Ann" }, { "next_line", "Silence" },
							{ "answers",
									Array::make(answer({ { "send_event", "leave" }, { "to_line", "Never" } })) } }),
			line("Silence"), line("Never"));

	// Reads the two modes that a dialogue changes. \"4 2\" is a disabled player whose body stays
	// active in the physics, and \"3 0\" is what he had before: always processing, and removed
	// from the physics when disabled.
	const auto how_things_stand = [&] {
		return vformat("%s %s", player->get("process_mode"), player->get("disable_mode"));
	};
	// Each way to end comes with the events expected of it. Only reading to the last line sends
	// done. Silence ends the dialogue although Never stands after it in the array, because lines
	// don't run on by themselves.
	const struct {
		std::function<void(Screen &)> end;
		const char *events;
	} endings[] = {
		{ [&](Screen &) {
			 box->emit_signal("moved_on");
			 CHECK_EQ(how_things_stand(), "4 2");
			 box->emit_signal("moved_on");
		 },
				"done" },
		{ [](Screen &ann) { ann.send("leave"); }, "leave" },
		{ [&](Screen &) { box->emit_signal("answered", 0); }, "leave" },
		{ [](Screen &ann) { memdelete(ann.machine); }, "" },
		{ [&](Screen &ann) {
			 // Bob takes over the box while Ann still talks. Her dialogue is finished by that, and
			 // leaving her state afterwards must neither close his nor free the player. When Bob
			 // ends, the player has to get back 3 0, not the held 4 2 that Bob's dialogue found.
			 const Screen bob(box, "TWStartDialogueAction", { { "conversation", dialogue(line("Excuse me")) } });
			 CHECK(ann.is_finished());
			 ann.send("leave");
			 CHECK_EQ(shown_in(box) + ", " + how_things_stand(), ": Excuse me, 4 2");
			 bob.send("leave");
		 },
				"leave" },
		{ [&](Screen &ann) {
			 box->queue_free();
			 play(2);
			 CHECK(ann.is_finished());
			 // The checks after each ending read the box, so a new one has to take the place of
			 // the freed one.
			 box = new_box();
		 },
				"" },
	};
	for (const auto &[end, events] : endings) {
		Screen ann(in_tree(node("Node", "Ann")), "TWStartDialogueAction",
				{ { "conversation", talk }, { "finished_event", "done" } });
		CHECK_EQ(how_things_stand(), "4 2");
		end(ann);
		CHECK_EQ(shown_in(box) + ", " + how_things_stand(), "closed, 3 0");
		CHECK_EQ(ann.events(), events);
	}
	CHECK(!script_of("conversation")->call("was_said", talk, "Never").booleanize());

	// The player's own machine speaks here, and he keeps his modes. Disabling a node also stops
	// the children that inherit its process mode.
	doing("TWStartDialogueAction", { { "conversation", talk } }, {}, player);
	CHECK_EQ(how_things_stand(), "3 0");
}

TEST("Whoever began the dialogue sees the player stay, and he moves on as he did") {
	for (const char *kind : { "CharacterBody2D", "RigidBody2D" }) {
		Node *box = new_box();
		const auto shaped = [](const char *p_class, const char *p_name, const Properties &p_properties) {
			Node *made = node(p_class, p_name, p_properties);
			made->add_child(node("CollisionShape2D", "Shape", { { "shape", resource("CircleShape2D") } }));
			return made;
		};
		Node *player = shaped(kind, "Player", {});
		player->add_to_group("player");
		if (String(kind) == "RigidBody2D") {
			// Without gravity the body drifts at 30 a second. The circles have their default
			// radius of 10, so it would need two thirds of a second to leave the sign by itself.
			with(player, { { "gravity_scale", 0 }, { "linear_velocity", Vector2(30, 0) } });
		}
		player->add_child(shaped("Area2D", "Reach", {}));
		Node *sign = shaped("Area2D", "Sign", {});
		for (const char *signal : { "area_exited", "body_exited" }) {
			sign->connect(signal, callable([=](const Array &) {
				sign->set_meta("left_by", signal);
				return Variant();
			}));
		}
		in_tree(sign);
		in_tree(player);
		// The areas must have noticed each other before the talk, or there would be no overlap
		// whose end could be reported.
		play(4);
		Screen talk(sign, "TWStartDialogueAction", { { "conversation", dialogue(line("Read me")) } });
		play(10);
		const Variant stands_at = player->get("position");
		play(10);
		CHECK_EQ(player->get("position"), stands_at);
		box->emit_signal("moved_on");
		CHECK(talk.is_finished());
		play(4);
		CHECK(!sign->has_meta("left_by"));
		// Only the rigid body had a speed to get back. The other one is expected to stay where it
		// was.
		CHECK_EQ(Vector2(player->get("position")).x > Vector2(stands_at).x, String(kind) == "RigidBody2D");
		for (Node *gone : { box, player, sign }) {
			memdelete(gone);
		}
	}
}

TEST("The press that ends a dialogue doesn't begin it again") {
	Node *box = new_box();
	const Ref<Resource> listen = resource("TWEventOnInputAction", { { "event_name", "talk" } });
	// This one also accepts a press made up to 0.2 seconds earlier, so on return to Idle the press
	// that has just closed the dialogue would still count.
	const Ref<Resource> early = resource("TWCheckAction",
			{ { "run_mode", 1 }, { "condition", resource("TWInputCondition", { { "remembered_for", 0.2 } }) },
					{ "true_event", "talk" } });
	for (const Ref<Resource> &ears : { listen, early }) {
		const Ref<Resource> speak = resource("TWStartDialogueAction", { { "conversation", dialogue(line("Hello")) } });
		Node *keeper = in_tree(
				machine(design(Array::make(state("Idle", { { "talk", "Talks" } }, { { "actions", Array::make(ears) } }),
						state("Talks", { { "FINISHED", "Idle" } }, { { "actions", Array::make(speak) } })))));
		play(20);
		tap("ui_accept");
		CHECK_EQ(state_of(keeper), "Talks");
		play(20);
		tap("ui_accept");
		play(20);
		CHECK_EQ(state_of(keeper), "Idle");
		CHECK_EQ(shown_in(box), "closed");
		// Otherwise the first keeper would hear the taps of the second round too.
		memdelete(keeper);
	}
}

TEST("An answer whose variable moves the machine on ends the dialogue there") {
	Node *box = new_box();
	const Ref<Resource> talk = dialogue(line("Well?",
												{ { "answers",
														Array::make(answer({ { "set_variable", "angry" },
																{ "to_value", true }, { "to_line", "Never" } })) } }),
			line("Never"));
	const Ref<Resource> watch = resource("TWCheckAction",
			{ { "run_mode", 1 },
					{ "condition", resource("TWVariableCondition", { { "variable_name", "angry" }, { "test", 6 } }) },
					{ "true_event", "fight" } });
	const Array actions = Array::make(watch, resource("TWStartDialogueAction", { { "conversation", talk } }));
	Node *guard = in_tree(machine(design(
			Array::make(state("Talking", { { "fight", "Fighting" } }, { { "actions", actions } }), state("Fighting")),
			{ { "variables", Array::make(variable("angry", false)) } })));
	// No frame passes between the answer and the check. Setting angry alone has to wake the
	// watching action, send fight and leave the state before the answer's line is followed.
	box->emit_signal("answered", 0);
	CHECK_EQ(state_of(guard), "Fighting");
	CHECK(!script_of("conversation")->call("was_said", talk, "Never").booleanize());
}

TEST("A dialogue without lines or without a box says so and finishes") {
	const Ref<Resource> talk = dialogue(line("Hello"));
	// The scene has no box in the first case either, yet the warning is about the lines, so those
	// are looked at first.
	expect_warnings({
			{ "TWStartDialogueAction", { { "conversation", made("dialogue") } },
					"Start Dialogue on Machine has no dialogue to play, because it has no lines yet." },
			{ "TWStartDialogueAction", { { "conversation", talk } },
					"Start Dialogue on Machine: there is no Dialogue Box in the scene", "PanelContainer" },
			{ "TWStartDialogueAction", { { "conversation", talk }, { "box_path", NodePath("..") } },
					"Start Dialogue on Machine: Owner is not a Dialogue Box, so", "PanelContainer" },
			{ "TWStartDialogueAction", { { "conversation", talk }, { "box_path", NodePath("Gone") } },
					"Start Dialogue on Machine: there is no node at Gone, so" },
	});
}
