#include "claims.hpp"
#include "class_search.hpp"

#include "machine/machine_base.hpp"

using namespace godot;

// A menu runs while the game is paused, a player stands still while he is talked to: a process mode is claimed like any
// other property. Only the engine doesn't tell a machine that it now ignores the pause, and its waits would stand
// still.

static Variant read_mode(const Object *node) {
	return node->get(TW_NAME("process_mode"));
}

static void write_mode(Object *object, const Variant &mode) {
	const uint64_t id = object->get_instance_id();
	// By name, since a script may give a number that the engine's enum can't hold.
	object->set(TW_NAME("process_mode"), mode);
	const auto tell = [](Node *one) {
		if (TWMachineBase *machine = as_class<TWMachineBase>(one)) {
			machine->process_mode_changed();
		}
	};
	if (Node *node = node_by_id(id)) {
		each_in_branch(node, tell, "TWMachineBase");
	}
}

static const ClaimedQuality process_mode("process_mode", &read_mode, &write_mode);
