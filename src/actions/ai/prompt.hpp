#pragma once

#include "base/nodes.hpp"
#include "machine/machine_base.hpp"

namespace godot {

// What tells the player how a thing in reach is used: "E to open".

// The key is named for the device that was used last. A thing's own variable `prompt` goes before the words. They are
// in the language of the node that shows them, which is in the tree.
String prompt_text(
		const Node *shown_by, const StringName &input, const String &words, Node *thing, const StringName &used_event);

// A 2D or 3D node with a `text`.
bool can_show_prompt(const Node *node);

// Words that float over the thing, in a label that the slot remembers. It lies in the scene and not under the thing, so
// that it neither turns nor shrinks with it.
void float_prompt(TWMachineBase *machine, HeldNode &floating, Node *thing, const String &text);
void hide_floating_prompt(const HeldNode &floating);
void remove_floating_prompt(HeldNode &floating);

} // namespace godot
