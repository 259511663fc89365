#pragma once

#include "design/action.hpp"

namespace godot {

// The line that the design graph shows for an action or a condition. Kinds write their captions from the values typed
// in. Where a setting is read from a variable, the variable's name takes the value's place: "Move at [run_speed] px/s".
// The place is found by putting a value there that no caption shows by chance, and looking for it in the line.

String shown_line(Object *object);
String summary_with_variables(Object *object, const String &said);
// A name that is still empty leaves one: "Play  on Sprite".
bool has_a_hole(const String &line);
// The settings read from variables, by their own twins or by ones that the class declares.
VariablesBySetting variables_behind(Object *object);

// The steps of it, which the add-on's scripts can also call. Replacements are [position, length, text], or empty.
Variant marker_for(const Variant &like, int64_t number);
String marker_named(const String &line, int64_t number, const String &name);
Array line_marked(Object *object, const StringName &setting, int64_t number);
Array yes_or_no_that_changed(const String &said, const String &marked, const String &name);
Array part_that_changed(const String &said, const String &marked, const String &name);
String swap_the_part_that_changed(const String &said, const String &marked, const String &name);
PackedInt64Array choices_of(Object *object, const StringName &setting);
bool has_setting(Object *object, const StringName &setting);

} // namespace godot
