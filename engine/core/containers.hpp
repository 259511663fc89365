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
	// What a single value put in must be: a text may be of either kind, and a whole number does for a float. False,
	// after an error report, when it doesn't fit.
	bool accept(Variant &r_value, const char *p_container, const char *p_operation) const;
	// What happens to all values of a list that is assigned: whatever can be converted is. Tells nothing.
	bool convert(Variant &r_value) const;

private:
	bool takes_object(const Variant &p_value) const;
};

} // namespace godot
