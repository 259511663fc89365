#include "deferred_switch.hpp"

#include "base/late_call.hpp"
#include "base/name.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/scene_tree_timer.hpp>

using namespace godot;

// The parts of a note. A copy of the node has the note too, but nothing is on its way to it.
enum { OWNER, WANTED, ASKING, PARTS };

static Array note_on(const Node *node, const StringName &name) {
	const Array note = node->has_meta(name) ? Array(node->get_meta(name)) : Array();
	return note.size() == PARTS && uint64_t(note[OWNER]) == node->get_instance_id() ? note : Array();
}

bool DeferredSwitch::is_on(const Node *node) const {
	const Array pending = note_on(node, note);
	return pending.is_empty() ? node->get(property).booleanize() : pending[WANTED].booleanize();
}

void DeferredSwitch::turn(Node *node, bool on) const {
	static int64_t askings = 0;
	node->set_meta(note, Array::make(int64_t(node->get_instance_id()), on, ++askings));
	node->set_deferred(property, on);
	// The note goes with the last change, so that it never hides what a script writes later.
	late_call(node, "Switched", [name = note, asking = askings](Node *switched, const LateArguments &) {
		const Array pending = note_on(switched, name);
		if (!pending.is_empty() && int64_t(pending[ASKING]) == asking) {
			switched->remove_meta(name);
		}
	}).call_deferred();
}

void godot::change_back_after(SceneTree *tree, double seconds, const Callable &change_back) {
	if (tree && seconds > 0) {
		tree->create_timer(seconds, false)->connect(TW_NAME("timeout"), change_back);
	}
}
