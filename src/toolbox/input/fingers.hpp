#pragma once

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/classes/viewport.hpp>

#include <optional>

namespace godot {

class TWMachineBase;

// The add-on tracks the fingers on the screen. Each has a record, the same Dictionary for as long as it is down:
//     start, where   on the screen, in pixels
//     since          when it came down, in seconds of the engine's clock
//     travel         how far it has moved
// and once it is lifted also
//     finger         its number
//     end, seconds   where it was lifted, and after how long
//     at             when, in microseconds
//
// That record may be another one. A finger belongs to what it began, and whoever works by it writes that into its
// record too, for others to see:
//     claimed_by     the stick or the pinch; empty when that stick has gone

// The number of the mouse pointer, which is a finger while its left button is down.
constexpr int64_t mouse_finger = -1;

// Nothing is tracked before this, nor outside the tree.
void track_fingers(SceneTree *tree);
// The records by the fingers' numbers.
Dictionary fingers_down(SceneTree *tree);
// For who asks in every tick: the same, and the records of those that were lifted in this one.
const Dictionary &fingers_now_down(SceneTree *tree);
const Array &fingers_lifted(SceneTree *tree);

// By anything, or by anything else than that.
bool is_claimed(const Dictionary &finger, const Variant &except_by = Variant());
void claim_finger(Dictionary finger, const Variant &claimant);
// Whether it was for the machine's state, as a press is: not when the machine stood still as it came, nor when it was
// down as something led to that state, or as something closed for which it was meant.
bool heard_finger(const TWMachineBase *machine, const Dictionary &finger);
// Of all that are down now, and for the second also of those that were just lifted.
void note_fingers_led_on(SceneTree *tree);
void use_up_fingers(SceneTree *tree);

// How the newest finger took hold, for whoever has heard that the mouse's left button was pressed: a quick hand has
// moved on by then, or has let go.
struct Grip {
	int64_t finger;
	Vector2 start;
	// None while it lasts.
	std::optional<Vector2> end;
};
std::optional<Grip> newest_grip(SceneTree *tree);
// Where that finger was lifted in this frame, if it was.
std::optional<Vector2> lifted_at(SceneTree *tree, int64_t finger);

// Fingers are tracked on the whole screen. A game may be drawn in a viewport of its own, which has other pixels.
Transform2D from_screen_to(const Viewport *viewport);

} // namespace godot
