/*
 * Helps to carry property values between objects and files: it fits lists to typed properties,
 * keeps values across a change of script, finds initial values and quotes names. The functions
 * share no state and work on the object as it is at the time of the call.
 */
#include "stored_value.hpp"

#include <script/script_instance.hpp>

#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/core/math.hpp>
#include <godot_cpp/variant/array.hpp>
#include <godot_cpp/variant/dictionary.hpp>

#include <utility>
#include <vector>

namespace godot {

Variant StoredValue::fitted_to(const Object *p_object, const StringName &p_property, const Variant &p_value) {
	const Variant::Type type = p_value.get_type();
	if (type != Variant::ARRAY && type != Variant::DICTIONARY) {
		return p_value;
	}
	// The present value tells the wanted types. An untyped [1, 2] for a property that holds an
	// Array[int] becomes a typed copy; a list that already matches is returned as it is.
	const Variant there = p_object->get(p_property);
	if (there.get_type() != type) {
		return p_value;
	}
	if (type == Variant::ARRAY) {
		const Array wanted = there;
		const Array given = p_value;
		return given.is_same_typed(wanted)
				? given
				: Array(given, wanted.get_typed_builtin(), wanted.get_typed_class_name(), wanted.get_typed_script());
	}
	const Dictionary wanted = there;
	const Dictionary given = p_value;
	return given.is_same_typed(wanted)
			? given
			: Dictionary(given, wanted.get_typed_key_builtin(), wanted.get_typed_key_class_name(),
					  wanted.get_typed_key_script(), wanted.get_typed_value_builtin(),
					  wanted.get_typed_value_class_name(), wanted.get_typed_value_script());
}

void StoredValue::set_script(Object *p_object, const Variant &p_script) {
	std::vector<std::pair<StringName, Variant>> kept;
	// The old values must be read before the script changes, since its variables go with it. Only
	// variables with the storage flag are carried over.
	if (const ScriptInstance *before = p_object->get_script_instance()) {
		List<PropertyInfo> variables;
		before->get_property_list(&variables);
		for (const PropertyInfo &variable : variables) {
			if (variable.usage & PROPERTY_USAGE_STORAGE) {
				kept.emplace_back(variable.name, p_object->get(variable.name));
			}
		}
	}
	p_object->set_script(p_script);
	for (const std::pair<StringName, Variant> &variable : kept) {
		p_object->set(variable.first, variable.second);
	}
}

Variant StoredValue::get_default(const Object *p_object, const StringName &p_property, bool &r_known) {
	r_known = true;
	// Script variables are asked first; ClassDB knows just the properties of the engine's class
	// and reports through r_known whether it has this one.
	if (const ScriptInstance *script = p_object->get_script_instance()) {
		List<PropertyInfo> variables;
		script->get_property_list(&variables);
		for (const PropertyInfo &variable : variables) {
			if (variable.name == p_property) {
				return script->get_script()->get_property_default_value(p_property);
			}
		}
	}
	return ClassDB::get_property_default_value(p_object->get_class(), p_property, &r_known);
}

bool StoredValue::is_different(const Variant &p_a, const Variant &p_b) {
	if (p_a.get_type() == Variant::FLOAT && p_b.get_type() == Variant::FLOAT) {
		// Text may have cost the last digits.
		return !Math::is_equal_approx(float(p_a), float(p_b));
	}
	// A null object and an empty value count as the same, even though their types differ.
	return !(p_a.is_null() && p_b.is_null()) && p_a != p_b;
}

String StoredValue::name_to_text(const String &p_name) {
	for (int64_t i = 0; i < p_name.length(); i++) {
		const char32_t letter = p_name[i];
		// Spaces, control characters, anything beyond "~" and the signs that the format uses
		// itself call for quotes: "my key" gets them, "position" doesn't.
		if (letter <= ' ' || letter > 126 || String("=\";[]").contains(String::chr(letter))) {
			return "\"" + p_name.c_escape_multiline() + "\"";
		}
	}
	return p_name;
}

} // namespace godot
