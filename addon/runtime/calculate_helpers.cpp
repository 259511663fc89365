/*
 * Gives formulas a way to choose between two values, and trigonometry that takes and gives
 * degrees.
 */
#include <script/cpp_script.hpp>

using namespace godot;

// What a formula may call beside the engine's own functions. Angles are in degrees.
static const ScriptFile file("res://addons/tarnwick/runtime/calculate_helpers.gd", "", [](ScriptBuilder &script) {
	// Both values are already worked out when this is called, whichever is chosen. A condition of
	// 0, null or an empty string picks when_false.
	script.method(D_METHOD("choose", "condition", "when_true", "when_false"),
			[](Object *, const Variant &condition, const Variant &when_true, const Variant &when_false) {
				return condition.booleanize() ? when_true : when_false;
			});
	script.method(
			D_METHOD("sine", "degrees"), [](Object *, double degrees) { return Math::sin(Math::deg_to_rad(degrees)); });
	script.method(D_METHOD("cosine", "degrees"),
			[](Object *, double degrees) { return Math::cos(Math::deg_to_rad(degrees)); });
	script.method(D_METHOD("tangent", "degrees"),
			[](Object *, double degrees) { return Math::tan(Math::deg_to_rad(degrees)); });
	// Takes x before y, the other way round from atan2: (0, 1) gives 90 and (-1, 0) gives 180.
	script.method(D_METHOD("angle_of", "x", "y"),
			[](Object *, double x, double y) { return Math::rad_to_deg(Math::atan2(y, x)); });
});
