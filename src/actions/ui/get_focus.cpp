/*
 * Asks the viewport of the Machine which Control has the focus and stores it, or stores nil when
 * none has. The variable is checked first, so one of an unfit type keeps its value and gives a
 * warning instead.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/viewport.hpp>

using namespace godot;

enum { NO_VARIABLE, UNFIT_VARIABLE };

class TWGetFocusAction : public TWMachineAction {
	TW_KIND(TWGetFocusAction, TWMachineAction,
			"Store the Control that has the focus, such as the button a pad has moved to. The variable holds nothing while none has it.")

	StringName store_in = "focused";

	String summary_default() const override {
		return store_in.is_empty() ? String("Get the Control with the focus (pick a variable)")
								   : vformat("%s = the Control with the focus", store_in);
	}

	TW_WARNING(_warn_get_focus, TWMachineBase *m, int32_t index, int32_t which, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Get Focus on {machine} has no variable to put the focused Control in. Pick one under Store In.",
			"Get Focus on {machine}: {variable} holds {held}, and the focused Control is a Node, so it was not changed. Store it in a Node variable.",
		};
		report_warning(warnings, which, m, index, { { "variable", store_in }, { "held", kind_in_words(now) } });
	}
};

static void get_focus(Work<TWGetFocusAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_get_focus, NO_VARIABLE);
	}
	// Outside the tree there is no viewport to ask. That ends the run without a warning, and the
	// variable keeps what it had.
	const Viewport *viewport = work.machine->is_inside_tree() ? work.machine->get_viewport() : nullptr;
	if (!viewport) {
		return;
	}
	// NIL is let through beside OBJECT, because nil is one of the two answers stored below.
	if (!is_any_of(work.type_of(work->store_in), Variant::NIL, Variant::OBJECT)) {
		return TW_WARN(work, _warn_get_focus, UNFIT_VARIABLE, work.variable(work->store_in));
	}
	const Control *focused = viewport->gui_get_focus_owner();
	// Storing nil clears the Control of an earlier run, so the variable doesn't go on naming one
	// that has lost the focus.
	work.store(work->store_in, focused ? Variant(focused) : Variant());
}

TW_DESCRIBE(TWGetFocusAction) {
	kind.does<get_focus>();

	TW_SETTING(store_in, "The Node variable the Control goes into.");
}
