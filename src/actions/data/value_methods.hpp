#pragma once

#include <godot_cpp/variant/dictionary.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

// What a method of a vector, a text, a list and the like takes, in the form in which the engine tells it of an object's
// methods. It tells nothing of these, and a released game doesn't check what they are given: one value too few ends it.
// Empty for a method that takes nothing or isn't known here.
Dictionary record_of_value_method(Variant::Type type, const StringName &method);

} // namespace godot
