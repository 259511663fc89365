#include "fingers.hpp"

#include "watcher.hpp"

#include "base/addon_scripts.hpp"
#include "base/lasting.hpp"
#include "base/name.hpp"
#include "machine/game_clock.hpp"

#include <godot_cpp/classes/window.hpp>

using namespace godot;

// Most games have no fingers, and needn't load the script for each press of a key.
static bool are_tracked = false;

void godot::track_fingers(SceneTree *tree) {
	if (tree) {
		are_tracked = true;
		addon::touch.call(TW_NAME("listen"), tree);
	}
}

Dictionary godot::fingers_down(SceneTree *tree) {
	return addon::touch.call(TW_NAME("fingers"), tree);
}

const Dictionary &godot::fingers_now_down(SceneTree *tree) {
	static Lasting<running::OnceAFrame<Dictionary>> down;
	return down.get().get([&] { return fingers_down(tree); });
}

static Array just_lifted(SceneTree *tree) {
	return addon::touch.call(TW_NAME("lifted"), tree);
}

const Array &godot::fingers_lifted(SceneTree *tree) {
	static Lasting<running::OnceAFrame<Array>> lifted;
	return lifted.get().get([&] { return just_lifted(tree); });
}

bool godot::is_claimed(const Dictionary &finger, const Variant &except_by) {
	return finger.get(TW_NAME("claimed_by"), except_by) != except_by;
}

void godot::claim_finger(Dictionary finger, const Variant &claimant) {
	finger[TW_NAME("claimed_by")] = claimant;
}

bool godot::has_led_on(const Dictionary &finger) {
	return finger.has(TW_NAME("led_on"));
}

bool godot::is_used_up(const Dictionary &finger) {
	return finger.has(TW_NAME("used_up"));
}

static void mark_each(const Array &fingers, const StringName &key) {
	for (int64_t i = 0; i < fingers.size(); i++) {
		Dictionary finger = fingers[i];
		finger[key] = true;
	}
}

void godot::note_fingers_led_on(SceneTree *tree) {
	if (are_tracked && tree) {
		mark_each(fingers_down(tree).values(), TW_NAME("led_on"));
	}
}

void godot::use_up_fingers(SceneTree *tree) {
	if (are_tracked && tree) {
		mark_each(fingers_down(tree).values(), TW_NAME("used_up"));
		mark_each(just_lifted(tree), TW_NAME("used_up"));
	}
}

Transform2D godot::from_screen_to(Viewport *viewport) {
	const Viewport *screen = viewport->get_tree()->get_root();
	return viewport == screen ? Transform2D()
							  : viewport->get_screen_transform().affine_inverse() * screen->get_screen_transform();
}
