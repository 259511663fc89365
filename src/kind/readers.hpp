#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Node;
class TWMachineBase;

// The nodes and the items that actions and conditions find by their machine.

// The node that the machine works on.
Node *worked_on_by(TWMachineBase *machine);
// An empty path is that one.
Node *node_of(TWMachineBase *machine, const NodePath &path);
// From the machine to a node that a variable holds. One that isn't in the scene gets a path that stands in for it.
NodePath path_to(TWMachineBase *machine, const Variant &held);

// An item is known by its script, the add-on's item or one that extends it.
bool is_item(const Object *object);
// Null for an empty variable; one that holds something else is told once.
Ref<Resource> item_in(TWMachineBase *machine, const StringName &variable);

} // namespace godot
