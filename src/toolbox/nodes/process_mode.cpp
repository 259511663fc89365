#include "claims.hpp"

#include "base/values.hpp"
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
	const Node *node = Object::cast_to<Node>(ObjectDB::get_instance(id));
	if (!node) {
		return;
	}
	Array machines = node->find_children("*", "TWMachineBase", true, false);
	machines.push_back(node);
	for (int64_t i = 0; i < machines.size(); i++) {
		if (TWMachineBase *machine = Object::cast_to<TWMachineBase>(object_in(machines[i]))) {
			machine->process_mode_changed();
		}
	}
}

static const ClaimedQuality process_mode("process_mode", &read_mode, &write_mode);
