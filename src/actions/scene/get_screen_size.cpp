/*
 * Measures the visible part of the game and the window, and puts each size into the Vector2
 * variable named for it. measure decides which of the two are wanted, and store_size writes one
 * and warns if the variable can't take it.
 */
#include "kind/kind.hpp"

using namespace godot;

enum { NO_VARIABLE, TAKES_NO_SIZE };

class TWGetScreenSizeAction : public TWMachineAction {
	TW_KIND(TWGetScreenSizeAction, TWMachineAction,
			"Put the size of the screen into Vector2 variables, in pixels. It gives how wide and how tall the part of the game that can be seen is, to place things at its edges (enemies coming in just off the right side, a pickup kept inside the screen, a banner across the middle), and how big the window is. The visible area is measured the way the game draws it. With the project's stretch settings on, it keeps the size the game was made for while the window grows and shrinks. The window's size is in the screen's own pixels. On Every Frame both keep up as the window is resized.")

	StringName store_in = "screen";
	StringName store_window_size_in;

	// With "screen" and "win" this reads "screen = the screen size, win = the window size". With
	// only one of them set, just that half is shown.
	String summary_default() const override {
		const String screen = vformat("%s = the screen size", store_in);
		if (store_window_size_in.is_empty()) {
			return screen;
		}
		return store_in.is_empty() ? vformat("%s = the window size", store_window_size_in)
								   : vformat("%s, %s = the window size", screen, store_window_size_in);
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make("store_window_size_in"); }

	TW_WARNING(_warn_screen_size, TWMachineBase *m, int32_t index, int32_t which, const StringName &variable,
			const Variant &now) {
		// NO_VARIABLE has a text of its own, and any other cause gets the one about a variable of
		// the wrong kind.
		report_warning(which == NO_VARIABLE
						? "Get Screen Size on {machine}: Store In and Store Window Size In are both empty, so the sizes go nowhere. Pick a Vector2 variable under Store In."
						: "Get Screen Size on {machine}: {variable} holds {held}, and a size is a Vector2, so {variable} is left as it was. Store it in a Vector2 variable.",
				m, index, { { "variable", variable }, { "held", kind_in_words(now) } });
	}
};

static void store_size(Work<TWGetScreenSizeAction> &work, const StringName &variable, const Vector2 &size) {
	if (!work.store_fitted(variable, size)) {
		// The value that the variable still holds is passed on, so that the warning can say what
		// is in the way.
		TW_WARN(work, _warn_screen_size, TAKES_NO_SIZE, variable, work.variable(variable));
	}
}

static void measure(Work<TWGetScreenSizeAction> &work) {
	const SceneTree *tree = work.tree();
	// Outside the tree the machine has no viewport and there is no root window to ask, so it ends
	// without a word.
	if (!tree) {
		return;
	}
	// One empty name is a choice to skip that size. Only when both are empty is there nothing to
	// do.
	if (is_empty(work->store_in) && is_empty(work->store_window_size_in)) {
		return TW_WARN(work, _warn_screen_size, NO_VARIABLE);
	}
	if (!is_empty(work->store_in)) {
		// This is the viewport that the machine is in, so inside a SubViewport it gives that one's
		// size. A game made for 1152 by 648 that is stretched over a window of 2304 by 1296 still
		// gives 1152 by 648.
		store_size(work, work->store_in, work.machine->get_viewport()->get_visible_rect().size);
	}
	if (!is_empty(work->store_window_size_in)) {
		// A window's size is a Vector2i, so it is turned into the Vector2 that the variable is
		// meant to hold.
		store_size(work, work->store_window_size_in, Vector2(tree->get_root()->get_size()));
	}
}

TW_DESCRIBE(TWGetScreenSizeAction) {
	kind.does<measure>();

	TW_SETTING(store_in,
			"The Vector2 variable the size of the visible game area goes into. X is how wide and Y how tall. Empty stores nothing.");
	TW_SETTING(store_window_size_in,
			"The Vector2 variable the size of the window goes into, in the screen's own pixels. Empty stores nothing.");
}
