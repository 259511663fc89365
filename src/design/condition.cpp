/*
 * Answers a condition's question for one slot of a machine, and decides how the condition's
 * settings and name appear in the editor. evaluate() runs the whole path: read_variables() fills
 * settings from the machine's variables, check() gives the plain answer, and invert is applied
 * last. A compiled kind answers by way of check_default(), which passes the question back to the
 * machine. Which variable fills which setting is kept in reading, shared by the property hooks and
 * read_variables().
 */
#include "condition.hpp"

#include "base/property_records.hpp"
#include "editor/caption.hpp"
#include "hooks.hpp"
#include "kind/kind.hpp"
#include "twins.hpp"

#include <godot_cpp/classes/script.hpp>

using namespace godot;

bool TWMachineCondition::check(TWMachine *p_machine, int32_t p_slot) {
	TW_ASK_SCRIPT(bool, check, p_machine, p_slot);
}

bool TWMachineCondition::has_own_check() const {
	return own_check.get([this] { return GDVIRTUAL_IS_OVERRIDDEN(_check); });
}

Array TWMachineCondition::rest_signals(TWMachine *p_machine, int32_t p_slot) {
	TW_ASK_SCRIPT(Array, rest_signals, p_machine, p_slot);
}

// With invert on, a plain no becomes a yes, as false != true is true. That goes for a missing
// machine too, for which check_default() answers false.
bool TWMachineCondition::evaluate(TWMachine *p_machine, int32_t p_slot) {
	// Taken before the read, while the pointer is still good. Afterwards only the handle can tell
	// whether the machine is there.
	const MachineHandle asker(p_machine);
	read_variables(p_machine);
	// A script's setter may have freed it.
	return check(asker.get() ? p_machine : nullptr, p_slot) != invert;
}

void TWMachineCondition::read_variables(TWMachine *p_machine) {
	// The id is fetched before the read, because the machine may be gone after it. 0 stands for no
	// machine.
	const uint64_t reader = p_machine ? p_machine->id() : 0;
	reading.read(this, kind_record(), p_machine);
	reading.reader = reader;
}

String TWMachineCondition::shown_summary() const {
	const String line = shown_line(const_cast<TWMachineCondition *>(this));
	return invert ? vformat("Not: %s", line) : line;
}

// The machine finds the kind's check and lends it the slot's memory.
bool TWMachineCondition::check_default(TWMachine *p_machine, int32_t p_slot) {
	// The order matters: a kind without a record or a call without a machine ends in false before
	// the pointer is used.
	return kind_record() && p_machine && p_machine->ask_compiled(this, p_slot);
}

String TWMachineCondition::summary_default() const {
	return const_cast<TWMachineCondition *>(this)->to_string();
}

PackedStringArray TWMachineCondition::variables_read_default() const {
	return variables_read_by(this);
}

PackedStringArray TWMachineCondition::variables_written_default() const {
	return variables_written_by(this);
}

Variant TWMachineCondition::value_of(TWMachineBase *p_machine, const Variant &p_literal, const StringName &p_variable) {
	// The literal is the answer when no variable is named or no machine is there. Otherwise it
	// goes along to get_value().
	return p_machine && !p_variable.is_empty() ? p_machine->get_value(p_variable, p_literal) : p_literal;
}

Node *TWMachineCondition::node_of(TWMachineBase *p_machine, const NodePath &p_path) {
	// Without the godot:: in front, the name would find this method again instead of the free
	// function.
	return p_machine ? godot::node_of(p_machine, p_path) : nullptr;
}

String TWMachineCondition::number(double p_value) {
	const String text = String::num(p_value, 2);
	// Zeros are stripped only behind a point: "2.50" becomes "2.5", while "100" must not shrink to
	// "1".
	const String shortest = text.contains(".") ? text.rstrip("0").trim_suffix(".") : text;
	// A small negative such as -0.001 rounds to a zero that keeps its sign.
	return shortest == "-0" ? String("0") : shortest;
}

void TWMachineCondition::_get_property_list(List<PropertyInfo> *p_list) const {
	list_twins(kind_of(this), p_list);
}

bool TWMachineCondition::_get(const StringName &p_name, Variant &r_value) const {
	return get_twin(this, reading.named(), p_name, r_value);
}

bool TWMachineCondition::_set(const StringName &p_name, const Variant &p_value) {
	// Many a setting is only called like a twin.
	if (!is_twin_name(p_name) || setting_behind(kind_of(this), p_name).is_empty()) {
		return has_lost_its_resources(p_value);
	}
	// Needs a name, so that it lives until set_twin() has returned. An unnamed one would be
	// destroyed before the change.
	const InspectorRows rows(this);
	return set_twin(this, reading.share_named(), p_name, p_value);
}

void TWMachineCondition::apply_inspector_rules(PropertyInfo &r_property) const {
	if (is_plumbing(r_property.name) || r_property.name == TW_NAME("display_name") ||
			r_property.name == TW_NAME("from_variables")) {
		hide_from_inspector(r_property);
	} else if (is_any_type_setting(kind_record(), get_script(), r_property.name)) {
		// A nil type alone would mean no value. Together with the flag it tells the editor that
		// the setting takes any type.
		r_property.type = Variant::NIL;
		r_property.usage |= PROPERTY_USAGE_NIL_IS_VARIANT;
	}
}

void TWMachineCondition::validate_setting(const Dictionary &p_property) const {
	validate_dictionary(p_property, [this](PropertyInfo &property) { apply_inspector_rules(property); });
}

void TWMachineCondition::_validate_property(PropertyInfo &p_property) const {
	// The common rules come first. hide_unused() only takes the editor flag away, so it can't
	// bring back what they have hidden.
	apply_inspector_rules(p_property);
	if (const KindRecord *kind = kind_record()) {
		kind->hide_unused(this, p_property);
	}
}

String TWMachineCondition::_to_string() const {
	if (!display_name.is_empty()) {
		return display_name;
	}
	const Ref<Script> script = get_script();
	// A bare base without a script gets an empty name here, and so ends up as "Condition" below.
	const String name = script.is_null() && is_base_class(get_class()) ? String() : kind_name(this);
	if (name.begins_with("TW") && name.ends_with("Condition")) {
		// "TWOverUiCondition" becomes "OverUi", then "Over Ui", then "Over UI". A leading "Ui" has
		// no space before it and stays.
		return name.trim_prefix("TW").trim_suffix("Condition").capitalize().replace(" Ui", " UI");
	}
	// "condition_is_near.gd" becomes "Is Near".
	const String file = script.is_valid() ? script->get_path().get_file().get_basename() : String("condition");
	return file.trim_prefix("condition_").capitalize();
}

void TWMachineCondition::_bind_methods() {
	TW_BIND(validate_setting, "property");
	TW_BIND_STORED(invert);
	TW_BIND_STORED(wait_for_actions);
	TW_BIND_STORED(display_name);
	TW_BIND_STORED(from_variables, PROPERTY_HINT_DICTIONARY_TYPE, "StringName;StringName");
	// Without usage flags it is neither saved nor shown, but scripts can still get and set it.
	TW_BIND_STORED(can_rest, PROPERTY_HINT_NONE, "", PROPERTY_USAGE_NONE);

	TW_BIND(check, "m", "slot");
	TW_BIND(summary);
	TW_BIND(wants_physics);
	TW_BIND(rest_signals, "m", "slot");
	TW_BIND(depends_only_on_variables);
	TW_BIND(variables_read);
	TW_BIND(variables_written);
	TW_BIND(shown_summary);
	TW_BIND(read_variables, "m");
	TW_BIND(evaluate, "m", "slot");

	// The hook is declared with a Node, which TW_BIND_HOOK turns into TWMachine in what scripts
	// see.
	TW_BIND_HOOK(_check, "m", "index");
	TW_BIND_HOOK(_summary);
	TW_BIND_HOOK(_wants_physics);
	TW_BIND_HOOK(_rest_signals, "m", "index");
	TW_BIND_HOOK(_depends_only_on_variables);
	TW_BIND_HOOK(_variables_read);
	TW_BIND_HOOK(_variables_written);

	// Condition scripts reach these through their own class.
	const StringName own = get_class_static();
	ClassDB::bind_static_method(own, D_METHOD("position_of", "node"), for_nodes<position_of>);
	ClassDB::bind_static_method(own, D_METHOD("is_2d", "node"), for_nodes<is_2d>);
	ClassDB::bind_static_method(own, D_METHOD("distance_between", "a", "b"), for_nodes<distance_between>);
	ClassDB::bind_static_method(own, D_METHOD("as_vector3", "value"), &as_vector3);
	ClassDB::bind_static_method(own, D_METHOD("as_vector2", "value"), &as_vector2);
	ClassDB::bind_static_method(own, D_METHOD("number_of", "m", "literal", "variable"), for_machine_node<number_of>);
	ClassDB::bind_static_method(
			own, D_METHOD("value_of", "m", "literal", "variable"), for_machine_node<TWMachineCondition::value_of>);
	ClassDB::bind_static_method(own, D_METHOD("node_of", "m", "path"), for_machine_node<TWMachineCondition::node_of>);
	ClassDB::bind_static_method(own, D_METHOD("as_number", "value"), &as_number);
	ClassDB::bind_static_method(own, D_METHOD("as_truth", "value"), &as_truth);
	ClassDB::bind_static_method(own, D_METHOD("same_value", "a", "b"), &same_value);
	TW_BIND_STATIC(number, "value");
}
