/*
 * Hands each call to the add-on's touch script by method name; only track_fingers checks for a
 * null tree first.
 */
#include "fingers.hpp"

#include "base/addon_scripts.hpp"
#include "base/name.hpp"

using namespace godot;

void godot::track_fingers(SceneTree *tree) {
	if (tree) {
		addon::touch.call(TW_NAME("listen"), tree);
	}
}

Dictionary godot::fingers_down(SceneTree *tree) {
	return addon::touch.call(TW_NAME("fingers"), tree);
}

Array godot::fingers_lifted(SceneTree *tree) {
	return addon::touch.call(TW_NAME("lifted"), tree);
}
