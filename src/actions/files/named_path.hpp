#pragma once

#include "kind/work.hpp"

namespace godot {

// A setting that names a file or a folder, with its {holes} filled. What fills them may come from a player: it may name
// what lies below the place that the game maker typed, and never anything else.
class NamedPath {
public:
	template <typename T>
	NamedPath(const Work<T> &p_work, const String &p_setting) :
			NamedPath(p_setting.strip_edges(), p_work.machine, p_work.target()) {}

	const String typed;
	const String filled;

	// A hole has brought a ".." that the game maker never typed, or no name to end with: "user://saves/{name}" would
	// then be the folder of all the saves.
	bool is_led_astray() const { return led_astray; }
	// For the kinds that keep a plain name in the save folder: the same, or such a name doesn't stay there. The first
	// hole may still bring a folder of its own, as in "{chosen folder}/notes.txt".
	bool escapes() const;

private:
	bool led_astray = false;
	// The first hole does.
	bool brings_a_folder = false;

	NamedPath(const String &p_typed, TWMachineBase *p_machine, Node *p_target);
};

} // namespace godot
