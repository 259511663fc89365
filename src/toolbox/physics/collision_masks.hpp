#pragma once

#include "base/addon_scripts.hpp"

#include <godot_cpp/classes/node.hpp>

namespace godot {

// An area or a body notices only what lies on the layers of its mask, and many a game maker never sets one. As long as
// nobody but these two has changed it, they add the layers of whoever a question is about.

// The engine's own.
constexpr uint32_t default_mask = 1;

void notice_body(Node *noticing, Node *body);
void notice_group(Node *noticing, const StringName &group);
// For whoever has done that and goes on asking, frame by frame: others may join the group, on other layers. One of a
// crowd looks for all whose masks are alike.
void keep_noticing_group(Node *noticing, const StringName &group);
// Whether these may still widen the mask. Until then, silence from the node doesn't mean that nobody came.
bool may_yet_notice(Node *noticing);

} // namespace godot
