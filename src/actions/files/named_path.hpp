#pragma once

#include "kind/wording.hpp"
#include "kind/work.hpp"

namespace godot {

// A setting that names a file or a folder, with its {holes} filled. What fills them may come from a player.
class NamedPath {
public:
	template <typename T>
	NamedPath(const Work<T> &p_work, const String &p_setting) :
			typed(p_setting), filled(fill_in(typed, p_work.machine, p_work.target())) {}

	const String typed;
	const String filled;

	// A hole has brought a ".." that the game maker never typed.
	bool is_led_astray() const;
	// For the kinds that keep a plain name in the save folder: the same, or such a name doesn't stay there. A hole may
	// still be the whole of the first folder, as in "{chosen folder}/notes.txt".
	bool escapes() const;
};

} // namespace godot
