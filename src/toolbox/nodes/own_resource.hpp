#pragma once

#include <godot_cpp/classes/node.hpp>
#include <godot_cpp/classes/resource.hpp>

namespace godot {

// A resource may serve many nodes, or be a file of the project. Before one node's is changed, the node is given a copy
// of its own: once, and the same one ever after.
//     own_resource(lamp, "material_override", lamp->get_material_override(), TW_NAME("tarnwick_own_copy"))
//
// `used` is what the node goes by now, wherever that comes from, and `property` is where its own one is put. The mark
// is the name of the metadata that tells whose a copy is. A duplicate of the node gets copies of its own as it joins
// the tree, so neither changes the other. Null where nothing is used.
Ref<Resource> own_resource(Node *owner, const StringName &property, const Ref<Resource> &used, const StringName &mark);

} // namespace godot
