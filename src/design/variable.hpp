#pragma once

#include "stored.hpp"

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Node;

// A variable of a design: what its value is, where it starts and between which limits it stays.
class TWMachineVariable : public Resource {
	GDCLASS(TWMachineVariable, Resource)

public:
	enum ListItems : int64_t { VALUES, NODES, FILES };
	enum Starts : int64_t { AT_ITS_STARTING_VALUE, FULL, AT_A_SHARE };

	TW_STORED(StringName, variable_name, "variable")
	// The node a node variable starts with, as a path from the machine.
	TW_STORED(NodePath, starting_node)
	TW_STORED(String, description)
	// A limit is a number, or the name of another variable.
	TW_STORED(String, never_below)
	TW_STORED(double, share, 50.0)
	TW_STORED(bool, is_global, false)
	TW_STORED(bool, holds_resource, false)

public:
	void set_default_value(const Variant &p_default_value);
	Variant get_default_value() const { return default_value; }
	const Variant &peek_default_value() const { return default_value; }
	void set_items_are(ListItems p_items_are);
	ListItems get_items_are() const { return items_are; }
	void set_never_above(const String &p_most);
	String get_never_above() const { return never_above; }
	const String &peek_never_above() const { return never_above; }
	void set_starts(Starts p_how);
	Starts get_starts() const { return starts; }

	bool is_number() const;
	bool holds_node() const;
	// A value of the machine's own: changing it leaves the design as it is.
	Variant starting_value_for(Node *p_machine) const;

protected:
	static void _bind_methods();
	void _get_property_list(List<PropertyInfo> *p_list) const;
	bool _get(const StringName &p_name, Variant &r_value) const;
	bool _set(const StringName &p_name, const Variant &p_value);
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const;

private:
	Variant default_value = 0.0;
	ListItems items_are = VALUES;
	String never_above;
	Starts starts = AT_ITS_STARTING_VALUE;

	bool has_upper_limit() const;
	bool shows(const StringName &p_property) const;
};

} // namespace godot

VARIANT_ENUM_CAST(TWMachineVariable::ListItems);
VARIANT_ENUM_CAST(TWMachineVariable::Starts);
