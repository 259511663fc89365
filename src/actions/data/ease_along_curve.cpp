/*
 * Moves a variable from the value it has on entering to a target over a set time, along a drawn
 * Curve. start checks that there is a variable and a Curve with points, and gives up with a
 * warning otherwise. Then begin_journey sets out and go_on_journey carries on with each update,
 * with the progress kept in a Journey as this action's Memory. height_at turns the share of the
 * time gone by into a share of the way.
 */
#include "journey.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/property_tween.hpp"

#include <godot_cpp/classes/curve.hpp>

using namespace godot;

class TWEaseAlongCurveAction : public ActionThatEnds {
	TW_KIND(TWEaseAlongCurveAction, TWMachineAction,
			"Move a variable toward a value over time along a Curve you draw, not one of the ready-made shapes Ease Variable offers. Draw a jump that rises fast and hangs at the top, a light that flares and settles, a door that sticks and then gives, or a heartbeat that swells twice. Where the Curve is at 0 the variable is where it started, and at 1 it has arrived. Above 1 it goes past, and a Curve that ends back at 0 brings it back to where it began. It finishes when the time is up, so a transition on FINISHED carries on from there. A whole number stays whole all the way. A place eases to a place and a colour to a colour, as Ease Variable does.")

	StringName variable_name;
	Variant to = 1.0;
	double seconds = 1;
	Ref<Curve> curve;

	using Memory = Journey;

	// A new action gets a usable Curve of its own. add_point makes flat handles by default, so
	// this shape eases in and out: a quarter of the time gives a height of about 0.16, and half
	// gives 0.5.
	TWEaseAlongCurveAction() {
		curve.instantiate();
		curve->add_point(Vector2(0, 0));
		curve->add_point(Vector2(1, 1));
	}

	String summary_default() const override {
		return vformat("Ease %s to %s along the curve%s", variable_name, said(to), over_seconds(seconds));
	}
	// Seconds that are not typed in may turn out differently when it runs, so only a typed zero or
	// less is sure to finish at once.
	bool finishes_as_it_starts_default() const override { return seconds <= 0 && is_typed_in("seconds"); }
	PackedStringArray variables_written_default() const override { return those_set({ variable_name }); }

	double height_at(double along) const {
		ERR_FAIL_COND_V(curve.is_null(), 0);
		// Spreads 0 to 1 over the Curve's own domain: with a domain of 0 to 4, `along` at 0.25
		// samples at 1. At the end, a height within rounding of 1 or 0 is made exact, so 0.999999
		// arrives fully, while an end at 0.5 stays 0.5.
		const double height = curve->sample(Math::lerp(curve->get_min_domain(), curve->get_max_domain(), float(along)));
		// No hand draws a point at exactly 1.
		return along < 1 ? height : Math::is_equal_approx(height, 1.0) ? 1 : Math::is_zero_approx(height) ? 0 : height;
	}

	TW_PLAIN_WARNING(_warn_no_variable,
			"Ease Along Curve on {machine}: no variable is picked to move, so nothing moved. Pick one beside Variable Name.")
	TW_PLAIN_WARNING(_warn_no_curve,
			"Ease Along Curve on {machine}: no Curve is drawn, so {variable} was left as it was. Make one beside Curve.",
			{ "variable", variable_name })
};

static void start(Work<TWEaseAlongCurveAction> &work) {
	if (is_empty(work->variable_name)) {
		return TW_GIVE_UP(work, _warn_no_variable);
	}
	// A Curve without points would sample as 0 throughout, and the variable would sit at its start
	// for the whole time.
	if (work->curve.is_null() || work->curve->get_point_count() == 0) {
		return TW_GIVE_UP(work, _warn_no_curve);
	}
	begin_journey(work, work->to);
}

TW_DESCRIBE(TWEaseAlongCurveAction) {
	kind.enter<start>();
	kind.update<go_on_journey<TWEaseAlongCurveAction>>();

	TW_SETTING(variable_name,
			"The variable to move. It is read once when the state is entered and written every frame after that.");
	TW_SETTING(to,
			"The value it arrives at where the Curve reaches 1, of the same kind as the variable, such as a number, a Vector or a colour.")
			.declared(Variant::FLOAT);
	TW_SETTING(seconds, "Seconds the journey takes, from the Curve's left end to its right end.").seconds();
	TW_SETTING(curve,
			"The shape of the journey. Left to right is the time going by, and the height is how far along the way it is, 0 where it started and 1 arrived. Click on it to add a point, and drag a point's handles to bend it.");
}
