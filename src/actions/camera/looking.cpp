#include "looking.hpp"

#include "base/addon_scripts.hpp"
#include "toolbox/input/input.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/pause.hpp"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/core/math.hpp>

using namespace godot;

// Where the mouse mode of the game waits until its pause is over; else null.
static int64_t *mode_after_pause(SceneTree *tree) {
	if (tree) {
		Pause::get().notice_end(tree);
	}
	int64_t &mode = Pause::get().mouse_mode_before;
	return tree && mode != Pause::no_mouse_mode ? &mode : nullptr;
}

static int64_t mode_in_play(SceneTree *tree) {
	const int64_t *waiting = mode_after_pause(tree);
	return waiting ? *waiting : whole_part(value_underneath(Input::get_singleton(), TW_NAME("mouse_mode")));
}

static void set_mode_in_play(SceneTree *tree, int64_t mode) {
	if (int64_t *waiting = mode_after_pause(tree)) {
		*waiting = mode;
	} else {
		change_underneath(Input::get_singleton(), TW_NAME("mouse_mode"), mode);
	}
}

// When one camera takes over from another both hold the mouse for a moment. The last to let go gives it back. The
// add-on is told of the first and the last only, so that it needn't count.
static int32_t holders = 0;
static int64_t mode_before = 0;

void godot::take_mouse(SceneTree *tree, bool &has_mouse) {
	if (!tree) {
		return;
	}
	has_mouse = true;
	const bool is_first = holders++ == 0;
	if (is_first) {
		mode_before = mode_in_play(tree);
	}
	set_mode_in_play(tree, Input::MOUSE_MODE_CAPTURED);
	if (is_first) {
		addon::mouse.call(TW_NAME("hold_for_looking"), tree, true);
	}
}

void godot::let_mouse_go(SceneTree *tree, bool &has_mouse) {
	if (!std::exchange(has_mouse, false) || --holders > 0) {
		return;
	}
	addon::mouse.call(TW_NAME("hold_for_looking"), tree, false);
	// Whoever has changed the mode meanwhile wants it so.
	if (mode_in_play(tree) == Input::MOUSE_MODE_CAPTURED) {
		set_mode_in_play(tree, mode_before);
	}
}

Vector2 godot::right_stick() {
	return input_direction(TW_NAME("Pad: Right Stick Left"), TW_NAME("Pad: Right Stick Right"),
			TW_NAME("Pad: Right Stick Up"), TW_NAME("Pad: Right Stick Down"));
}

double godot::pitch_within(double pitch, double lowest, double highest, double steepest) {
	const auto limit = [=](double degrees) { return Math::deg_to_rad(CLAMP(degrees, 0.0, steepest)); };
	return CLAMP(pitch, -limit(lowest), limit(highest));
}
