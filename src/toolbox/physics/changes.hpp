#pragma once

#include <godot_cpp/classes/node.hpp>

namespace godot {

class GridMap;
class TileMapLayer;

// The physics hears of a change only at the end of a frame, or in the next physics step. Until then whoever looks finds
// things as they were, and what sleeps on something that goes may hang in the air for good. So whoever changes
// something says so just before.

// The node goes from where it is, is turned or scaled, with all that is under it: at once, or within so many seconds.
void about_to_leave(Node *node, double seconds = 0);
// Of most properties the physics hears nothing.
bool concerns_physics(const StringName &property);
// The same for any property.
void about_to_set(Node *node, const StringName &property, double seconds = 0);
// It goes on and on. Of what does so only a solid platform is of concern.
void about_to_travel(Node *node);
void about_to_change(TileMapLayer &layer, const Rect2i &cells);
void about_to_change(GridMap &grid, const Vector3i &cell);

// What is under the node is new, and may not have been heard of.
void expect_changes_in(Node *node);

// For whoever asks. It is done only then, so that a machine may lay a thousand tiles at the cost of one.
void catch_up_with_changes();

} // namespace godot
