/*
 * Keeps what a machine variable starts with and decides which of its settings the inspector shows.
 * The value itself says what the variable is: its type tells numbers and lists apart, and an empty
 * one stands for a node unless holds_resource is set. Setters that change this ask for a new
 * property list, which runs _validate_property() and with it shows(). starting_value_for() turns
 * the saved value into one for a given machine, looking up node paths from there; limits and share
 * are not applied in it.
 */
#include "variable.hpp"

#include "base/addon_script.hpp"
#include "base/node_paths.hpp"
#include "base/property_records.hpp"
#include "base/values.hpp"

#include <godot_cpp/classes/node.hpp>

#include <cmath>

using namespace godot;

static Node *start_at(const Node *p_machine, const NodePath &p_path) {
	// An empty path means that no node was chosen, so it is not looked up.
	return p_path.is_empty() ? nullptr : node_at(p_machine, p_path);
}

void TWMachineVariable::set_default_value(const Variant &p_default_value) {
	// Both are noted before the value is replaced, to compare afterwards. The type alone is not
	// enough, as holds_node() asks whether the value is empty.
	const Variant::Type type = default_value.get_type();
	const bool held_node = holds_node();
	default_value = p_default_value;
	if (default_value.get_type() != type || holds_node() != held_node) {
		notify_property_list_changed();
	}
}

void TWMachineVariable::set_items_are(ListItems p_items_are) {
	if (items_are != p_items_are) {
		items_are = p_items_are;
		notify_property_list_changed();
	}
}

void TWMachineVariable::set_never_above(const String &p_most) {
	const bool had_limit = has_upper_limit();
	never_above = p_most;
	// Only gaining or losing the limit changes what is shown. Going from "10" to "20" does not,
	// and a text of mere spaces counts as no limit.
	if (has_upper_limit() != had_limit) {
		notify_property_list_changed();
	}
}

void TWMachineVariable::set_starts(Starts p_how) {
	starts = p_how;
	notify_property_list_changed();
}

bool TWMachineVariable::has_upper_limit() const {
	return !never_above.strip_edges().is_empty();
}

bool TWMachineVariable::is_number() const {
	return default_value.get_type() == Variant::FLOAT || default_value.get_type() == Variant::INT;
}

bool TWMachineVariable::holds_node() const {
	// The flag tells an empty slot for a resource from a variable for a node, as both have an
	// empty default.
	return holds_nothing(default_value) && !holds_resource;
}

Variant TWMachineVariable::starting_value_for(Node *p_machine) const {
	if (holds_node()) {
		// No machine or no path gives Nil without a word; only a path that leads nowhere is warned
		// about.
		if (!p_machine || starting_node.is_empty()) {
			return Variant();
		}
		Node *node = start_at(p_machine, starting_node);
		if (!node) {
			warn_once_for(p_machine, vformat("starting node %s", variable_name),
					vformat("Variable %s on %s starts with no node, as nothing is at %s from the machine.",
							variable_name, p_machine->get_name(), starting_node));
		}
		return node;
	}
	// Paths are looked up only in a list marked as NODES and with a machine to start from. In any
	// other list they stay paths.
	if (default_value.get_type() != Variant::ARRAY || !p_machine || items_are != NODES) {
		return own_copy(default_value);
	}

	const Array items = own_copy(default_value);
	// Not the list itself: one that is made for paths holds no nodes.
	Array started;
	for (int64_t i = 0; i < items.size(); i++) {
		if (items[i].get_type() != Variant::NODE_PATH) {
			started.push_back(items[i]);
			continue;
		}
		const NodePath path = items[i];
		Node *node = start_at(p_machine, path);
		// A node that is not found still takes its place as null, so later items keep their index:
		// three paths with a bad second one give three items. The warning counts from 1, so that
		// one is item 2.
		started.push_back(node);
		if (!node) {
			warn_once_for(p_machine, vformat("list node %s %d", variable_name, i),
					vformat("Item %d of list %s on %s holds no node, as nothing is at %s from the machine.", i + 1,
							variable_name, p_machine->get_name(), path));
		}
	}
	return started;
}

void TWMachineVariable::_bind_methods() {
	// Bound by hand, because the property is called "name" and the field variable_name, while
	// TW_BIND_STORED would use the field's name for both.
	TW_BIND(set_variable_name, "name");
	TW_BIND(get_variable_name);
	ADD_PROPERTY(PropertyInfo(Variant::STRING_NAME, "name"), "set_variable_name", "get_variable_name");
	const uint32_t choice = PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_CLASS_IS_ENUM;
	TW_BIND_STORED(items_are, PROPERTY_HINT_ENUM, "Values:0,Nodes:1,Files:2", choice, "TWMachineVariable.ListItems");
	TW_BIND_STORED(default_value, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_DEFAULT | PROPERTY_USAGE_NIL_IS_VARIANT);
	TW_BIND_STORED(starting_node);
	TW_BIND_STORED(description, PROPERTY_HINT_MULTILINE_TEXT);
	TW_BIND_STORED(never_below);
	TW_BIND_STORED_AS("most", never_above);
	TW_BIND_STORED_AS("how", starts, PROPERTY_HINT_ENUM, "At Its Starting Value:0,Full:1,At A Share:2", choice,
			"TWMachineVariable.Starts");
	TW_BIND_STORED(share, PROPERTY_HINT_RANGE, "0,100,1,suffix:%");
	TW_BIND_STORED(is_global);
	// Declared without any usage, so it is neither shown nor saved from here. _get_property_list()
	// lists it for saving while it is true.
	TW_BIND_STORED(holds_resource, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE);
	TW_BIND(is_number);
	TW_BIND(holds_node);
	TW_BIND(starting_value_for, "machine");

	BIND_ENUM_CONSTANT(VALUES);
	BIND_ENUM_CONSTANT(NODES);
	BIND_ENUM_CONSTANT(FILES);
	BIND_ENUM_CONSTANT(AT_ITS_STARTING_VALUE);
	BIND_ENUM_CONSTANT(FULL);
	BIND_ENUM_CONSTANT(AT_A_SHARE);
}

// A saved file leaves out a 0, since it equals the initial 0.0, so an int default says that it is one. Both notes come
// after the declared properties and are only written while they say something.
void TWMachineVariable::_get_property_list(List<PropertyInfo> *p_list) const {
	if (default_value.get_type() == Variant::INT) {
		p_list->push_back(PropertyInfo(Variant::BOOL, "whole_number", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_STORAGE));
	}
	if (holds_resource) {
		p_list->push_back(
				PropertyInfo(Variant::BOOL, "holds_resource", PROPERTY_HINT_NONE, "", PROPERTY_USAGE_STORAGE));
	}
}

bool TWMachineVariable::_get(const StringName &p_name, Variant &r_value) const {
	if (p_name != StringName("whole_number")) {
		return false;
	}
	r_value = default_value.get_type() == Variant::INT;
	return true;
}

bool TWMachineVariable::_set(const StringName &p_name, const Variant &p_value) {
	if (p_name != StringName("whole_number")) {
		// Returning true claims the write as handled, so the property's setter is not run and the
		// old value stays.
		return has_lost_its_resources(p_value);
	}
	// A 0 that the file left out is still the initial 0.0 here and becomes the int 0. Fractions
	// are cut towards zero, so -2.7 gives -2; a value that is already an int is left alone.
	if (p_value.booleanize() && default_value.get_type() == Variant::FLOAT) {
		default_value = to_whole(std::trunc(double(default_value)));
	}
	return true;
}

bool TWMachineVariable::shows(const StringName &p_property) const {
	const bool is_limited = is_number() && has_upper_limit();
	if (p_property == StringName("default_value")) {
		// With a default of 5, a limit of "10" and a start at FULL, the default is hidden, and it
		// comes back when the limit is cleared.
		return !holds_node() && !(is_limited && starts != AT_ITS_STARTING_VALUE);
	}
	if (p_property == StringName("starting_node")) {
		return holds_node();
	}
	if (p_property == StringName("items_are")) {
		return default_value.get_type() == Variant::ARRAY;
	}
	if (p_property == StringName("never_below") || p_property == StringName("never_above")) {
		return is_number();
	}
	if (p_property == StringName("starts")) {
		return is_limited;
	}
	if (p_property == StringName("share")) {
		return is_limited && starts == AT_A_SHARE;
	}
	// What has no condition of its own is shown unless is_plumbing() claims it.
	return !is_plumbing(p_property);
}

void TWMachineVariable::_validate_property(PropertyInfo &p_property) const {
	if (p_property.name == StringName("default_value")) {
		// The inspector lets the game maker pick any type.
		p_property.type = Variant::NIL;
		// Without this flag a Nil type would mean no value at all instead of any type.
		p_property.usage |= PROPERTY_USAGE_NIL_IS_VARIANT;
	}
	if (!shows(p_property.name)) {
		hide_from_inspector(p_property);
	}
}

String TWMachineVariable::_to_string() const {
	return vformat("%s = %s", variable_name, default_value);
}
