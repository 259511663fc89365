/*
 * Splits a colour into four numbers and stores each one that has a variable picked for it. The
 * mode chooses red, green and blue or hue, saturation and value, and the alpha comes last in both.
 * store_for and parts must keep the same order, since take_apart pairs them by index.
 */
#include "kind/kind.hpp"

#include <array>

using namespace godot;

class TWGetColorComponentsAction : public TWMachineAction {
	TW_KIND(TWGetColorComponentsAction, TWMachineAction,
			"Take a colour apart into numbers from 0 to 1: how see-through a ghost is now, or how far round the colour wheel a rainbow has got.")

	static constexpr int64_t RGB = 0, HSV = 1;

	Color color = Color(1, 1, 1, 1);
	int64_t color_mode = RGB;
	StringName store_r_in;
	StringName store_g_in;
	StringName store_b_in;
	StringName store_h_in;
	StringName store_s_in;
	StringName store_v_in;
	StringName store_a_in;

	String summary_default() const override {
		// The letters follow the order of store_for, so in HSV part 1 is named S and part 3 is
		// named A.
		const String letters = color_mode == RGB ? "RGBA" : "HSVA";
		PackedStringArray lines;
		for (int part = 0; part < 4; part++) {
			if (!store_for(part).is_empty()) {
				lines.push_back(vformat("%s = its %s", store_for(part), letters.substr(part, 1)));
			}
		}
		return lines.is_empty() ? vformat("Take %s apart %s", said(color), not_picked())
								: vformat("Take %s apart: %s", said(color), String(", ").join(lines));
	}
	PackedStringArray variables_written_default() const override {
		// Only the four of the present mode are listed. A name left over in a setting of the other
		// mode isn't written, so it doesn't count.
		return those_set({ store_for(0), store_for(1), store_for(2), store_for(3) });
	}

	// The three parts of the mode, then the alpha.
	const StringName &store_for(int part) const {
		const StringName *const stores[2][4] = { { &store_r_in, &store_g_in, &store_b_in, &store_a_in },
			{ &store_h_in, &store_s_in, &store_v_in, &store_a_in } };
		// Any mode but RGB takes the second row, so an unexpected number still stays inside the
		// table, and parts falls back the same way. The part itself must be from 0 to 3. In HSV,
		// part 2 gives store_v_in.
		return *stores[color_mode != RGB][part];
	}
	std::array<float, 4> parts() const {
		// Nothing is clamped, so a red of 2 comes out as 2. In HSV, Color(1, 0.5, 0, 1) gives
		// about 0.083, 1, 1 and 1.
		return color_mode == RGB ? std::array{ color.r, color.g, color.b, color.a }
								 : std::array{ color.get_h(), color.get_s(), color.get_v(), color.a };
	}

	TW_PLAIN_WARNING(_warn_get_colour,
			"Get Color Components on {machine}: no variable is picked to keep any part of the colour in, so nothing was kept. Pick one beside Store A In or one of the others.")
};

static void take_apart(Work<TWGetColorComponentsAction> &work) {
	// Taken before the first store, so all four numbers come from one colour even if a store
	// changes the variable that the colour is read from.
	const std::array<float, 4> parts = work->parts();
	bool keeps_any = false;
	for (int part = 0; part < 4; part++) {
		const StringName &variable = work->store_for(part);
		if (!is_empty(variable)) {
			// Counts variables that are picked, whatever becomes of the store, because the warning
			// is about having picked none.
			keeps_any = true;
			work.store(variable, parts[part]);
		}
	}
	if (!keeps_any) {
		TW_WARN(work, _warn_get_colour);
	}
}

TW_DESCRIBE(TWGetColorComponentsAction) {
	kind.does<take_apart>();

	TW_SETTING(color, "The colour to take apart, usually read from a Color variable.");
	TW_SETTING(color_mode,
			"Which three parts come out besides the alpha: red, green and blue, or hue, saturation and value.")
			.hint(PROPERTY_HINT_ENUM, "RGB,HSV");
	TW_SETTING(store_r_in, "The float variable for its red. Empty keeps nothing.")
			.shown_for<&self_type::color_mode, RGB>();
	TW_SETTING(store_g_in, "The float variable for its green. Empty keeps nothing.")
			.shown_for<&self_type::color_mode, RGB>();
	TW_SETTING(store_b_in, "The float variable for its blue. Empty keeps nothing.")
			.shown_for<&self_type::color_mode, RGB>();
	TW_SETTING(store_h_in,
			"The float variable for its hue: 0 is red, a third green, two thirds blue. Empty keeps nothing.")
			.shown_for<&self_type::color_mode, HSV>();
	TW_SETTING(store_s_in, "The float variable for its saturation, which is 0 for a grey. Empty keeps nothing.")
			.shown_for<&self_type::color_mode, HSV>();
	TW_SETTING(store_v_in, "The float variable for its value, which is how bright it is. Empty keeps nothing.")
			.shown_for<&self_type::color_mode, HSV>();
	TW_SETTING(
			store_a_in, "The float variable for its alpha, from 0 for invisible to 1 for solid. Empty keeps nothing.");

	BIND_CONSTANT(HSV);
	BIND_CONSTANT(RGB);
}
