#include "saved_notes.hpp"

#include "kind/helper_of.hpp"
#include "toolbox/motion/placing.hpp"
#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/property_tween.hpp"

using namespace godot;

SavedMemory godot::made_from("made from");

// In what a node is unlike its original for good, and its notes. A script would take long to ask thousands of nodes.
static Dictionary unlike(Node *node, Node *original, const Array &properties) {
	Dictionary found;
	const Placing placing(node);
	const NudgesOff bare(node);
	for (const Variant &entry : properties) {
		const Variant value = node->get(entry);
		if (value != original->get(entry)) {
			found[entry] = value;
		}
	}
	// What is claimed may be no property, as a body's weight.
	const Array claimed = node->get_meta(TW_NAME("tarnwick_underneath"), Array());
	for (int64_t i = 0; i < claimed.size(); i += 3) {
		found[claimed[i]] = value_underneath(node, claimed[i]);
	}
	found.merge(saved_while_changing(node), true);
	// Last, as some of them lie on a property.
	SavedNote::each([&](const SavedNote &one) {
		const Variant value = one.read(node);
		if (value.get_type() != Variant::NIL) {
			found[one.name] = value;
		}
	});
	return found;
}

static void set_property_or_note(Object *object, const StringName &name, const Variant &value) {
	const SavedNote *note = nullptr;
	SavedNote::each([&](const SavedNote &one) { note = name == StringName(one.name) ? &one : note; });
	Node *node = Object::cast_to<Node>(object);
	if (!note) {
		// One that nobody waits for would lead it away again.
		cancel_changes(object, name);
		change_or_move_for_good(object, name, value);
	} else if (node && note->read(node) != value) {
		note->write(node, value);
	}
}

static const NativeHelperEntry unlike_entry("unlike", helper_of<&unlike>);
static const NativeHelperEntry changing_entry("saved_while_changing", helper_of<&saved_while_changing>);
static const NativeHelperEntry set_entry("set_property_or_note", helper_of<&set_property_or_note>);
