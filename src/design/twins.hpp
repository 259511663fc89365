#pragma once

#include "action.hpp"

namespace godot {

class Script;

// A setting can be read from a machine variable instead of the value typed in beside it. The inspector offers the
// variable as the setting's twin: "speed_variable" for "speed". What it picks is saved in `from_variables`.

// What the settings of an object depend on: its script, or its class when it has none. Nil for no object.
Variant kind_of(const Object *object);
// The class a game maker knows it by. Empty for a script without a global name.
String kind_name(const Object *object);
// TWMachineAction or TWMachineCondition itself.
bool is_base_class(const StringName &class_name);
// The same for a script that carries one of those names.
bool is_base_script(const Ref<Script> &script);

// What every action or condition has, which never comes from a variable.
PackedStringArray the_machines_own();

bool is_twin_name(const StringName &property);
// The settings of a kind that have a twin, in the inspector's order.
TypedArray<StringName> readable_settings(const Variant &kind);
// Of a script's: one that is exported as a Variant.
bool is_of_any_type(const Variant &kind, const StringName &setting);
// Empty when the property is no twin of the kind.
StringName setting_behind(const Variant &kind, const StringName &property);
// As the engine's property lists have them.
TypedArray<Dictionary> twin_settings(const Variant &kind);
void list_twins(const Variant &kind, List<PropertyInfo> *r_properties);

// The run mode that a kind starts with: a script's own start value would replace the one that was saved.
int32_t starting_run_mode(const Variant &kind);

// What the bases answer to the engine for their twins. False when the name is none.
bool get_twin(const Object *object, const VariablesBySetting &named, const StringName &property, Variant &r_value);
bool set_twin(Resource *object, VariablesBySetting &named, const StringName &property, const Variant &value);

} // namespace godot
