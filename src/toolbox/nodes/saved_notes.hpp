#pragma once

#include "base/beside.hpp"
#include "base/enrolled.hpp"
#include "base/name.hpp"

#include <godot_cpp/classes/node.hpp>

#include <functional>

namespace godot {

// What the library knows of a node for good, and none of its properties tells: that it is switched off, or hangs in a
// hand. A saved scene has it among the properties, by a name of two words, which none of those has.
//     static const SavedNote off("switched off", &read, &write);
class SavedNote : public Enrolled<SavedNote> {
public:
	// Nil where there is nothing to tell.
	using Read = std::function<Variant(Node *p_node)>;
	using Write = std::function<void(Node *p_node, const Variant &p_value)>;

	SavedNote(const char *p_name, const Read &p_read, const Write &p_write) :
			name(p_name), read(p_read), write(p_write) {}

	const char *const name;
	const Read read;
	const Write write;
};

// What only needs to be remembered.
//     static SavedMemory first_places("first place");
//     first_places.of(node) = node->get("position");
struct SavedMemory : SavedNote, Beside<Variant> {
	explicit SavedMemory(const char *p_name) :
			SavedNote(
					p_name, [this](Node *node) { return known_of(node); },
					[this](Node *node, const Variant &value) { of(node) = value; }) {}

	Variant known_of(const Node *p_node) {
		const Variant *known = find(p_node);
		return known ? *known : Variant();
	}
};

// Of whoever was made without a file of his own: the one that has whom he is copied from, and the place there, or else
// his kind and ".".
extern SavedMemory made_from;

} // namespace godot
