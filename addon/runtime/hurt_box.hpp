#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

// Every hurt box in the tree is in this group.
inline constexpr const char *hurt_boxes = "tarnwick_hurt_boxes";

// The node itself if it is one, else the first under it.
Node *hurt_box_of(Node *p_node);
// The machine of the node, or of the nearest above it that has one.
Object *machine_around(Node *p_node);

} // namespace godot
