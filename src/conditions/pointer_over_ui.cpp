/*
 * Answers whether the pointer is over UI that takes clicks, by handing the machine's own viewport
 * to is_pointer_over_ui. The same function is offered three ways: as the check of a condition, as
 * its method is_over_ui, and as the helper pointer_over_ui.
 */
#include "kind/kind.hpp"
#include "toolbox/input/pointer.hpp"

using namespace godot;

static const NativeHelperEntry pointer_over_ui_entry("pointer_over_ui", lenient_helper_of<&is_pointer_over_ui>);

class TWPointerOverUiCondition : public TWMachineCondition {
	TW_KIND(TWPointerOverUiCondition, TWMachineCondition,
			"True while the mouse pointer, or a finger, is over something on the screen that takes clicks, such as a button, a slider, a text box, a panel or an open inventory. Ask it before a click walks the hero, fires a shot or places a building, so a click on a button does only what the button does. A Control whose Mouse Filter is Ignore lets clicks through and does not count. Nor does an empty container that only passes clicks on, such as a MarginContainer stretched over the whole screen to hold the HUD. Godot sends those clicks on to the game, and so does this.")

	String summary_default() const override { return "The pointer is over UI"; }
};

static bool holds(Question<TWPointerOverUiCondition> &question) {
	// The tree test must come first, as a node outside the tree has no viewport to ask. The answer
	// is then no.
	return question.machine->is_inside_tree() && is_pointer_over_ui(question.machine->get_viewport());
}

TW_DESCRIBE(TWPointerOverUiCondition) {
	kind.check<holds>();
	kind.method<&is_pointer_over_ui>("is_over_ui", "viewport");
}
