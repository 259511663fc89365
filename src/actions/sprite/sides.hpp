#pragma once

#include <godot_cpp/classes/sprite_frames.hpp>

namespace godot {

// A character that is drawn from several sides has an animation for each: "walk right", "walk up-left". Actions name
// them all by their base, "walk".

// The name itself when the frames have it, else the first of its sides that they have. Empty for none, or no frames.
StringName name_or_first_side(const Ref<SpriteFrames> &frames, const StringName &name);
// A name without a side is its own.
StringName base_of(const StringName &animation);

} // namespace godot
