// What the kinds read as, and what they say when they are set wrongly.

#include "ui.hpp"

using namespace godot;
using namespace test;

// A row holds a kind, the settings that differ from its defaults and the caption they should give.
// Rows with no settings therefore pin the defaults as well, such as the text "Score: {score}" or
// the variable "focused". A setting that has to be filled in shows up as a request, such as "(pick
// one)", and not as a gap in the sentence.
TEST("UI actions read as what they do") {
	// A caption names a node by the last part of its path, so this one reads as "List". With no
	// path the node reads as "Self".
	const NodePath list("../List");
	// Five is the smallest list here that is cut short: it reads "a, b, c and 2 more". The first
	// four of it are written out in full, so a caption doesn't end in "and 1 more" where naming
	// the item takes no more room.
	const Array five = Array::make("a", "b", "c", "d", "e");
	const Ref<Resource> picture = resource("PlaceholderTexture2D");
	// The path only gives the resource a name to be captioned by; no picture is loaded from it.
	// The folder and the ending are dropped, which leaves "hero_idle". A texture without a path
	// has nothing to be named by and reads as "a picture".
	picture->set_path("res://art/hero_idle.png");
	const Ref<Resource> talk = resource("Resource");
	// A dialogue is turned into words, so "old_man" reads as "Old Man", while the picture above
	// keeps the spelling of its file. The two must not be made to share one way of naming.
	talk->set_path("res://talks/old_man.tres");
	// Settings that have no effect stay out of the caption: an empty text with a reveal time reads
	// as "Clear Self", since there are no letters to type out. A line break is written as " / " to
	// keep the caption on one line. Where one action both stores and sends, the two parts are
	// joined, and with only an event the sentence starts from the change instead.
	expect_captions({
			{ "TWSetTextAction", {}, "Self says \"Score: {score}\"" },
			{ "TWSetTextAction", { { "text", "" }, { "reveal_seconds", 1 } }, "Clear Self" },
			{ "TWSetTextAction", { { "text", "a\nb" }, { "reveal_seconds", 1.5 } },
					"Self says \"a / b\", typed out over 1.5 s" },
			{ "TWSetTextAction", { { "text_variable", "line" } }, "Self says [line]" },
			{ "TWGetTextAction", { { "store_in", "name" } }, "name = Self's text" },
			{ "TWGetValueAction", { { "store_in", "v" }, { "value_changed_event", "moved" } },
					"v = Self's value, a change sends moved" },
			{ "TWGetValueAction", { { "value_changed_event", "moved" } }, "A change to Self sends moved" },
			{ "TWGetFocusAction", {}, "focused = the Control with the focus" },
			{ "TWGrabFocusAction", { { "release_instead", true } }, "Release focus from Self" },
			{ "TWSetTextureAction", {}, "Show no picture" },
			{ "TWSetTextureAction", { { "picture", picture }, { "node_path", list } }, "Show hero_idle on List" },
			{ "TWSetTextureAction", { { "picture", resource("PlaceholderTexture2D") } }, "Show a picture" },
			{ "TWSetDisabledAction", { { "button_disabled", false } }, "Enable Self" },
			{ "TWOptionButtonAction", { { "item_selected_event", "picked" } }, "Pick some items to add to Self" },
			{ "TWOptionButtonAction", { { "items", five }, { "clear_first", false } },
					"Add to Self with a, b, c and 2 more" },
			{ "TWOptionButtonAction", { { "items", five.slice(0, 4) } }, "Fill Self with a, b, c, d" },
			{ "TWOptionButtonAction", { { "mode", 2 }, { "store_in", "n" }, { "store_text_in", "t" } },
					"n and t = the item picked on Self" },
			{ "TWOptionButtonAction", { { "mode", 3 }, { "selected", -1 }, { "item_selected_event", "picked" } },
					"Select nothing on Self, a pick sends picked" },
			{ "TWToggleButtonAction", {}, "Pick a variable for whether Self is on or off" },
			{ "TWToggleButtonAction", { { "toggled_on_event", "a" }, { "toggled_off_event", "b" } },
					"Listen to Self, on sends a, off sends b" },
			{ "TWToggleButtonAction", { { "mode", 1 }, { "button_pressed", false } }, "Turn off Self" },
			{ "TWOffScreenIndicatorAction", {}, "Mark (pick one) on the screen" },
			{ "TWOffScreenIndicatorAction", { { "around_the_middle", true }, { "target_path", list } },
					"Point round the middle at List" },
			{ "TWShowChoicesAction", { { "choices", Array::make("Yes", "No") } }, "Choose: Yes / No" },
			{ "TWShowChoicesAction", { { "list_variable", "saves" } }, "Choose one of saves" },
			{ "TWStartDialogueAction", {}, "Have dialogue (pick one)" },
			{ "TWStartDialogueAction", { { "conversation", talk } }, "Have dialogue Old Man" },
	});
}

// A kind goes through its checks in order and stops at the first that fails, so a row has to get
// past the earlier ones to reach its own. Toggle Button shows the chain: a plain node is no
// button, a Button springs back, a CheckBox has nowhere to store, and with a variable given, that
// variable is of the wrong type.
TEST("UI actions say once what is wrong, and don't hold their state for it") {
	// This path has to lead nowhere. It is tried on the node that is acted on and also on the
	// marker, the target and the box for the answers, since these are looked up apart from each
	// other.
	const NodePath gone("../Gone");
	// Seen from the machine this is its owner, which gives the indicator a target it can find. The
	// row then fails on the marker, because a Node2D can be pointed at but can't serve as the
	// marker itself.
	const NodePath self("..");
	// A Vector2 can hold neither a number, nor a node, nor an on or off, so this one variable
	// serves as the wrong type for several kinds.
	const Properties place = { { "v", Vector2() } };
	// The class of the owner decides how far a row gets, so changing it can move the row to
	// another warning. The list that is told to select item 5 is empty, and its last item is given
	// as the count less one: 0 items make the last -1, which is also the number for selecting
	// nothing.
	expect_warnings({
			{ "TWSetTextAction", { { "node_path", gone } }, "Set Text on Machine: there is no node at Gone", "Node", {},
					false },
			{ "TWSetTextAction", { { "run_mode", 0 }, { "reveal_seconds", 1 } },
					"Set Text on Machine: Owner has no words" },
			{ "TWSetTextAction", { { "run_mode", 0 }, { "reveal_seconds", 1 } },
					"Set Text on Machine: Owner shows all its words at once", "Button" },
			{ "TWGetTextAction", { { "node_path", gone } }, "Get Text on Machine: there is no node at Gone" },
			{ "TWGetTextAction", {}, "Get Text on Machine: Owner has no words", "Sprite2D" },
			{ "TWGetTextAction", {}, "Get Text on Machine: Store In is empty", "Label" },
			{ "TWGetTextAction", { { "store_in", "n" } }, "Get Text on Machine: n holds an int", "Label",
					{ { "n", 1 } } },
			{ "TWGetValueAction", {}, "Get Value on Machine: Owner has no value" },
			{ "TWGetValueAction", {}, "Get Value on Machine: Store In and Value Changed Event", "HSlider" },
			{ "TWGetValueAction", { { "store_in", "v" } }, "Get Value on Machine: v holds a Vector2", "HSlider",
					place },
			{ "TWGetFocusAction", { { "store_in", "" } }, "Get Focus on Machine has no variable" },
			{ "TWGetFocusAction", { { "store_in", "v" } }, "Get Focus on Machine: v holds a Vector2", "Node", place },
			{ "TWGrabFocusAction", {}, "Grab Focus on Machine: Owner is not a Control", "Sprite2D" },
			{ "TWGrabFocusAction", { { "node_path", gone } }, "Grab Focus on Machine: there is no node at Gone" },
			{ "TWSetTextureAction", {}, "Set Texture on Machine: Owner cannot show a picture", "Label" },
			{ "TWSetTextureAction", { { "node_path", gone } }, "Set Texture on Machine: there is no node at Node" },
			{ "TWSetDisabledAction", {}, "Set Disabled on Machine: Owner is not a button", "Label" },
			{ "TWSetDisabledAction", { { "store_in", "v" } }, "Set Disabled on Machine: v holds a Vector2", "Button",
					place },
			{ "TWOptionButtonAction", {}, "Option Button on Machine: Owner is not an OptionButton", "Button" },
			{ "TWOptionButtonAction", {}, "Option Button on Machine: Items is empty", "OptionButton" },
			{ "TWOptionButtonAction", { { "mode", 2 } }, "Option Button on Machine: Get Selected has nowhere",
					"OptionButton" },
			{ "TWOptionButtonAction", { { "mode", 3 }, { "selected", 5 } },
					"Option Button on Machine: Owner has 0 items, counted from 0, so item 5 is not one of them. The last is -1.",
					"OptionButton" },
			{ "TWOptionButtonAction", { { "mode", 1 }, { "store_text_in", "n" } },
					"Option Button on Machine: n holds an int, and the pick is a String, so n", "OptionButton",
					{ { "n", 1 } } },
			{ "TWToggleButtonAction", {}, "Toggle Button on Machine: Owner is not a button" },
			{ "TWToggleButtonAction", {}, "Toggle Button on Machine: Owner springs back", "Button" },
			{ "TWToggleButtonAction", {}, "Toggle Button on Machine: Get has nowhere", "CheckBox" },
			{ "TWToggleButtonAction", { { "store_in", "v" } }, "Toggle Button on Machine: v holds a Vector2",
					"CheckBox", place },
			{ "TWOffScreenIndicatorAction", { { "target_path", self } },
					"Off Screen Indicator on Machine: Owner is not a Control", "Node2D" },
			{ "TWOffScreenIndicatorAction", { { "marker_path", gone } },
					"Off Screen Indicator on Machine: there is no node at Gone to use" },
			{ "TWOffScreenIndicatorAction", {}, "Off Screen Indicator on Machine: nothing is picked", "Control" },
			{ "TWOffScreenIndicatorAction", { { "target_path", gone } },
					"Off Screen Indicator on Machine: there is no node at Gone to mark", "Control" },
			{ "TWShowChoicesAction", { { "box_path", gone } }, "Show Choices on Machine: there is no node at Gone" },
			{ "TWShowChoicesAction", {}, "Show Choices on Machine has no answers" },
			{ "TWShowChoicesAction", { { "list_variable", "saves" } },
					"Show Choices on Machine: saves holds nothing, not an Array" },
			{ "TWStartDialogueAction", {}, "Start Dialogue on Machine has no dialogue to play." },
	});
}
