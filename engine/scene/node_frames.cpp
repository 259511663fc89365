// Which frames and events a node takes part in: its own wishes, its process mode and the pause.

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/scene_tree.hpp>

namespace godot {

double Node::get_process_delta_time() const {
	return tree ? tree->get_process_time() : 0.0;
}

double Node::get_physics_process_delta_time() const {
	return tree ? tree->get_physics_process_time() : 0.0;
}

bool Node::before_in_process(const Node *p_a, const Node *p_b) {
	// Lower numbers go first, so -1 runs before 0. Among equals the place in the tree decides. A
	// node compared with itself gives false, as sorting requires.
	return p_a->process_priority == p_b->process_priority ? p_b->is_greater_than(const_cast<Node *>(p_a))
														  : p_a->process_priority < p_b->process_priority;
}

bool Node::before_in_physics_process(const Node *p_a, const Node *p_b) {
	return p_a->physics_process_priority == p_b->physics_process_priority
			? p_b->is_greater_than(const_cast<Node *>(p_a))
			: p_a->physics_process_priority < p_b->physics_process_priority;
}

void Node::set_wants(Wants p_what, bool p_enable) {
	const uint16_t now = p_enable ? wants | p_what : wants & ~p_what;
	if (now == wants) {
		return;
	}
	wants = now;
	// Outside the tree the wish is just noted; propagate_enter() calls update_turns() and acts on
	// it.
	if (tree) {
		update_turns();
	}
}

// A class or a script that has a hook gets what the hook is for.
void Node::want_what_is_overridden() {
	static const struct {
		StringName method;
		Wants what;
	} hooks[] = {
		{ "_input", WANTS_INPUT },
		{ "_shortcut_input", WANTS_SHORTCUT_INPUT },
		{ "_unhandled_input", WANTS_UNHANDLED_INPUT },
		{ "_unhandled_key_input", WANTS_UNHANDLED_KEY_INPUT },
		{ "_process", WANTS_PROCESS },
		{ "_physics_process", WANTS_PHYSICS_PROCESS },
	};
	for (const auto &hook : hooks) {
		// Wishes are added here but not withdrawn, so those set by hand stay.
		if (overrides(hook.method)) {
			set_wants(hook.what, true);
		}
	}
}

void Node::update_turns() {
	// Must be in the order of the turns, as the index is the turn. Two wishes share a process
	// turn: if WANTS_PROCESS goes while WANTS_INTERNAL_PROCESS stays, the node keeps its place.
	static const uint16_t wanted[TURN_MAX] = { WANTS_PROCESS | WANTS_INTERNAL_PROCESS,
		WANTS_PHYSICS_PROCESS | WANTS_INTERNAL_PHYSICS_PROCESS, WANTS_INPUT, WANTS_SHORTCUT_INPUT,
		WANTS_UNHANDLED_KEY_INPUT, WANTS_UNHANDLED_INPUT };
	for (int turn = 0; turn < TURN_MAX; turn++) {
		if (!(wants & wanted[turn])) {
			tree->turns[turn].remove(places[turn]);
		} else if (places[turn] == NodeList::NOWHERE) {
			tree->turns[turn].add(this, places[turn]);
		}
	}
}

void Node::leave_turns() {
	for (int turn = 0; turn < TURN_MAX; turn++) {
		tree->turns[turn].remove(places[turn]);
	}
}

void Node::set_process_priority(int32_t p_priority) {
	process_priority = p_priority;
	// A node with a place is inside the tree, since leave_turns() runs before tree is cleared. So
	// tree needs no check of its own.
	if (places[TURN_PROCESS] != NodeList::NOWHERE) {
		tree->turns[TURN_PROCESS].reorder();
	}
}

void Node::set_physics_process_priority(int32_t p_priority) {
	physics_process_priority = p_priority;
	if (places[TURN_PHYSICS_PROCESS] != NodeList::NOWHERE) {
		tree->turns[TURN_PHYSICS_PROCESS].reorder();
	}
}

// Process modes.

bool Node::can_process_when(bool p_paused) const {
	// Outside the tree there is no process owner, and the node's own mode counts. The pause is a
	// parameter so that propagate_pause() can ask about both states.
	const ProcessMode mode = process_owner ? process_owner->process_mode : process_mode;
	switch (mode) {
		case PROCESS_MODE_ALWAYS:
			return true;
		case PROCESS_MODE_DISABLED:
			return false;
		case PROCESS_MODE_WHEN_PAUSED:
			return p_paused;
		// The root may say "inherit": then nobody has said otherwise.
		case PROCESS_MODE_INHERIT:
		case PROCESS_MODE_PAUSABLE:
			break;
	}
	return !p_paused;
}

bool Node::can_process() const {
	ERR_FAIL_NULL_V(tree, false);
	return can_process_when(tree->is_paused());
}

void Node::set_process_mode(ProcessMode p_mode) {
	if (process_mode == p_mode) {
		return;
	}
	// Nobody is notified here; the process owner is worked out when the node enters.
	if (!tree) {
		process_mode = p_mode;
		return;
	}
	ERR_FAIL_COND_MSG(p_mode == PROCESS_MODE_INHERIT && !parent, "The root node can't be set to Inherit process mode.");
	// Both answers are taken before the change and compared afterwards. In a paused tree, going
	// from pausable to always gives the unpaused notice alone. In a running one, going from
	// pausable to disabled gives both paused and disabled.
	const bool could_process = can_process();
	const bool was_enabled = is_enabled();
	process_mode = p_mode;
	process_owner = p_mode == PROCESS_MODE_INHERIT ? parent->process_owner : this;

	int pause_notice = 0;
	if (could_process != can_process()) {
		pause_notice = could_process ? NOTIFICATION_PAUSED : NOTIFICATION_UNPAUSED;
	}
	int enabled_notice = 0;
	if (was_enabled != is_enabled()) {
		enabled_notice = was_enabled ? NOTIFICATION_DISABLED : NOTIFICATION_ENABLED;
	}
	propagate_process_owner(process_owner, pause_notice, enabled_notice);
}

bool Node::is_enabled() const {
	// Needs a process owner, so it may be asked only inside the tree.
	return process_owner->process_mode != PROCESS_MODE_DISABLED;
}

void Node::propagate_process_owner(Node *p_owner, int p_pause_notice, int p_enabled_notice) {
	// Written before the notifications, so that a handler asking can_process() gets the new
	// answer.
	process_owner = p_owner;
	if (p_pause_notice) {
		notification(p_pause_notice);
	}
	if (p_enabled_notice) {
		notification(p_enabled_notice);
	}
	each_child([=](Node *child) {
		// A child with a mode of its own ends the descent, as those below it follow that child or
		// another node further down. Those reached share one process owner, so the notices worked
		// out once in set_process_mode() fit them all.
		if (child->process_mode == PROCESS_MODE_INHERIT) {
			child->propagate_process_owner(p_owner, p_pause_notice, p_enabled_notice);
		}
	});
}

void Node::propagate_pause(bool p_paused) {
	// Takes it that the pause has just changed to p_paused. Pausable nodes then hear of a pause,
	// those that run when paused hear the opposite, and "always" and "disabled" give equal answers
	// and hear nothing.
	const bool could_process = can_process_when(!p_paused);
	if (could_process != can_process_when(p_paused)) {
		notification(could_process ? NOTIFICATION_PAUSED : NOTIFICATION_UNPAUSED);
	}
	each_child([p_paused](Node *child) { child->propagate_pause(p_paused); });
}

// Drawing between two physics frames.

void Node::set_physics_interpolation_mode(PhysicsInterpolationMode p_mode) {
	if (physics_interpolation_mode == p_mode) {
		return;
	}
	// Compared by effect, not by mode: going from "inherit" to "on" below a parent that is on
	// changes nothing and resets nothing.
	const bool was_interpolated = is_physics_interpolated();
	physics_interpolation_mode = p_mode;
	if (!was_interpolated && is_physics_interpolated()) {
		reset_physics_interpolation();
	}
}

bool Node::is_physics_interpolated() const {
	const Node *decides = this;
	// Goes up to the nearest node with a setting of its own. If even the topmost one inherits, the
	// answer is yes, since only "off" counts as no.
	while (decides->physics_interpolation_mode == PHYSICS_INTERPOLATION_MODE_INHERIT && decides->parent) {
		decides = decides->parent;
	}
	return decides->physics_interpolation_mode != PHYSICS_INTERPOLATION_MODE_OFF;
}

bool Node::is_physics_interpolated_and_enabled() const {
	return tree && tree->is_physics_interpolation_enabled() && is_physics_interpolated();
}

void Node::reset_physics_interpolation() {
	if (tree && tree->is_physics_interpolation_enabled()) {
		propagate_notification(NOTIFICATION_RESET_PHYSICS_INTERPOLATION);
	}
}

} // namespace godot
