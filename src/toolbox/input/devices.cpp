/*
 * Reads the last used device from the watcher node, or asks the script without one. Anything but
 * text becomes empty.
 */
#include "devices.hpp"

#include "watcher.hpp"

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
