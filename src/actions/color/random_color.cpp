/*
 * Stores a random colour, drawn from ranges of hue, saturation and value or from a gradient. pick
 * checks the variable first and the gradient where it is needed, and draws only after that, so a
 * run that ends in a warning uses up no random numbers. The drawing lies in two static methods
 * that take all they need as arguments, and both are also entered as native helpers.
 */
#include "colours.hpp"

#include "base/dice.hpp"
#include "kind/kind.hpp"

using namespace godot;

enum { NO_VARIABLE, NO_COLOUR, NO_GRADIENT };

class TWRandomColorAction : public TWMachineAction {
	TW_KIND(TWRandomColorAction, TWMachineAction,
			"Put a random colour into a variable: a balloon, a car or a slime that comes out differently each time. Other actions show it by reading the variable.")

	static constexpr int64_t ANY = 0, FROM_GRADIENT = 1;

	int64_t mode = ANY;
	double hue_min = 0;
	double hue_max = 1;
	double saturation_min = 0.6;
	double saturation_max = 1;
	double value_min = 0.8;
	double value_max = 1;
	Ref<Gradient> gradient = gradient_of({ 0.0f, 0.25f, 0.5f, 0.75f },
			{ Color(0.95, 0.35, 0.35), Color(1.0, 0.85, 0.3), Color(0.4, 0.85, 0.5), Color(0.36, 0.62, 1.0) });
	bool points_only = true;
	StringName store_in;

	// With constant interpolation a colour holds until the next offset. The default offsets of 0,
	// 0.25, 0.5 and 0.75 give each colour a quarter, so the shares are even with points_only off
	// too.
	TWRandomColorAction() { gradient->set_interpolation_mode(Gradient::GRADIENT_INTERPOLATE_CONSTANT); }

	String summary_default() const override {
		const char *drawn =
				points_only ? "a random colour from the gradient's points" : "a random colour along the gradient";
		return vformat("%s = %s", store_in, mode == FROM_GRADIENT ? drawn : "a random colour");
	}

	static Color from_gradient(const Ref<Gradient> &gradient, bool at_points) {
		Gradient *drawn = gradient.ptr();
		// As a helper this can be called without the checks in pick, so null and empty gradients
		// are caught here again. Both give Color(), which is opaque black.
		ERR_FAIL_NULL_V(drawn, Color());
		ERR_FAIL_COND_V(drawn->get_point_count() == 0, Color());
		// The last index is the count less one, 3 for the four default points. A point's colour is
		// read as it stands, so the interpolation mode matters only to sample.
		return at_points ? drawn->get_color(int32_t(roll_whole(0, drawn->get_point_count() - 1)))
						 : drawn->sample(float(UtilityFunctions::randf()));
	}
	TW_BOUND(static Color, any_colour, double low_hue, double high_hue, double low_saturation, double high_saturation,
			double low_value, double high_value) {
		// Limits given the wrong way round are put in order, so 1 and 0.6 draw the same as 0.6 and
		// 1. The hue doesn't use this, because there the order has a meaning.
		const auto between = [](double one, double other) { return roll_between(MIN(one, other), MAX(one, other)); };
		// Drawn one after the other, so that a seed gives the same colours everywhere. Hues may go round through red.
		const double hue = roll_between(low_hue, low_hue > high_hue ? high_hue + 1 : high_hue);
		const double saturation = between(low_saturation, high_saturation);
		const double value = between(low_value, high_value);
		// The hue can be above 1 here, and colour_on_wheel takes off the whole turns. Limits of
		// 0.9 and 0.1 draw between 0.9 and 1.1, and 1.05 becomes 0.05. The alpha is fixed at 1.
		return colour_on_wheel(hue, saturation, value, 1);
	}

	TW_WARNING(_warn_random_colour, TWMachineBase *m, int32_t index, int32_t which, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Random Color on {machine}: no variable is picked to put the colour in, so it was lost. Pick a Color variable beside Store In.",
			"Random Color on {machine}: {variable} holds {kind}, not a Color, so it was left as it was. Pick a Color variable beside Store In.",
			"Random Color on {machine}: no Gradient is drawn to pick a colour from, so {variable} was left as it was. Make one beside Gradient, or pick Any under Mode.",
		};
		report_warning(warnings, which, m, index, { { "variable", store_in }, { "kind", kind_in_words(now) } });
	}
};

static void pick(Work<TWRandomColorAction> &work) {
	const Variant now = work.variable(work->store_in);
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn_random_colour, NO_VARIABLE);
	} else if (!takes_colour(now)) {
		// The value goes along so that the warning can say what kind the variable holds.
		TW_WARN(work, _warn_random_colour, NO_COLOUR, now);
	} else if (work->mode != TWRandomColorAction::FROM_GRADIENT) {
		// Any mode other than FROM_GRADIENT draws from the ranges, as the summary also has it.
		work.store(work->store_in,
				TWRandomColorAction::any_colour(work->hue_min, work->hue_max, work->saturation_min,
						work->saturation_max, work->value_min, work->value_max));
	} else if (has_colours(work->gradient)) {
		// has_colours has ruled out a null or empty gradient, so the checks inside from_gradient
		// don't fail on this path.
		work.store(work->store_in, TWRandomColorAction::from_gradient(work->gradient, work->points_only));
	} else {
		TW_WARN(work, _warn_random_colour, NO_GRADIENT);
	}
}

// These entries are static objects, built as the library loads. They wrap the same methods that
// pick calls, so a helper and the action draw in the same way and a change to one reaches both.
static const NativeHelperEntry from_gradient_entry(
		"random_color_from_gradient", helper_of<&TWRandomColorAction::from_gradient>);
static const NativeHelperEntry any_colour_entry("random_color_any_colour", helper_of<&TWRandomColorAction::any_colour>);

TW_DESCRIBE(TWRandomColorAction) {
	// One range for all six limits, so that the hue, saturation and value sliders cover 0 to 1 in
	// steps of 0.01.
	static constexpr const char *share = "0,1,0.01,hide_slider";

	kind.does_once<pick>();

	TW_SETTING(mode, "Pick from the colour wheel within the ranges below, or from a gradient that you draw.")
			.hint(PROPERTY_HINT_ENUM, "Any,From Gradient");
	TW_SETTING(hue_min, "The lowest hue: 0 is red, a third green, two thirds blue, and 1 red again.")
			.range(share)
			.shown_for<&self_type::mode, ANY>();
	TW_SETTING(hue_max, "The highest hue. Below the lowest it goes round through red: 0.9 to 0.1 gives only reds.")
			.range(share)
			.shown_for<&self_type::mode, ANY>();
	TW_SETTING(saturation_min, "The lowest saturation. 0 allows greys.")
			.range(share)
			.shown_for<&self_type::mode, ANY>();
	TW_SETTING(saturation_max, "The highest saturation. Keep it low for pale colours.")
			.range(share)
			.shown_for<&self_type::mode, ANY>();
	TW_SETTING(value_min, "The lowest brightness. 0 allows black.").range(share).shown_for<&self_type::mode, ANY>();
	TW_SETTING(value_max, "The highest brightness.").range(share).shown_for<&self_type::mode, ANY>();
	TW_SETTING(gradient, "The colours to pick from.").shown_for<&self_type::mode, FROM_GRADIENT>();
	TW_SETTING(points_only,
			"Pick one of the gradient's points, each as likely as the others. Off picks anywhere along it.")
			.shown_for<&self_type::mode, FROM_GRADIENT>();
	TW_SETTING(store_in, "The Color variable that the colour goes into.");

	BIND_CONSTANT(ANY);
	BIND_CONSTANT(FROM_GRADIENT);
	TW_METHOD(from_gradient, "drawn", "at_points");
}
