// Answers as buttons.

#include "ui.hpp"

using namespace godot;
using namespace test;

// Asks questions whose answers are buttons and checks which answer counts, what it stores and
// sends, and when the buttons go. The tests run TWShowChoicesAction on a machine in or near a box
// and answer through the pressed signal or a tap. Leaving the state and coming back asks anew, and
// reading the events empties their record, so the order of sends, presses and reads matters. The
// helper calls through the pointer it finds, so the named button must still exist.
static void press(Node *p_box, const char *p_button) {
	p_box->get_node_or_null(p_button)->emit_signal("pressed");
}

TEST("The first answer pressed counts, and no button stays") {
	Node *box = in_tree(node("VBoxContainer", "Box"));
	in_tree(node("Label", "Question"), box);
	// An old button with the name of the first answer. It has to give up that name at once, or the
	// new button behind the machine could not be called Choice1.
	in_tree(node("Button", "Choice1"), box);
	Screen asking(box, "TWShowChoicesAction",
			{ { "choices", Array::make("Go", "Pay {gold}", "Wait") }, { "events", Array::make("leave", "pay") },
					{ "any_answer_event", "any" }, { "store_choice_in", "n" }, { "store_words_in", "words" } },
			{ { "gold", 5 }, { "n", 0 }, { "words", "" } });
	const auto ask_again = [&] {
		play();
		CHECK_EQ(names_under(box), "Question Machine");
		asking.send("leave");
		asking.send("back");
		asking.events();
	};
	CHECK_EQ(names_under(box), "Question Machine Choice1 Choice2 Choice3");
	CHECK_EQ(box->get_child(2)->get("autowrap_mode"), Variant(3));
	play();
	CHECK(box->get_child(2)->call("has_focus").booleanize() && !asking.is_finished());
	press(box, "Choice2");
	// Both presses fall in one frame, while the buttons are still there. The second must change
	// nothing: n stays 2, counted from one, and pay goes out before any.
	press(box, "Choice3");
	CHECK_EQ(vformat("%s %s: %s", asking["n"], asking["words"], asking.events()), "2 Pay 5: pay any");
	CHECK(asking.is_finished());

	ask_again();
	press(box, "Choice3");
	CHECK_EQ(asking.events(), "any");
	ask_again();
	// The answer's own event leads out of the state here, so the common event doesn't follow it.
	press(box, "Choice1");
	CHECK_EQ(asking.events(), "leave");

	// In the frame in which the state was left.
	ask_again();
	asking.send("leave");
	press(box, "Choice2");
	CHECK_EQ(vformat("%s: %s", asking["n"], asking.events()), "2: leave pay");
	// Buttons that nobody pressed have to go as well, which the check at the start of the next
	// round sees.
	ask_again();
	asking.send("leave");
	ask_again();
}

TEST("Whoever has heard the press that picks an answer hears its release, and nobody else") {
	Node *box = in_tree(node("VBoxContainer", "Box"));
	const auto ears = [](int when, const char *event) {
		return resource("TWEventOnInputAction", { { "when", when }, { "event_name", event } });
	};
	const Array bow = Array::make(ears(0, "draw"), ears(1, "shoot"));
	// One tap takes the archer to Aims with its press and to Shoots with its release. The asker
	// reaches Listens by the same tap, and a release heard there would take it to Wrong.
	Node *archer = in_tree(machine(design(Array::make(state("Stands", { { "draw", "Aims" } }, { { "actions", bow } }),
			state("Aims", { { "shoot", "Shoots" } }, { { "actions", bow } }), state("Shoots")))));
	const Ref<Resource> ask = resource("TWShowChoicesAction", { { "choices", Array::make("Yes") } });
	Node *asker = in_tree(machine(design(Array::make(
								  state("Asks", { { "FINISHED", "Listens" } }, { { "actions", Array::make(ask) } }),
								  state("Listens", { { "shoot", "Wrong" } }, { { "actions", bow } }), state("Wrong")))),
			box);
	play(2);
	tap("ui_accept");
	play(2);
	CHECK_EQ(state_of(asker) + " " + state_of(archer), "Listens Shoots");
}

TEST("A list gives rows with a button of their own, and an empty one finishes") {
	Reports reports;
	Node *box = in_tree(node("HBoxContainer", "Box"));
	Screen shop(box, "TWShowChoicesAction",
			{ { "list_variable", "bag" }, { "row_button", "Sell" }, { "row_button_event", "sell" },
					{ "any_answer_event", "any" }, { "store_words_in", "words" } },
			{ { "bag", Array::make(3, "{words}", dictionary({ { "gold", 2.5 } })) }, { "words", "" } });
	shop.send("leave");
	shop.send("back");
	shop.events();
	CHECK_EQ(names_under(box), "Machine Choice1Row Choice2Row Choice3Row");
	CHECK_EQ(text_in(box, "Choice1Row/Choice1"), "3");
	CHECK_EQ(text_in(box, "Choice3Row/Choice3"), "gold: 2.5");
	press(box, "Choice2Row/RowButton");
	// List entries are shown as written, braces and all, and a row's button sends its own event
	// without the common one.
	CHECK_EQ(vformat("%s: %s", shop["words"], shop.events()), "{words}: sell");
	shop.set("bag", Array());
	shop.send("leave");
	shop.send("back");
	CHECK(shop.is_finished());
	play();
	CHECK_EQ(names_under(box), "Machine");
	CHECK_EQ(reports.take(), "");
}

TEST("A box that is still getting ready is cleared and filled at the end of the frame") {
	Reports reports;
	for (const bool is_left : { false, true }) {
		Node *box = node("VBoxContainer", "Box");
		box->add_child(node("Button", "Choice1"));
		const Screen asking(box, "TWShowChoicesAction", { { "choices", Array::make("Yes", "No") } });
		// The machine starts while the box is still setting up its children, when Godot refuses to
		// add or remove any.
		in_tree(box);
		if (is_left) {
			asking.send("leave");
		}
		play();
		CHECK_EQ(names_under(box), is_left ? "Machine" : "Machine Choice1 Choice2");
		CHECK(is_left || box->get_child(1)->call("has_focus").booleanize());
	}
	CHECK_EQ(reports.take(), "");
}

TEST("A question that has lost its buttons ends without an answer") {
	const Properties question = { { "choices", Array::make("Yes", "No") }, { "box_path", NodePath("../Box") },
		{ "any_answer_event", "any" } };
	Node *panel = in_tree(node("Control", "Panel"));
	Node *box = in_tree(node("VBoxContainer", "Box"), panel);
	// The button that a machine sits under is no old answer.
	Node *holder = in_tree(node("Button", "Holder"), box);
	const Screen first(
			holder, "TWShowChoicesAction", { { "choices", Array::make("Yes") }, { "box_path", NodePath("../..") } });
	CHECK_EQ(names_under(box), "Holder Choice1");
	memdelete(holder);

	Screen cleared(panel, "TWShowChoicesAction", question);
	// The second question clears the first one's buttons out of the box they share.
	Screen asking(panel, "TWShowChoicesAction", question);
	box->get_node_or_null("Choice1")->queue_free();
	// Outside the tree the remaining button still exists, so the second question goes on waiting
	// until the box is deleted.
	panel->remove_child(box);
	play(2);
	CHECK(cleared.is_finished() && !asking.is_finished());
	memdelete(box);
	play();
	CHECK(asking.is_finished());
	CHECK_EQ(cleared.events() + asking.events(), "");
}
