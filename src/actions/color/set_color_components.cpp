/*
 * Overwrites the chosen parts of a colour held in a variable and keeps the rest. A bit mask picks
 * the parts, and the same bits mean red, green and blue or hue, saturation and value, depending on
 * the mode. When the action runs, set_parts reads the variable, warns and stops if it can't be
 * taken as a colour, and otherwise stores what changed() makes of it.
 */
#include "colours.hpp"

#include "kind/kind.hpp"

using namespace godot;

class TWSetColorComponentsAction : public TWMachineAction {
	TW_KIND(TWSetColorComponentsAction, TWMachineAction,
			"Change some parts of a Color variable and leave the others: fade a ghost by its alpha alone, turn a gem's hue, grey a colour out, or build one from numbers.")

	static constexpr int64_t RGB = 0, HSV = 1;
	// One bit each, in the order of the flags hint on parts and of the letters in summary_default,
	// where bit 1 << part goes with position part. These orders have to stay the same.
	static constexpr int64_t FIRST = 1, SECOND = 2, THIRD = 4, ALPHA = 8;

	StringName variable_name;
	int64_t color_mode = RGB;
	int64_t parts = ALPHA;
	double r = 1;
	double g = 1;
	double b = 1;
	double h = 0;
	double s = 1;
	double v = 1;
	double a = 1;

	String summary_default() const override {
		const bool is_rgb = color_mode == RGB;
		const String letters = is_rgb ? "RGBA" : "HSVA";
		const double values[] = { is_rgb ? r : h, is_rgb ? g : s, is_rgb ? b : v, a };
		PackedStringArray lines;
		for (int part = 0; part < 4; part++) {
			// With parts at 9, bits 0 and 3 are set, so the line names R and A, or H and A.
			if (parts & (1 << part)) {
				lines.push_back(vformat("%s = %s", letters.substr(part, 1), number(values[part])));
			}
		}
		const String variable = name_or(variable_name);
		return lines.is_empty() ? vformat("Leave %s as it is", variable)
								: vformat("%s: %s", variable, String(", ").join(lines));
	}
	PackedStringArray variables_written_default() const override { return those_set({ variable_name }); }

	Color changed(Color colour) const {
		const auto part = [this](int64_t which, double given, double kept) { return parts & which ? given : kept; };
		if (color_mode == RGB) {
			colour = Color(part(FIRST, r, colour.r), part(SECOND, g, colour.g), part(THIRD, b, colour.b), colour.a);
		} else if (parts & (FIRST | SECOND | THIRD)) {
			// Skipped when only alpha is picked, so that red, green and blue come through
			// untouched instead of being rounded on the way to HSV and back.
			colour = colour_on_wheel(part(FIRST, h, colour.get_h()), part(SECOND, s, colour.get_s()),
					part(THIRD, v, colour.get_v()), colour.a);
		}
		// Both branches above carry the old alpha along, so it is still there to keep when ALPHA
		// is not picked.
		return Color(colour, part(ALPHA, within_one(a), colour.a));
	}

	TW_PLAIN_WARNING_OF(_warn_set_colour, const Variant &now,
			variable_name.is_empty()
					? "Set Color Components on {machine}: no variable is picked to change, so nothing changed. Pick a Color variable beside Variable Name."
					: "Set Color Components on {machine}: {variable} holds {kind}, not a Color, so it was left as it was. Pick a Color variable beside Variable Name.",
			{ "variable", variable_name }, { "kind", kind_in_words(now) })

	void _validate_property(PropertyInfo &p_property) const {
		// Only the labels follow the mode. The stored bits don't change, so a mask of 2 is G in
		// one mode and S in the other.
		if (color_mode != RGB && p_property.name == TW_NAME("parts")) {
			p_property.hint_string = "H,S,V,A";
		}
	}

	// Any mode but RGB counts as HSV, as it does in changed(). With HSV and parts at 5, h and v
	// are shown and s is not.
	template <int64_t Mode, int64_t Part>
	static bool changes(const TWSetColorComponentsAction &action) {
		return (action.color_mode == RGB) == (Mode == RGB) && (action.parts & Part);
	}
};

static void set_parts(Work<TWSetColorComponentsAction> &work) {
	const Variant now = work.variable(work->variable_name);
	if (is_empty(work->variable_name) || !takes_colour(now)) {
		return TW_WARN(work, _warn_set_colour, now);
	}
	// Setting only alpha, to 0.5, on a variable that holds nothing gives Color(1, 1, 1, 0.5).
	work.store(work->variable_name, work->changed(holds_nothing(now) ? Color(1, 1, 1, 1) : Color(now)));
}

TW_DESCRIBE(TWSetColorComponentsAction) {
	static constexpr const char *share = "0,1,0.001,hide_slider";
	static constexpr const char *share_or_more = "0,1,0.001,or_greater,hide_slider";

	kind.does<set_parts>();

	TW_SETTING(variable_name, "The Color variable to change. One that holds nothing yet starts from white.");
	TW_SETTING(color_mode, "Whether the first three parts are red, green and blue, or hue, saturation and value.")
			.hint(PROPERTY_HINT_ENUM, "RGB,HSV");
	TW_SETTING(parts, "Which parts to change.").hint(PROPERTY_HINT_FLAGS, "R,G,B,A");
	TW_SETTING(r, "The red it becomes.").range(share_or_more).shown_when(changes<RGB, FIRST>);
	TW_SETTING(g, "The green it becomes.").range(share_or_more).shown_when(changes<RGB, SECOND>);
	TW_SETTING(b, "The blue it becomes.").range(share_or_more).shown_when(changes<RGB, THIRD>);
	TW_SETTING(h, "The hue it becomes: 0 is red, a third green, two thirds blue. Past 1 it goes on round the wheel.")
			.range(share_or_more)
			.shown_when(changes<HSV, FIRST>);
	TW_SETTING(s, "The saturation it becomes. 0 is a grey.").range(share).shown_when(changes<HSV, SECOND>);
	TW_SETTING(v, "The value it becomes, which is how bright it is. 0 is black.")
			.range(share_or_more)
			.shown_when(changes<HSV, THIRD>);
	TW_SETTING(a, "The alpha it becomes, from 0 for invisible to 1 for solid.")
			.range(share)
			.shown_when([](const self_type &action) { return bool(action.parts & ALPHA); });

	BIND_CONSTANT(ALPHA);
	BIND_CONSTANT(FIRST);
	BIND_CONSTANT(HSV);
	BIND_CONSTANT(RGB);
	BIND_CONSTANT(SECOND);
	BIND_CONSTANT(THIRD);
}
