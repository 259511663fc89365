/*
 * Sets, steps or resets the content scale of the root window, which sizes the whole interface, and
 * then stores the scale that came of it. The wish is worked out from the scale the window has now,
 * limited to what is allowed, and only then applied. In the editor the window is left alone, but
 * its scale is still stored.
 */
#include "kind/kind.hpp"

using namespace godot;

enum { OUT_OF_RANGE, UNFIT_VARIABLE };

class TWSetUiScaleAction : public ActionWithoutUpdates {
	TW_KIND(TWSetUiScaleAction, TWMachineAction,
			"Make the whole interface bigger or smaller, as the text size option of a menu does. In a 2D game the world grows with it.")

	TW_ENUM(Change, SET, BIGGER, SMALLER, RESET)

	Change change = SET;
	double content_scale_factor = 1.25;
	double step = 0.1;
	StringName store_in;

	String summary_default() const override {
		// In the order of Change. Fractions are shown as percentages: 1.25 reads as 125% and a
		// step of 0.1 as 10%.
		static constexpr const char *lines[] = { "Set the UI scale to {scale}%", "Make the UI bigger by {step}%",
			"Make the UI smaller by {step}%", "Put the UI back to its own size" };
		return line_for(change, lines,
				{ { "scale", to_whole(content_scale_factor * 100) }, { "step", to_whole(step * 100) } }, SET);
	}
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("store_in")); }

	TW_BOUND(static double, smallest) { return 0.5; }
	TW_BOUND(static double, biggest) { return 8; }
	// The answer isn't limited yet, which is left to the caller. From 1 and a step of 0.1, BIGGER
	// gives 1.1 and SMALLER 0.9, while RESET gives 1 from anywhere.
	double wanted_after(double now) const {
		switch (change) {
			case SET:
				return content_scale_factor;
			case BIGGER:
				return now + step;
			case SMALLER:
				return now - step;
			case RESET:
				return 1;
			default:
				return now;
		}
	}

	// Serves both texts. Each uses only some of the values, so the caller fills the rest with
	// placeholders such as 0.
	TW_WARNING(_warn_ui_scale, TWMachineBase *m, int32_t index, int32_t which, double wanted, double allowed,
			const Variant &now) {
		report_warning(which == OUT_OF_RANGE
						? "Set UI Scale on {machine}: Content Scale Factor is {wanted}, and Godot scales from {smallest} to {biggest}, so it is {allowed} now."
						: "Set UI Scale on {machine}: {variable} holds {kind}, and the scale is a number, so {variable} is left as it was. Store it in a float variable.",
				m, index,
				{ { "wanted", number(wanted) }, { "smallest", number(smallest()) }, { "biggest", number(biggest()) },
						{ "allowed", number(allowed) }, { "variable", store_in }, { "kind", kind_in_words(now) } });
	}
};

static void scale(Work<TWSetUiScaleAction> &work) {
	Window *root = work.tree() ? work.tree()->get_root() : nullptr;
	if (!root) {
		return;
	}
	// There the window is the editor's own.
	if (!Engine::get_singleton()->is_editor_hint()) {
		// Starts from the window's own scale and not from a setting, so repeated presses add up:
		// 1, 1.1, 1.2.
		const double wanted = work->wanted_after(root->get_content_scale_factor());
		const double allowed =
				std::fmin(std::fmax(wanted, TWSetUiScaleAction::smallest()), TWSetUiScaleAction::biggest());
		// A player who presses Bigger once too often has done nothing wrong.
		if (work->change == TWSetUiScaleAction::SET && !Math::is_equal_approx(allowed, wanted)) {
			TW_WARN(work, _warn_ui_scale, OUT_OF_RANGE, wanted, allowed);
		}
		// At the upper end BIGGER stays at 8: from 7.95 with a step of 0.1 the wish is 8.05, and 8
		// is set.
		root->set_content_scale_factor(float(allowed));
	}
	// Read back from the window, so the variable gets the limited scale that is in force and not
	// the wish.
	if (!work.store_fitted(work->store_in, root->get_content_scale_factor())) {
		TW_WARN(work, _warn_ui_scale, UNFIT_VARIABLE, 0.0, 0.0, work.variable(work->store_in));
	}
}

TW_DESCRIBE(TWSetUiScaleAction) {
	kind.does_once<scale>();

	TW_SETTING(change,
			"Set the scale, make it bigger or smaller by a step, or put it back to the size the game was made at.");
	TW_SETTING(content_scale_factor,
			"How big everything is drawn. 1 is the size the game was made at, and 0.5 the smallest there is.")
			.range("0.25,4,0.01,hide_slider")
			.shown_for<&self_type::change, SET>();
	TW_SETTING(step, "How much the scale changes each time.")
			.range("0.01,1,0.01,hide_slider")
			.shown_for<&self_type::change, BIGGER, SMALLER>();
	TW_SETTING(store_in,
			"The variable for the scale after the change, for a menu to show or a save to keep. Empty stores nothing.");
}
