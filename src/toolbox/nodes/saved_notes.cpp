#include "saved_notes.hpp"

#include "kind/helper_of.hpp"
#include "toolbox/motion/placing.hpp"

using namespace godot;

static Dictionary notes_on(Node *node) {
	Dictionary notes;
	SavedNote::each([&](const SavedNote &one) {
		const Variant value = one.read(node);
		if (value.get_type() != Variant::NIL) {
			notes[one.name] = value;
		}
	});
	return notes;
}

static void put_notes_on(Node *node, const Dictionary &notes) {
	SavedNote::each([&](const SavedNote &one) {
		const Variant wanted = notes.get(one.name, Variant());
		if (one.read(node) != wanted) {
			one.write(node, wanted);
		}
	});
}

// Those of the properties in which a node is unlike its original. A script would take long to ask thousands of nodes.
static Array unlike(Node *node, Node *original, const Array &properties) {
	Array found;
	for (const Variant &entry : properties) {
		const StringName property = entry;
		if (node->get(property) != original->get(property)) {
			found.push_back(entry);
		}
	}
	return found;
}

static const NativeHelperEntry unlike_entry("unlike", helper_of<&unlike>);
static const NativeHelperEntry read_entry("notes_on", helper_of<&notes_on>);
static const NativeHelperEntry write_entry("put_notes_on", helper_of<&put_notes_on>);
static const NativeHelperEntry change_entry("change_for_good", helper_of<&change_or_move_for_good>);
