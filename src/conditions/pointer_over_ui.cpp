#include "kind/kind.hpp"

#include <godot_cpp/classes/container.hpp>
#include <godot_cpp/classes/viewport.hpp>

namespace godot {

// Whether a click here stops at the user interface. One that controls only pass on reaches the game after all.

static bool stops_above(const CanvasItem *item) {
	while (!item->is_set_as_top_level()) {
		item = Object::cast_to<CanvasItem>(item->get_parent());
		if (!item) {
			return false;
		}
		const Control *control = Object::cast_to<Control>(item);
		if (control && control->get_mouse_filter() == Control::MOUSE_FILTER_STOP) {
			return true;
		}
	}
	return false;
}

static bool is_over_ui(const Viewport *viewport) {
	const Control *control = viewport ? viewport->gui_get_hovered_control() : nullptr;
	if (!control || !control->is_visible_in_tree() || control->get_mouse_filter() == Control::MOUSE_FILTER_IGNORE) {
		return false;
	}
	if (control->get_mouse_filter() == Control::MOUSE_FILTER_STOP) {
		return true;
	}
	const bool only_lays_out = Object::cast_to<Container>(control) || control->get_class() == "Control";
	return !only_lays_out || stops_above(control);
}

static Variant pointer_over_ui(const Array &arguments) {
	return !arguments.is_empty() && is_over_ui(Object::cast_to<Viewport>(object_in(arguments[0])));
}

static const NativeHelperEntry pointer_over_ui_entry("pointer_over_ui", &pointer_over_ui);

class TWPointerOverUiCondition : public TWMachineCondition {
	TW_KIND(TWPointerOverUiCondition, TWMachineCondition)

public:
	String summary_default() const override { return "The pointer is over UI"; }
};

static bool holds(Question<TWPointerOverUiCondition> &question) {
	return question.machine->is_inside_tree() && is_over_ui(question.machine->get_viewport());
}

TW_DESCRIBE(TWPointerOverUiCondition) {
	kind.help(
			"True while the mouse pointer, or a finger, is over something on the screen that takes clicks, such as a "
			"button, a slider, a text box, a panel or an open inventory. Ask it before a click walks the hero, fires a "
			"shot or places a building, so a click on a button does only what the button does. A Control whose Mouse "
			"Filter is Ignore lets clicks through and does not count. Nor does an empty container that only passes "
			"clicks on, such as a MarginContainer stretched over the whole screen to hold the HUD. Godot sends those "
			"clicks on to the game, and so does this.");
	kind.check<holds>();

	ClassDB::bind_static_method("TWPointerOverUiCondition", D_METHOD("is_over_ui", "viewport"), &is_over_ui);
}

} // namespace godot
