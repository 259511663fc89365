#include "devices.hpp"

#include "watcher.hpp"

#include "machine/game_clock.hpp"

using namespace godot;

static Watcher devices(addon::devices);

String godot::device_used_last(SceneTree *tree) {
	if (!tree) {
		return String();
	}
	const Node *watcher = devices.in(tree);
	const Variant word = watcher ? watcher->get(TW_NAME("_last")) : addon::devices.call(TW_NAME("last_used"), tree);
	return is_text(word) ? String(word) : String();
}

bool godot::anything_just_pressed(SceneTree *tree) {
	static running::OnceAFrame<bool> pressed;
	return pressed.get([&] {
		const Node *watcher = devices.in(tree);
		return as_truth(watcher ? gathered_by(watcher, TW_NAME("_pressed_now"), TW_NAME("_pressed_step"))
								: addon::devices.call(TW_NAME("any_just_pressed"), tree));
	});
}
