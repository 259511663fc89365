#pragma once

#include "machine/machine_base.hpp"

namespace godot {

// A save is one JSON object with a member for each variable, and one for each global value as "global:name". A variable
// that the machine shares has both, but for those in older files. Values are in the engine's typed encoding: "i:3",
// "s:Ada", { "type": "Vector2", "args": [1.0, 2.0] }. Players have such files on their disks, and some write them by
// hand, with plain numbers and texts.
//
// Both take the variables that are listed. With none listed they take all, and every global value too.

inline constexpr const char *save_folder = "user://tarnwick";

bool write_save_file(TWMachineBase *machine, const TypedArray<StringName> &listed, const String &path);
// False, with nothing changed, unless the file holds a JSON object. The machine may be gone afterwards.
bool read_save_file(TWMachineBase *machine, const TypedArray<StringName> &listed, const String &path);

// Such a value isn't saved. A list that holds itself counts as one.
bool holds_an_object(const Variant &value);

} // namespace godot
