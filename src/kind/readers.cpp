#include "readers.hpp"

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/node_paths.hpp"
#include "base/values.hpp"
#include "base/words.hpp"

#include "machine/machine.hpp"

using namespace godot;

Node *godot::worked_on_by(TWMachineBase *p_machine) {
	ERR_FAIL_NULL_V(p_machine, nullptr);
	const TWMachine *machine = p_machine->as_machine_node();
	return machine ? machine->get_target() : nullptr;
}

Node *godot::node_of(TWMachineBase *p_machine, const NodePath &path) {
	ERR_FAIL_NULL_V(p_machine, nullptr);
	if (path.is_empty()) {
		return worked_on_by(p_machine);
	}
	const TWMachine *machine = p_machine->as_machine_node();
	return machine ? machine->node_at(path) : node_at(p_machine, path);
}

NodePath godot::path_to(TWMachineBase *machine, const Variant &held) {
	Node *node = as_node(held);
	// get_path_to() needs both ends in the scene tree, so anything else, a null node included,
	// leaves before it.
	if (!node || !machine || !node->is_inside_tree() || !machine->is_inside_tree()) {
		return stand_in_path(node);
	}
	const NodePath path = machine->get_path_to(node);
	// For whoever is away from home, paths lead from there.
	return node_at(machine, path) == node ? path : stand_in_path(node);
}

bool godot::is_item(const Object *object) {
	return addon::item.runs_on(object);
}

Ref<Resource> godot::item_in(TWMachineBase *p_machine, const StringName &variable) {
	ERR_FAIL_NULL_V(p_machine, Ref<Resource>());
	const Variant held = p_machine->get_value(variable);
	if (holds_nothing(held)) {
		return Ref<Resource>();
	}
	if (is_item(object_in(held))) {
		return held;
	}
	// The variable is part of the key, so a second one with a wrong value is told too.
	warn_once_for(p_machine, "not an item:" + variable,
			vformat("%s on %s holds %s, not an item, so the item actions reading it have no item to work with. Put an item in it, with Pick Item or Set Variable.",
					variable, p_machine->get_name(), kind_in_words(held)));
	return Ref<Resource>();
}
