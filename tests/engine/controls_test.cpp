// Where controls do what one wouldn't guess.

#include "support/callables.hpp"
#include "support/pointer.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;
using namespace test;

TEST("Ranges, groups, shown letters, hidden focus and boxes behave as the engine's") {
	Node *bar = node("ProgressBar", "Bar", { { "step", 0.1 } });
	int changes = 0;
	bar->connect("value_changed", callable([&](const Array &) { return Variant(++changes); }));
	// With a step of 0.1 the value 0.31 lands on 0.3. The bar is not in the tree yet, so nobody
	// hears value_changed.
	bar->set("value", 0.31);
	CHECK(double(bar->get("value")) == 0.3 && changes == 0);
	in_tree(bar)->set("value", Math::INF);
	CHECK(double(bar->get("value")) == 100 && changes == 1);

	const Properties radio = { { "button_group", resource("ButtonGroup") }, { "button_pressed", true } };
	Node *first = in_tree(node("CheckBox", "First", radio));
	Node *second = in_tree(node("CheckBox", "Second", radio));
	// Both boxes share the one group in radio, so the second, coming in pressed, lets the first
	// go.
	CHECK_EQ(first->get("button_pressed"), Variant(false));
	// Without the signal the group is not told, and both stay pressed.
	first->call("set_pressed_no_signal", true);
	CHECK_EQ(second->get("button_pressed"), Variant(true));

	// Half of the 11 letters is 5 and half of the 20 is 10. The Label counts anew for the new
	// text, while the RichTextLabel keeps its 5.
	for (const auto &[kind, letters] : { std::pair("Label", 10), std::pair("RichTextLabel", 5) }) {
		Node *label = in_tree(node(kind, "Words",
				{ { "text", "Hello world" }, { "visible_ratio", 0.5 }, { "text", "01234567890123456789" },
						{ "visible_ratio", 0.5 } }));
		CHECK_EQ(label->get("visible_characters"), Variant(letters));
	}

	Node *box = in_tree(node("VBoxContainer", "Box"));
	Node *button = in_tree(node("Button", "Button"), box);
	CHECK_EQ(box->get("size"), Variant(Vector2()));
	play();
	CHECK(Vector2(box->get("size")).y > 0);
	button->set("visible", false);
	// A hidden button still takes the focus, and loses it once an input comes.
	button->call("grab_focus");
	CHECK(button->call("has_focus").booleanize());
	input("InputEventAction", { { "action", "ui_accept" }, { "pressed", true } });
	CHECK(!button->call("has_focus").booleanize());
}
