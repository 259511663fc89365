#pragma once

#include "base/addon_scripts.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// An area or a body notices only what lies on the layers of its mask, and many a game maker never sets one. As long as
// nobody but these two has changed it, they add the layers of whoever a question is about.

// The engine's own.
constexpr uint32_t default_mask = 1;

void notice_body(Node *noticing, Node *body);
// From now on. Who joins the group later is noticed from the next physics frame.
void notice_group(Node *noticing, const StringName &group);
// For whoever has done that and looks in every frame: a node may join the group, or change its layers, at any time. One
// of a crowd sees to it for all whose masks are alike.
void keep_noticing_group(Node *noticing, const StringName &group);

} // namespace godot
