#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// A property that is on or off and can't be written while physics sends its signals, such as a shape's `disabled`. It
// is written at the end of the frame and reads the old value until then, so the node keeps a note of what is to come.
struct DeferredSwitch {
	const StringName &property;
	// The name of the metadata that holds the note.
	const StringName &note;

	// As it will be once all that was asked for is done.
	bool is_on(const Node *node) const;
	void turn(Node *node, bool on) const;
};

// Calls it after so many seconds of the game's own time, whatever has become of the state and the machine by then.
void change_back_after(SceneTree *tree, double seconds, const Callable &change_back);

} // namespace godot
