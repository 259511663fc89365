#include "looking.hpp"

#include "base/addon_scripts.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/nodes/claims.hpp"

#include <godot_cpp/core/math.hpp>

using namespace godot;

static bool is_captured() {
	return Input::get_singleton()->get_mouse_mode() == Input::MOUSE_MODE_CAPTURED;
}

// When one camera takes over from another both hold the mouse for a moment. The last to let go gives it back.
static int32_t holders = 0;
static int64_t mode_before = 0;

void godot::take_mouse(SceneTree *tree, TakenMouse &mouse) {
	if (!tree) {
		return;
	}
	mouse.is_taken = true;
	if (holders++ == 0) {
		mode_before = value_underneath(Input::get_singleton(), TW_NAME("mouse_mode"));
	}
	change_for_good(Input::get_singleton(), TW_NAME("mouse_mode"), int64_t(Input::MOUSE_MODE_CAPTURED));
	addon::mouse.call(TW_NAME("hold_for_looking"), tree, true);
}

void godot::let_mouse_go(SceneTree *tree, TakenMouse &mouse) {
	if (!std::exchange(mouse.is_taken, false) || --holders > 0) {
		return;
	}
	addon::mouse.call(TW_NAME("hold_for_looking"), tree, false);
	// Whoever has changed the mode meanwhile wants it so.
	if (value_underneath(Input::get_singleton(), TW_NAME("mouse_mode")) == Variant(Input::MOUSE_MODE_CAPTURED)) {
		change_for_good(Input::get_singleton(), TW_NAME("mouse_mode"), mode_before);
	}
}

bool godot::is_mouse_freed() {
	const Object *script = is_captured() ? nullptr : addon::mouse.loaded();
	return script && as_truth(script->get(TW_NAME("_freed_by_escape")));
}

Vector2 godot::right_stick() {
	return input_direction(TW_NAME("Pad: Right Stick Left"), TW_NAME("Pad: Right Stick Right"),
			TW_NAME("Pad: Right Stick Up"), TW_NAME("Pad: Right Stick Down"));
}

double godot::pitch_within(double pitch, double lowest, double highest, double steepest) {
	const auto limit = [=](double degrees) { return Math::deg_to_rad(CLAMP(degrees, 0.0, steepest)); };
	return CLAMP(pitch, -limit(lowest), limit(highest));
}
