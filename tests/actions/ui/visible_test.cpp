// Showing, hiding and fading, and what a hidden control does with the mouse.

#include "support/callables.hpp"
#include "support/designs.hpp"
#include "support/reports.hpp"
#include "support/test.hpp"

#include <godot_cpp/classes/canvas_item.hpp>
#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;

namespace {

// These numbers are handed over as the setting "what", so their order has to match the action's
// modes.
enum { SHOW, HIDE, TOGGLE };

// Ends the machine before the next one, as if its state had been left.
void set_visible(Node *p_node, const test::Properties &p_settings, int p_frames = 0) {
	Node *machine = test::doing("TWSetVisibleAction", p_settings, {}, p_node);
	test::play(p_frames);
	// Only the machine goes. The node stays, and with it whatever the action has left running or
	// noted there.
	memdelete(machine);
}

// Works for a CanvasItem only; nodes of other kinds have no modulate and must be kept away from
// here.
double alpha_of(Node *p_node) {
	return Object::cast_to<CanvasItem>(p_node)->get_modulate().a;
}

bool is_finished(Node *p_machine) {
	return p_machine->call("is_finished", 0);
}

} // namespace

TEST("A fade ends where the node was, and the next one takes over from where it has got to") {
	Node *label = test::in_tree(test::node("Label", "Hint", { { "modulate", Color(1, 1, 1, 0.8) } }));
	Node *first = test::doing("TWSetVisibleAction", { { "what", HIDE }, { "fade_seconds", 0.5 } }, {}, label);
	test::play(15);
	CHECK(!is_finished(first));
	// Fifteen frames are 0.25 s, half of the fade, so 0.8 has come down to about 0.4.
	CHECK(Math::abs(alpha_of(label) - 0.4) < 0.03);

	// It counts as hidden already.
	Node *second = test::doing("TWSetVisibleAction", { { "what", TOGGLE }, { "fade_seconds", 0.5 } }, {}, label);
	test::play(2);
	CHECK(is_finished(first));
	// The way back starts near 0.4. A fade that began again from nothing, or from the full 0.8,
	// would fall outside these bounds.
	CHECK(alpha_of(label) > 0.35 && alpha_of(label) < 0.5);
	test::play(32);
	CHECK(is_finished(second));
	// The fade returns to the node's own 0.8 and not to 1. That number has to be kept somewhere
	// while the fade runs, and the empty meta list shows that no such note is left on the node.
	CHECK(Math::is_equal_approx(alpha_of(label), 0.8));
	CHECK(label->get_meta_list().is_empty());

	// Three frames are 0.05 s, so the machine is freed with half of the fade to go.
	set_visible(label, { { "what", HIDE }, { "fade_seconds", 0.1 } }, 3);
	// The fade goes on though its state was left.
	test::play(10);
	CHECK_EQ(bool(label->get("visible")), false);
	// Once the node is hidden its alpha is put back, or the next showing would bring up something
	// that can't be seen.
	CHECK(Math::is_equal_approx(alpha_of(label), 0.8));
}

TEST("Without a fade a node is shown or hidden at once") {
	const struct {
		const char *kind;
		test::Properties before;
		test::Properties settings;
		bool visible;
		double alpha = 1.0;
	} cases[] = {
		{ "Label", {}, { { "what", HIDE } }, false },
		{ "Label", { { "modulate", Color(1, 1, 1, 0) } }, { { "what", SHOW } }, true, 1.0 },
		{ "Label", { { "modulate", Color(1, 1, 1, 0) } }, { { "what", TOGGLE } }, true, 1.0 },
		{ "Node2D", { { "visible", false } }, { { "what", HIDE }, { "fade_seconds", 1.0 } }, false },
		{ "Node2D", {}, { { "what", 5 } }, false },
		{ "Node3D", {}, { { "what", TOGGLE }, { "fade_seconds", 1.0 } }, false },
		{ "CanvasLayer", { { "visible", false } }, { { "what", SHOW } }, true },
	};
	for (const auto &row : cases) {
		Node *node = test::in_tree(test::node(row.kind, "Shown", row.before));
		Node *machine = test::doing("TWSetVisibleAction", row.settings, {}, node);
		CHECK(is_finished(machine));
		CHECK_EQ(bool(node->get("visible")), row.visible);
		// The cast is null for Node3D and CanvasLayer, which skips the alpha for them.
		CHECK(!Object::cast_to<CanvasItem>(node) || Math::is_equal_approx(alpha_of(node), row.alpha));
		memdelete(node);
	}
}

TEST("Blinking flips with the time that passes, and two flips in a frame are none") {
	Node *node = test::in_tree(test::node("Node2D", "Hero"));
	Node *machine = test::doing("TWSetVisibleAction", { { "what", SHOW }, { "blink_every", 0.1 } }, {}, node);
	String seen;
	// A flip comes every 6 frames. Starting 3 frames in puts the looks in the middle of a phase,
	// at frames 3, 9, 15, 21 and 27, where a small error in the time can't change the result.
	test::play(3);
	for (int tenth = 0; tenth < 5; tenth++) {
		seen += bool(node->get("visible")) ? "x" : "-";
		test::play(6);
	}
	CHECK_EQ(seen, "x-x-x");
	memdelete(machine);
	// By now 33 frames, or 0.55 s, have passed and five flips have left the node hidden. Ending
	// the machine has to bring back what "what" asks for.
	CHECK_EQ(bool(node->get("visible")), true);

	// A frame of 1/60 s holds two of these flips, and they cancel out.
	Node *fast = test::doing("TWSetVisibleAction", { { "what", SHOW }, { "blink_every", 1 / 120.0 } }, {}, node);
	test::play(3);
	CHECK_EQ(bool(node->get("visible")), true);
	memdelete(fast);
}

TEST("A hidden control takes the mouse again once it is shown, whoever shows it, and so does its copy") {
	// Same order as Godot's own mouse filters, since the numbers are set and compared directly.
	enum { STOP, PASS, IGNORE };
	Node *button = test::in_tree(
			test::node("Button", "Button", { { "mouse_filter", PASS }, { "focus_behavior_recursive", 2 } }));
	// True when the settings the button started with are back. The mouse behaviour was not set at
	// the start, so it has to return to its default 0.
	const auto takes_input = [](const Node *p_node) {
		return int64_t(p_node->get("mouse_filter")) == PASS && int64_t(p_node->get("mouse_behavior_recursive")) == 0 &&
				int64_t(p_node->get("focus_behavior_recursive")) == 2;
	};
	set_visible(button, { { "what", HIDE } });
	// Hiding a second time must not note the blocked settings as the ones to go back to, or the
	// button would ignore the mouse for good.
	set_visible(button, { { "what", HIDE } });
	CHECK_EQ(int64_t(button->get("mouse_filter")), IGNORE);
	CHECK_EQ(int64_t(button->get("focus_behavior_recursive")), 1);

	Node *copy = test::in_tree(button->duplicate());
	// Shown before it enters the tree, while the other copy is shown inside it. Both ways have to
	// give the mouse back.
	Node *shown_before = button->duplicate();
	shown_before->set("visible", true);
	test::in_tree(shown_before);
	CHECK(takes_input(shown_before));
	copy->set("visible", true);
	CHECK(takes_input(copy));
	// Showing the copies must act on them alone; the first button is still hidden.
	CHECK_EQ(int64_t(button->get("mouse_filter")), IGNORE);

	button->set("visible", true);
	CHECK(takes_input(button));
	CHECK(button->get_meta_list().is_empty());

	set_visible(button, { { "what", HIDE }, { "block_input_when_hidden", false } });
	CHECK(takes_input(button));
}

TEST("A copy of a fading node doesn't end the fade of the first") {
	Node *label = test::in_tree(test::node("Label", "Hint"));
	test::doing("TWSetVisibleAction", { { "what", HIDE }, { "fade_seconds", 0.2 } }, {}, label);
	// Half of the fade has passed, so the copy is made with a lowered alpha and with the notes of
	// a fade that isn't its own.
	test::play(6);
	Node *copy = label->duplicate(0);
	// The children go as well, so that the copied machine doesn't start a fade of its own.
	while (copy->get_child_count() > 0) {
		memdelete(copy->get_child(0));
	}
	test::in_tree(copy);
	// The copy's fade has to end at the full 1, not at the alpha it was copied with, and leave the
	// first label's fade to run on to hidden.
	set_visible(copy, { { "what", SHOW }, { "fade_seconds", 0.1 } });
	test::play(10);
	CHECK(Math::is_equal_approx(alpha_of(copy), 1.0));
	CHECK_EQ(bool(label->get("visible")), false);
	CHECK_EQ(bool(copy->get("visible")), true);
}

TEST("A menu fades while the game is paused, and what its machine eases goes on") {
	Node *menu = test::in_tree(test::node("Label", "Menu"));
	Node *panel = test::in_tree(test::node("Node2D", "Panel"));
	Node *fading = test::doing("TWSetVisibleAction", { { "what", HIDE }, { "fade_seconds", 0.1 } }, {}, menu);
	// The action doesn't wait for the slide, so the slide has to be carried on by something other
	// than the waiting action.
	const test::Properties slide = { { "to", Vector2(100, 0) }, { "duration", 0.1 }, { "wait_for_end", false } };
	const Ref<Resource> state =
			test::state("Only", {}, { { "actions", Array::make(test::resource("TWTweenPropertyAction", slide)) } });
	test::tree()->set_pause(true);
	Node *sliding = test::machine(test::design(Array::make(state)));
	// The machine runs during the pause but the panel doesn't, so the slide has to go by the
	// machine's mode and not by that of the node it moves.
	sliding->set_process_mode(Node::PROCESS_MODE_ALWAYS);
	test::in_tree(sliding, panel);
	test::play(10);
	CHECK_EQ(bool(menu->get("visible")), false);
	CHECK_EQ(panel->get("position"), Variant(Vector2(100, 0)));
	// The menu is hidden by now, but its machine is paused and can notice that only once the game
	// goes on.
	CHECK(!is_finished(fading));
	test::tree()->set_pause(false);
	test::play();
	CHECK(is_finished(fading));
}

TEST("Set Visible says what it does") {
	const struct {
		test::Properties settings;
		const char *summary;
		bool finishes_as_it_starts;
	} cases[] = {
		{ {}, "Show Self", true },
		{ { { "what", TOGGLE }, { "node_path", NodePath("../Lamp") } }, "Show or hide Lamp", true },
		{ { { "what", HIDE }, { "fade_seconds", 0.5 } }, "Hide Self over 0.5 s", false },
		{ { { "what", HIDE }, { "fade_seconds", 0.5 }, { "blink_every", 0.25 } }, "Blink Self every 0.25 s", false },
		{ { { "what", 5 } }, "", true },
	};
	for (const auto &row : cases) {
		const Ref<Resource> action = test::resource("TWSetVisibleAction", row.settings);
		CHECK_EQ(action->call("summary"), row.summary);
		CHECK_EQ(bool(action->call("finishes_as_it_starts")), row.finishes_as_it_starts);
	}
}

TEST("Whoever hears that a control loses the focus may end the state that hides it, or the machine") {
	for (const bool blinks : { true, false }) {
		Node *button = test::in_tree(test::node("Button", "Button"));
		button->call("grab_focus");
		const Ref<Resource> hide = test::resource(
				"TWSetVisibleAction", { { "what", HIDE }, { blinks ? "blink_every" : "fade_seconds", 0.1 } });
		Node *machine = test::in_tree(test::machine(test::design(Array::make(test::state("Shown"),
											  test::state("Hiding", {}, { { "actions", Array::make(hide) } })))),
				button);
		// Hiding a control that has the focus makes it emit this signal while the action is still
		// at work. The handler then leaves the state, or frees the machine, under the running
		// action, which must not touch either afterwards.
		button->connect("focus_exited", test::callable([=](const Array &) {
			if (blinks) {
				machine->call("go_to", "Shown");
			} else {
				memdelete(machine);
			}
			return Variant();
		}));
		machine->call("go_to", "Hiding");
		test::play(10);
		// Blinking ends with its state, and a fade goes on.
		CHECK_EQ(bool(button->get("visible")), blinks);
		// The hidden button keeps notes on what to give back when it is shown, while the one that
		// blinked is visible again and has none left.
		CHECK_EQ(button->get_meta_list().is_empty(), blinks);
		memdelete(button);
	}
}

TEST("A control that was hidden outside the tree, or has lost its watcher, takes the mouse again") {
	test::Reports reports;
	Node *button = test::node("Button", "Button");
	Node *machine = test::machine(test::design(Array::make(test::state(
			"Only", {}, { { "actions", Array::make(test::resource("TWSetVisibleAction", { { "what", HIDE } })) } }))));
	button->add_child(machine);
	// Outside the tree nothing starts the machine by itself.
	machine->call("start");
	memdelete(machine);
	CHECK_EQ(bool(button->get("visible")), false);

	// A callable doesn't come back from a file.
	Node *loaded = button->duplicate();
	loaded->remove_meta("tarnwick_input_watch");
	// One control lacks the callable that would react to its showing, and the other was hidden
	// before it had a tree. Both have to recover on entering or being shown, back to the filter a
	// Button starts with.
	for (Node *control : { loaded, button }) {
		test::in_tree(control)->set("visible", true);
		CHECK_EQ(int64_t(control->get("mouse_filter")), Control::MOUSE_FILTER_STOP);
	}
	CHECK_EQ(reports.take(), "");
}
