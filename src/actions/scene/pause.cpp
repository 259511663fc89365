/*
 * Remembers what a pause has changed and undoes it. keep_running notes a node's process mode and
 * claims the node as always running, put_nodes_back ends those claims, and resume does that along
 * with the tree and the mouse.
 */
#include "pause.hpp"

#include "base/nodes.hpp"

#include <godot_cpp/classes/input.hpp>

using namespace godot;

static Pause the_pause;

Pause &Pause::get() {
	return the_pause;
}

void Pause::release() {
	modes.reset();
	claims.clear();
	mouse_mode_before = no_mouse_mode;
}

Dictionary &Pause::kept_running() {
	// Made on first use, because the_pause is built as the library loads, when Godot's own types
	// can't be made yet.
	return modes ? *modes : modes.emplace();
}

static const StringName &mode_property() {
	return TW_NAME("process_mode");
}

void Pause::keep_running(Node *p_node) {
	const int64_t id = p_node->get_instance_id();
	const int64_t mode = whole_part(value_underneath(p_node, mode_property()));
	// A node that is already noted is passed over, so the mode first noted stays.
	if (mode != Node::PROCESS_MODE_ALWAYS && !kept_running().has(id)) {
		kept_running()[id] = mode;
		claims.push_back({ Claim(p_node, mode_property(), int64_t(Node::PROCESS_MODE_ALWAYS), Claim::RESTLESS), mode });
	}
}

void Pause::put_nodes_back() {
	// Emptied first: a node that is told may pause the game anew.
	Dictionary modes_asked_for = kept_running().duplicate();
	kept_running().clear();
	for (KeptRunning &kept : std::exchange(claims, {})) {
		Object *node = kept.claim.object();
		const int64_t id = node ? node->get_instance_id() : 0;
		// A script that has taken an entry out wants the node to go on.
		const Variant asked_for = modes_asked_for.get(id, int64_t(Node::PROCESS_MODE_ALWAYS));
		modes_asked_for.erase(id);
		// An entry still equal to the noted mode needs no lasting change, only the end of the
		// claim.
		if (node && whole_part(asked_for) != kept.mode_before) {
			change_for_good(node, mode_property(), asked_for);
		}
		kept.claim.end();
	}
	// What scripts have entered.
	for (const Variant &id : modes_asked_for.keys()) {
		if (Node *node = node_by_id(uint64_t(whole_part(id)))) {
			change_for_good(node, mode_property(), modes_asked_for[id]);
		}
	}
}

void Pause::resume(SceneTree *p_tree, bool p_with_mouse) {
	p_tree->set_pause(false);
	put_nodes_back();
	if (p_with_mouse && mouse_mode_before >= 0) {
		Input::get_singleton()->set_mouse_mode(Input::MouseMode(mouse_mode_before));
	}
	// Forgotten even if the mouse was left alone, so a later resume doesn't bring back an old
	// mode.
	mouse_mode_before = no_mouse_mode;
}
