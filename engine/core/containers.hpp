#pragma once

#include <godot_cpp/templates/hash_map.hpp>
#include <godot_cpp/variant/variant.hpp>

namespace godot {

// `for (const KeyValue<Variant, Variant> &pair : dictionary.entries())`, oldest first.
struct DictionaryEntries : HashMap<Variant, Variant, VariantHasher, VariantComparator> {};

// What a typed list or dictionary takes.
struct ContainerType {
	Variant::Type type = Variant::NIL;
	StringName class_name;
	Variant script;

	bool is_typed() const { return type != Variant::NIL; }
	bool operator==(const ContainerType &p_other) const {
		return type == p_other.type && class_name == p_other.class_name && script == p_other.script;
	}
	// "int", "Node", a script's name: as error reports say it.
	String get_name() const;
	// Converts what may be converted without a loss of sense. False, after an error report, when the value doesn't fit.
	bool accept(Variant &r_value, const char *p_container, const char *p_operation) const;
};

} // namespace godot
