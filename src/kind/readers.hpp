#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Node;
class TWMachineBase;

// What actions and conditions read of a running machine. A variable that it doesn't have is told once, and the value
// typed in beside the setting is used instead.

Variant value_of(TWMachineBase *machine, const Variant &literal, const StringName &variable);
double number_of(TWMachineBase *machine, double literal, const StringName &variable);
void say_no_such_variable(TWMachineBase *machine, const StringName &variable);

// For a number about to be stored: whole if the variable holds an int, with a word about a fraction that is lost.
Variant keep_whole(TWMachineBase *machine, const StringName &variable, double answer);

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
