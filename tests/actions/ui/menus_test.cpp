// Sliders, lists, buttons, pictures and the focus.

#include "ui.hpp"

#include <godot_cpp/classes/option_button.hpp>

using namespace godot;
using namespace test;

// Both sliders listen to the same control but store into variables of different kinds, and the
// variable's own type decides the form: 7.6 goes into a whole number as 8 and is reported, and
// into a text as "7.6".
TEST("Controls are listened to past the finish, until the state is left") {
	Reports reports;
	Node *slider = in_tree(node("HSlider", "Volume", { { "step", 0.1 }, { "value", 7.6 } }));
	Screen volume(slider, "TWGetValueAction", { { "store_in", "volume" }, { "value_changed_event", "moved" } },
			{ { "volume", 3 } });
	const Screen worded(slider, "TWGetValueAction", { { "store_in", "volume" } }, { { "volume", "" } });
	CHECK(volume.is_finished());
	CHECK_EQ(volume["volume"], Variant(8));
	CHECK_EQ(worded["volume"], Variant("7.6"));
	CHECK(reports.take().contains("was rounded to 8"));
	// This change arrives after the action has finished but before its state is left, so it is
	// still stored. The 30 set after "leave" is not. The single "moved" in the log also shows that
	// reading 7.6 at the start sends no event.
	slider->set("value", 20);
	volume.send("leave");
	slider->set("value", 30);
	CHECK_EQ(volume["volume"], Variant(20));
	CHECK_EQ(volume.events(), "moved leave");

	OptionButton *list = in_tree(memnew(OptionButton));
	// The old item proves that filling clears the list first. If it stayed, item 0 would still
	// read "Old" and the check for "Easy" below would fail.
	list->add_item("Old");
	// As the player does.
	const auto pick = [&](int index) {
		// Selecting from code doesn't emit item_selected in Godot, so the signal is emitted by
		// hand. Without it the action would not hear of the pick.
		list->select(index);
		list->emit_signal("item_selected", index);
	};
	Screen level(list, "TWOptionButtonAction",
			{ { "items", Array::make("Easy", "Hard") }, { "store_in", "n" }, { "store_text_in", "t" },
					{ "item_selected_event", "picked" } },
			{ { "n", 9 }, { "t", "" } });
	CHECK_EQ(level["t"], Variant("Easy"));
	pick(1);
	level.send("leave");
	pick(0);
	CHECK_EQ(vformat("%s %s, %s", level["n"], level["t"], level.events()), "1 Hard, picked leave");
	// Selecting -1 means no item, and that is stored too: the number becomes -1 and the text
	// empty, so 9 and "?" are not left behind as if something were still picked.
	const Screen none(list, "TWOptionButtonAction",
			{ { "mode", 3 }, { "selected", -1 }, { "store_in", "n" }, { "store_text_in", "t" } },
			{ { "n", 9 }, { "t", "?" } });
	CHECK_EQ(vformat("%s [%s]", none["n"], none["t"]), "-1 []");

	Node *box = in_tree(node("CheckBox", "Music"));
	// The box starts off and mode 2 flips it, so 1 is stored in the whole number. This flip sends
	// no event: the one "on" in the log comes from the box being turned on again further down.
	Screen music(box, "TWToggleButtonAction", { { "mode", 2 }, { "store_in", "on" }, { "toggled_on_event", "on" } },
			{ { "on", 0 } });
	CHECK_EQ(music["on"], Variant(1));
	box->set("button_pressed", false);
	CHECK_EQ(music["on"], Variant(0));
	box->set("button_pressed", true);
	music.send("leave");
	box->set("button_pressed", false);
	CHECK_EQ(music["on"], Variant(1));
	CHECK_EQ(music.events(), "on leave");
	// Empties what came after the rounding report, so storing the 20, the picks and the toggles
	// must have raised no report of their own.
	CHECK_EQ(reports.take(), "");
}

TEST("A bar stays where it is for what is not a number") {
	for (const bool as_fraction : { false, true }) {
		Node *bar = in_tree(node("ProgressBar", "Health", { { "value", 40 } }));
		// NaN can't be compared or clamped into the bar's range, so it has to be dropped before it
		// reaches the bar, whether it is taken as a plain value or as a share of the range.
		doing("TWSetValueAction", { { "value", Math::NaN }, { "as_fraction", as_fraction } }, {}, bar);
		play();
		CHECK_EQ(bar->get("value"), Variant(40.0));
	}
}

TEST("A bar goes as far as its variable, also when only the limit changes") {
	Node *bar = in_tree(node("ProgressBar", "Health"));
	const Ref<Resource> show = resource("TWSetValueAction", { { "value_variable", "health" } });
	// The limit is itself a variable: "health" is held at or under "most", and the bar takes its
	// max_value from there. No frame is played between a change and its check, so the bar has to
	// be up to date as soon as set_value returns.
	const Array variables =
			Array::make(variable("most", 80.0), variable("health", 30.0, { { "never_above", "most" } }));
	Node *machine = in_tree(test::machine(design(Array::make(state("Only", {}, { { "actions", Array::make(show) } })),
									{ { "variables", variables } })),
			bar);
	CHECK_EQ(vformat("%s of %s", bar->get("value"), bar->get("max_value")), "30.0 of 80.0");
	// Health stays 30 here, so an action that listened to health alone would miss this and leave
	// the limit at 80.
	machine->call("set_value", "most", 200.0);
	CHECK_EQ(vformat("%s of %s", bar->get("value"), bar->get("max_value")), "30.0 of 200.0");
	// Lowering the limit to 20 pulls health down from 30, and the bar has to take over both
	// numbers.
	machine->call("set_value", "most", 20.0);
	CHECK_EQ(vformat("%s of %s", bar->get("value"), bar->get("max_value")), "20.0 of 20.0");
}

TEST("Turning a radio button on turns the other off, and nobody is told") {
	const Ref<Resource> group = resource("ButtonGroup");
	for (const int mode : { 1, 2 }) {
		Node *easy = in_tree(node("CheckBox", "Easy", { { "button_group", group }, { "button_pressed", true } }));
		Node *hard = in_tree(node("CheckBox", "Hard", { { "button_group", group } }));
		// This listens to the button that is turned off by its group, not by an action on it. An
		// empty log below means that being switched off this way sends no "off".
		Screen listening(easy, "TWToggleButtonAction", { { "toggled_off_event", "off" } });
		doing("TWToggleButtonAction", { { "mode", mode } }, {}, hard);
		// In the first round this turns off a button that its group has turned off already, and in
		// the second one that was off from the start and is in no group. Neither may disturb the
		// button that is on.
		doing("TWToggleButtonAction", { { "mode", 1 }, { "button_pressed", false } }, {},
				mode == 1 ? easy : in_tree(node("CheckBox", "Other")));
		CHECK(!easy->get("button_pressed").booleanize() && hard->get("button_pressed").booleanize());
		CHECK_EQ(listening.events(), "");
	}
}

TEST("A button follows its variable, and pictures are shown and taken away") {
	Node *button = in_tree(node("TextureButton", "Buy"));
	const Screen buy(button, "TWSetDisabledAction",
			{ { "run_mode", 1 }, { "button_disabled_variable", "poor" }, { "store_in", "grey" } },
			{ { "poor", true }, { "grey", "" } });
	CHECK_EQ(buy["grey"], Variant("true"));
	// While the variable stays the same, the machine does no work each frame. The change itself
	// has to wake it, and the button follows by the next frame.
	CHECK(!buy.machine->is_processing());
	buy.set("poor", false);
	play();
	CHECK_EQ(button->get("disabled"), Variant(false));

	const Ref<Resource> picture = resource("PlaceholderTexture2D");
	// The two kinds of node keep their picture under different property names, and the action has
	// to find the right one for either. Run without a picture, it takes the one shown away.
	for (const auto &[shows, property] :
			{ std::pair(button, "texture_normal"), std::pair(in_tree(node("Sprite2D", "Hero")), "texture") }) {
		doing("TWSetTextureAction", { { "picture", picture } }, {}, shows);
		CHECK(shows->get(property).get_validated_object() == picture.ptr());
		doing("TWSetTextureAction", {}, {}, shows);
		CHECK(!shows->get(property).get_validated_object());
	}
}

TEST("The control that takes the focus is scrolled to a frame later") {
	Node *window = in_tree(node("ScrollContainer", "Window", { { "size", Vector2(200, 100) } }));
	Node *rows = in_tree(node("VBoxContainer", "Rows"), window);
	// Gives the window a frame to settle before the rows come in.
	play();
	Node *last = nullptr;
	for (int i = 0; i < 20; i++) {
		last = in_tree(node("Button", "Row", { { "text", "Row" } }), rows);
	}
	const Screen asking(window, "TWGetFocusAction", { { "run_mode", 1 } }, { { "focused", Variant() } });
	const Screen grabbing(last, "TWGrabFocusAction", {});
	// Containers place their children at the end of a frame, so the last row has no true position
	// yet when it takes the focus. Scrolling at once would go by the old place.
	play(2);
	CHECK(asking["focused"].get_validated_object() == last);
	CHECK(int64_t(window->get("scroll_vertical")) > 500);
	doing("TWGrabFocusAction", { { "release_instead", true } }, {}, last);
	play();
	CHECK(!asking["focused"].get_validated_object());

	Reports reports;
	last->set("focus_mode", 0);
	doing("TWGrabFocusAction", {}, {}, last);
	CHECK(reports.take().contains("is set to take no focus"));
	// The row is freed before the next frame, where a scroll for it might have been due. The frame
	// after must pass without a report.
	memdelete(last);
	play();
	CHECK_EQ(reports.take(), "");
}
