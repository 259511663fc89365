#pragma once

#include "base/enrolled.hpp"
#include "base/name.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// What the library knows of a node for good, and none of its properties tells: that it is switched off, or hangs in a
// hand. A saved scene has it among the properties, by a name of two words, which none of those has.
//     static const SavedNote off("switched off", &read, &write);
class SavedNote : public Enrolled<SavedNote> {
public:
	// Nil where there is nothing to tell.
	using Read = Variant (*)(Node *p_node);
	using Write = void (*)(Node *p_node, const Variant &p_value);

	SavedNote(const char *p_name, Read p_read, Write p_write) : name(p_name), read(p_read), write(p_write) {}

	const char *const name;
	const Read read;
	const Write write;
};

} // namespace godot
