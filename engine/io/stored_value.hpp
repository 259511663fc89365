#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

// What files keep of an object's properties.
namespace StoredValue {

// The value as the property takes it: a list or dictionary gets the types of the one that is there.
Variant fitted_to(const Object *p_object, const StringName &p_property, const Variant &p_value);
// Gives an object another script, whose variables take over the values of the one before.
void set_script(Object *p_object, const Variant &p_script);
// What the property holds without a word in a file. r_known is false when nobody can tell.
Variant get_default(const Object *p_object, const StringName &p_property, bool &r_known);
bool is_different(const Variant &p_a, const Variant &p_b);
// A property's name as it stands before the "=": in quotes where it needs them.
String name_to_text(const String &p_name);

} // namespace StoredValue

} // namespace godot
