#include "pause.hpp"

#include "base/nodes.hpp"
#include "base/values.hpp"
#include "machine/machine_base.hpp"

#include <godot_cpp/classes/input.hpp>

using namespace godot;

static Pause the_pause;

Pause &Pause::get() {
	return the_pause;
}

void Pause::release() {
	modes.reset();
	mouse_mode_before = no_mouse_mode;
}

Dictionary &Pause::kept_running() {
	return modes ? *modes : modes.emplace();
}

// The engine doesn't tell a machine that it now ignores the pause, and the waits of a menu's machines would stand
// still.
static void set_mode_of_branch(Node *node, Node::ProcessMode mode) {
	Array machines = node->find_children("*", "TWMachineBase", true, false);
	machines.push_front(node);
	node->set_process_mode(mode);
	for (int64_t i = 0; i < machines.size(); i++) {
		if (TWMachineBase *machine = Object::cast_to<TWMachineBase>(object_in(machines[i]))) {
			machine->process_mode_changed();
		}
	}
}

void Pause::keep_running(Node *p_node) {
	if (p_node->get_process_mode() != Node::PROCESS_MODE_ALWAYS) {
		kept_running().get_or_add(int64_t(p_node->get_instance_id()), int64_t(p_node->get_process_mode()));
		set_mode_of_branch(p_node, Node::PROCESS_MODE_ALWAYS);
	}
}

void Pause::put_nodes_back() {
	// Emptied first: a node that is told may pause the game anew.
	const Dictionary before = kept_running().duplicate();
	kept_running().clear();
	const Array ids = before.keys();
	for (int64_t i = 0; i < ids.size(); i++) {
		if (Node *node = node_by_id(uint64_t(whole_part(ids[i])))) {
			set_mode_of_branch(node, Node::ProcessMode(whole_part(before[ids[i]])));
		}
	}
}

void Pause::resume(SceneTree *p_tree, bool p_with_mouse) {
	p_tree->set_pause(false);
	put_nodes_back();
	if (p_with_mouse && mouse_mode_before >= 0) {
		Input::get_singleton()->set_mouse_mode(Input::MouseMode(mouse_mode_before));
	}
	mouse_mode_before = no_mouse_mode;
}
