/*
 * Exercises the colour actions through tables of settings and expected results. Captions and
 * warnings are compared as text, while the working cases start an action with `doing` on a machine
 * that holds the variable c and then read c back with `value_in`. After the tables, one action is
 * followed across a change of its variable, and a random action's own methods are called directly,
 * without a machine.
 */
#include "support/kind_tables.hpp"

using namespace godot;
using namespace test;

TEST("Colour actions read as what they do, and say what is wrong") {
	expect_captions({
			{ "TWGetColorComponentsAction", { { "store_h_in", "hue" } }, "Take #ffffff apart (pick one)" },
			{ "TWGetColorComponentsAction", { { "color_mode", 1 }, { "store_h_in", "hue" }, { "store_a_in", "solid" } },
					"Take #ffffff apart: hue = its H, solid = its A" },
			{ "TWSetColorComponentsAction", { { "variable_name", "gem" }, { "color_mode", 1 }, { "parts", 10 } },
					"gem: S = 1, A = 1" },
			{ "TWSetColorComponentsAction", { { "parts", 0 } }, "Leave (pick one) as it is" },
			{ "TWRandomColorAction", { { "store_in", "gem" }, { "mode", 1 } },
					"gem = a random colour from the gradient's points" },
			{ "TWSampleGradientAction", { { "store_in", "bar" }, { "max_value", 100 } },
					"bar = the gradient's colour at 0.5 of 0 to 100" },
	});
	// A new Gradient comes with a black and a white point, so its offsets are emptied to get one
	// with nothing to pick from.
	const Ref<Resource> pointless = resource("Gradient", { { "offsets", PackedFloat32Array() } });
	expect_warnings({
			{ "TWGetColorComponentsAction", { { "store_h_in", "hue" } },
					"Get Color Components on Machine: no variable is picked" },
			{ "TWSetColorComponentsAction", {}, "Set Color Components on Machine: no variable is picked" },
			{ "TWSetColorComponentsAction", { { "variable_name", "c" } },
					"Set Color Components on Machine: c holds a String,", "Node", { { "c", "red" } } },
			{ "TWRandomColorAction", {}, "Random Color on Machine: no variable is picked" },
			{ "TWRandomColorAction", { { "store_in", "c" } }, "Random Color on Machine: c holds an int,", "Node",
					{ { "c", 1 } } },
			{ "TWRandomColorAction", { { "store_in", "c" }, { "mode", 1 }, { "gradient", pointless } },
					"Random Color on Machine: no Gradient is drawn" },
			{ "TWSampleGradientAction", { { "store_in", "c" }, { "gradient", Variant() } },
					"Sample Gradient on Machine: no Gradient is drawn" },
			{ "TWSampleGradientAction", { { "store_in", "c" }, { "min_value", 1 } },
					"Sample Gradient on Machine: Min Value and Max Value are both 1," },
			{ "TWSampleGradientAction", { { "store_in", "c" }, { "run_mode", 1 } },
					"Sample Gradient on Machine: c holds a float,", "Node", { { "c", 0.5 } }, false },
	});
	// With color_mode 1 the same bits are offered as H, S, V and A, which is why parts 10, or 2 +
	// 8, reads as S and A in the captions above.
	for (const Variant &entry : resource("TWSetColorComponentsAction", { { "color_mode", 1 } })->get_property_list()) {
		const Dictionary property = entry;
		CHECK(String(property["name"]) != "parts" || String(property["hint_string"]) == "H,S,V,A");
	}
}

TEST("Colours are made and taken apart") {
	const Color grey(0.5, 0.5, 0.5, 0.5);
	const Ref<Resource> ramp = resource("Gradient");
	// `before` is what c holds at the start. Parts 9 is 1 + 8, so red and alpha are written: red
	// keeps 1.5, while alpha 2 is cut to 1. A hue of -0.25 wraps to 0.75, and value 25 in a range
	// from 100 down to 0 lies (25 - 100) / (0 - 100) = 0.75 along the ramp.
	const struct {
		const char *kind;
		Properties settings;
		Variant before;
		Color wanted;
	} cases[] = {
		{ "TWSetColorComponentsAction", { { "variable_name", "c" }, { "a", 0.5 } }, Variant(), Color(1, 1, 1, 0.5) },
		{ "TWSetColorComponentsAction", { { "variable_name", "c" }, { "parts", 9 }, { "r", 1.5 }, { "a", 2 } }, grey,
				Color(1.5, 0.5, 0.5) },
		{ "TWSetColorComponentsAction", { { "variable_name", "c" }, { "color_mode", 1 }, { "parts", 2 } }, grey,
				Color(0.5, 0, 0, 0.5) },
		{ "TWSetColorComponentsAction",
				{ { "variable_name", "c" }, { "color_mode", 1 }, { "parts", 1 }, { "h", -0.25 } }, Color(1, 0, 0),
				Color(0.5, 0, 1) },
		{ "TWSampleGradientAction", { { "store_in", "c" } }, grey, Color(1, 0.85, 0.3) },
		{ "TWSampleGradientAction",
				{ { "store_in", "c" }, { "gradient", ramp }, { "min_value", 100 }, { "max_value", 0 },
						{ "value", 25 } },
				grey, Color(0.75, 0.75, 0.75) },
		{ "TWSampleGradientAction", { { "store_in", "c" }, { "gradient", ramp }, { "value", 7 } }, grey,
				Color(1, 1, 1) },
		{ "TWRandomColorAction",
				{ { "store_in", "c" }, { "hue_min", 0.5 }, { "hue_max", 0.5 }, { "saturation_min", 3 },
						{ "value_min", 1 } },
				grey, Color(0, 1, 1) },
	};
	for (const auto &each : cases) {
		// The comparison is approximate because going through hue and saturation leaves rounding
		// in the channels.
		CHECK(Color(value_in(doing(each.kind, each.settings, { { "c", each.before } }), "c"))
						.is_equal_approx(each.wanted));
	}

	// The targets start at 9.0, which no component here can be, so a value that was not written
	// would show.
	Node *following = doing("TWGetColorComponentsAction",
			{ { "color_mode", 1 }, { "store_h_in", "hue" }, { "store_a_in", "solid" }, { "color_variable", "c" },
					{ "run_mode", 1 } },
			{ { "c", grey }, { "hue", 9.0 }, { "solid", 9.0 } });
	CHECK_EQ(value_in(following, "solid"), Variant(0.5));
	following->call("set_value", "c", Color(0, 1, 1));
	play();
	CHECK_EQ(value_in(following, "hue"), Variant(0.5));

	const Ref<Resource> random = resource("TWRandomColorAction");
	const Ref<Resource> drawn = random->get("gradient");
	Dictionary picked;
	for (int i = 0; i < 100; i++) {
		// Hue runs in a circle, so a range from 0.9 to 0.1 passes through red at 0 instead of
		// being swapped. The bounds allow 0.001 for rounding.
		const float hue = Color(random->call("any_colour", 0.9, 0.1, 1, 0.5, 1, 1)).get_h();
		CHECK(hue > 0.899 || hue < 0.101);
		// Colours serve as keys, so repeats collapse and the size counts the different ones. A
		// blend between two points would add further keys and push the count above 4.
		picked[random->call("from_gradient", drawn, true)] = true;
	}
	CHECK_EQ(picked.size(), 4);
}
