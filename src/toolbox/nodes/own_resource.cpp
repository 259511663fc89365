/*
 * Gives a node its own copy of a resource, and lists in the node's metadata which property got one
 * under which mark. own_resource() writes the list; part_from_original() goes through it for a
 * duplicate and calls own_resource() again, so that the two nodes don't share a copy.
 */
#include "own_resource.hpp"

#include "claims.hpp"
#include "marks.hpp"

#include "base/name.hpp"

using namespace godot;

// On a node: the mark of each property that was given a copy. A duplicate comes with the list, and with the copies.
static const StringName &owned() {
	return TW_NAME("_tarnwick_own_resources");
}

static void part_from_original(Node *node) {
	const Dictionary marks = node->get_meta(owned());
	const Array properties = marks.keys();
	for (int64_t i = 0; i < properties.size(); i++) {
		const Ref<Resource> used = value_underneath(node, StringName(properties[i]));
		// A resource without the mark isn't one of these copies, so it stays shared.
		if (used.is_valid() && used->has_meta(marks[properties[i]])) {
			own_resource(node, properties[i], used, marks[properties[i]]);
		}
	}
}

static const LookAtCopies with_own_ones("_tarnwick_own_resources", &part_from_original);

Ref<Resource> godot::own_resource(
		Node *owner, const StringName &property, const Ref<Resource> &used, const StringName &mark) {
	if (used.is_null() || is_marked_for(owner, used.ptr(), mark)) {
		return used;
	}
	const Ref<Resource> copy = used->duplicate();
	ERR_FAIL_COND_V(copy.is_null(), copy);
	mark_for(owner, copy.ptr(), mark);
	Dictionary marks = owner->get_meta(owned(), Dictionary());
	marks[property] = mark;
	owner->set_meta(owned(), marks);
	change_underneath(owner, property, copy);
	return copy;
}
