/*
 * Finds how far a number lies between two limits and stores the gradient's colour at that point.
 * sample rules out the failing cases one by one, each with its own warning, so its last branch can
 * count on a picked variable that takes a colour, a gradient with points and limits that differ.
 */
#include "colours.hpp"

#include "kind/kind.hpp"

using namespace godot;

enum { NO_VARIABLE, NO_GRADIENT, NO_LENGTH, NO_COLOUR };

class TWSampleGradientAction : public TWMachineAction {
	TW_KIND(TWSampleGradientAction, TWMachineAction,
			"Pick a colour along a gradient by a number: a health bar that goes from green through yellow to red, metal that glows hotter, a sky that follows the time of day.")

	Ref<Gradient> gradient = gradient_of(
			{ 0.0f, 0.5f, 1.0f }, { Color(0.95, 0.25, 0.2), Color(1.0, 0.85, 0.3), Color(0.35, 0.85, 0.4) });
	double value = 0.5;
	double min_value = 0;
	double max_value = 1;
	StringName store_in;

	String summary_default() const override {
		// Between 0 and 1 the value is already the share along the gradient, so the summary leaves
		// the limits out.
		const bool is_share = Math::is_zero_approx(min_value) && Math::is_equal_approx(max_value, 1.0);
		return vformat("%s = the gradient's colour at %s", store_in,
				is_share ? number(value)
						 : vformat("%s of %s to %s", number(value), number(min_value), number(max_value)));
	}

	TW_WARNING(_warn_sample, TWMachineBase *m, int32_t index, int32_t which, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Sample Gradient on {machine}: no variable is picked to put the colour in, so it was lost. Pick a Color variable beside Store In.",
			"Sample Gradient on {machine}: no Gradient is drawn to pick a colour along, so {variable} was left as it was. Make one beside Gradient.",
			"Sample Gradient on {machine}: Min Value and Max Value are both {both}, so there is no length for Value to be placed along, and {variable} was left as it was. Make Max Value the number at the Gradient's right end.",
			"Sample Gradient on {machine}: {variable} holds {kind}, not a Color, so it was left as it was. Pick a Color variable beside Store In.",
		};
		// One limit can speak for both, since the message that uses it comes only when they are
		// equal.
		report_warning(warnings, which, m, index,
				{ { "variable", store_in }, { "both", number(min_value) }, { "kind", kind_in_words(now) } });
	}
};

static void sample(Work<TWSampleGradientAction> &work) {
	const Variant now = work.variable(work->store_in);
	if (is_empty(work->store_in)) {
		TW_WARN(work, _warn_sample, NO_VARIABLE);
	} else if (!has_colours(work->gradient)) {
		TW_WARN(work, _warn_sample, NO_GRADIENT);
	} else if (Math::is_equal_approx(work->min_value, work->max_value)) {
		// The lookup divides by the distance between the limits, so equal ones have to stop here.
		TW_WARN(work, _warn_sample, NO_LENGTH);
	} else if (!takes_colour(now)) {
		TW_WARN(work, _warn_sample, NO_COLOUR, now);
	} else {
		// With limits of 0 and 200, a value of 50 gives 0.25. Limits may also run downward: from
		// 100 to 0, a value of 25 gives 0.75.
		const double along = Math::inverse_lerp(work->min_value, work->max_value, work->value);
		// Values beyond the limits get the colour at the nearer end: 250 between 0 and 200 gives
		// 1.25, which is held to 1. A value that is no number counts as 0.
		work.store(work->store_in, work->gradient->sample(within_one(along)));
	}
}

TW_DESCRIBE(TWSampleGradientAction) {
	kind.does<sample>();

	TW_SETTING(gradient, "The colours to pick along.");
	TW_SETTING(value, "The number to look up, such as health, usually read from a variable.");
	TW_SETTING(min_value, "The number that gives the colour at the gradient's left end.");
	TW_SETTING(max_value, "The number that gives the colour at the gradient's right end.");
	TW_SETTING(store_in, "The Color variable that the colour goes into.");
}
