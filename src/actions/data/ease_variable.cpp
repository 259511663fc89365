/*
 * Carries a variable to a target value over a set time, along a chosen tween curve. On entry start
 * checks that a variable is picked, works out the target and begins the journey, which
 * go_on_journey then continues on update. height_at turns the share of the time that has passed
 * into the share of the way covered, where 1 is the end. curve and easing shape what lies between.
 */
#include "journey.hpp"

#include "kind/kind.hpp"
#include "toolbox/nodes/property_tween.hpp"

using namespace godot;

static constexpr int64_t curve_count = std::size(tween_curves);
static constexpr int64_t easing_count = std::size(tween_easings);

static double shaped(double along, int64_t curve, int64_t easing) {
	// Curve 0 needs no engine call, and easing isn't even looked at, so a bad easing does no harm
	// here.
	if (curve == 0) {
		return along;
	}
	ERR_FAIL_INDEX_V(curve, curve_count, along);
	ERR_FAIL_INDEX_V(easing, easing_count, along);
	// From 0, by 1, within 1 second: the answer is a share of the way. Quad with Ease In makes
	// 0.25 of 0.5. Back and Elastic can leave the range 0 to 1.
	return Tween::interpolate_value(0.0, 1.0, along, 1.0, tween_curves[curve], tween_easings[easing]);
}

class TWEaseVariableAction : public ActionThatEnds {
	TW_KIND(TWEaseVariableAction, TWMachineAction,
			"Move a variable toward a value over time instead of jumping to it, for a fuel gauge settling, a difficulty creeping up, a light dimming, a colour fading or a place drifting. It finishes when it arrives, so a transition on FINISHED carries on from there. A whole number stays whole all the way. A place eases to a place and a colour to a colour, along the same curves Tween Property uses.")

	StringName variable_name;
	Variant to = 1.0;
	StringName to_variable;
	double seconds = 1;
	// This and easing are places in tween_curves and tween_easings, not the engine's own values,
	// so reordering those tables changes what a saved number means.
	int64_t curve = 0;
	int64_t easing = 0;

	using Memory = Journey;

	String summary_default() const override {
		return vformat("Ease %s to %s%s", variable_name, name_or(to_variable, said(to)), over_seconds(seconds));
	}
	bool finishes_as_it_starts_default() const override { return seconds <= 0 && is_typed_in("seconds"); }
	PackedStringArray variables_written_default() const override { return those_set({ variable_name }); }

	// From 1 on the curve is not asked, so a last step that overshoots, such as 1.02, still lands
	// exactly on the target.
	double height_at(double along) const { return along < 1 ? shaped(along, curve, easing) : 1; }
	TW_BOUND(double, _shaped, double along) const;
	TW_BOUND(static TypedArray<int>, transitions) { return listed(tween_curves); }
	TW_BOUND(static TypedArray<int>, easings) { return listed(tween_easings); }

	TW_PLAIN_WARNING(_warn_no_variable,
			"Ease Variable on {machine}: no variable is picked to ease, so nothing moved. Pick one beside Variable Name.")

	template <typename Choices>
	static TypedArray<int> listed(const Choices &choices) {
		TypedArray<int> list;
		for (const int64_t choice : choices) {
			list.push_back(choice);
		}
		return list;
	}
};

// Tests both indexes itself, so a bad one gives a straight line quietly, where shaped would report
// an error.
double TWEaseVariableAction::_shaped(double along) const {
	return curve >= 0 && curve < curve_count && easing >= 0 && easing < easing_count ? shaped(along, curve, easing)
																					 : along;
}

static void start(Work<TWEaseVariableAction> &work) {
	if (is_empty(work->variable_name)) {
		return TW_GIVE_UP(work, _warn_no_variable);
	}
	// The journey is handed a finished value, already chosen between to and to_variable.
	begin_journey(work, work.value(work->to, work->to_variable));
}

TW_DESCRIBE(TWEaseVariableAction) {
	kind.enter<start>();
	kind.update<go_on_journey<TWEaseVariableAction>>();

	TW_SETTING(variable_name,
			"The variable to move. It is read once when the state is entered and written every frame after that.");
	TW_SETTING(to,
			"The value to arrive at, of the same kind as the variable (a number, a Vector or a colour). Picking the variable makes it that kind.")
			.declared(Variant::FLOAT);
	TW_SETTING(to_variable,
			"Read the value to arrive at from this variable instead. It holds a number, or a place or colour of the same kind as the variable.");
	TW_SETTING(seconds, "Seconds the journey takes. Zero sets it straight away.").seconds();
	TW_SETTING(curve,
			"The shape of the journey, Godot's Tween transition as in Tween Property. Linear keeps the same speed all the way. Sine, Quad, Cubic and Expo speed up or slow down more and more. Elastic, Back and Bounce go past the end and back.")
			.hint(PROPERTY_HINT_ENUM, curve_names);
	TW_SETTING(easing,
			"Where the journey is slow, Godot's Tween ease. Ease Out is slow at the end, Ease In at the start, Ease In Out at both ends and Ease Out In in the middle.")
			.hint(PROPERTY_HINT_ENUM, easing_names);
}
