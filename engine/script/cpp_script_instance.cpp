/*
 * Joins one object to its script: reads, writes, calls and notifications on the object are
 * answered from the script's table of members. A name is looked up there first, and what the table
 * can't answer goes to the script's own _get or _set. Values of variables live in this instance,
 * while static variables and constants are reached through pointers into the script. Most methods
 * run only the nearest version of a function, but notifications and property lists visit every
 * script of the chain.
 */
#include "cpp_script_instance.hpp"

namespace godot {

CppScriptInstance::CppScriptInstance(Object *p_owner, const Ref<GDScript> &p_script) :
		owner(p_owner), script(p_script) {
	// Follows the order of all_variables, so that a member's place is the index of its value here.
	// Variables with a getter take a slot too, or the places after them would shift.
	for (const ScriptVariable *variable : script->parts->all_variables) {
		// An Array or a Dictionary is made anew for every object.
		const Variant &value = variable->value;
		// Dictionary, Array and the packed arrays come last among the types, so this one
		// comparison finds them all. Without the deep copy, objects would share the default's
		// contents.
		values.push_back(value.get_type() >= Variant::DICTIONARY ? value.duplicate(true) : value);
	}
}

Variant CppScriptInstance::call_if_there(
		const StringName &p_method, const Variant **p_args, int p_argcount, bool &r_there) const {
	const ScriptMethod *method = script->find_method(p_method);
	// Tells a method that is missing from one that returned null. Errors of the call itself are
	// not passed on.
	r_there = method != nullptr;
	GDExtensionCallError error = {};
	return method ? run_script_method(*method, owner, p_args, p_argcount, error) : Variant();
}

// A declared type holds: another value is converted, or refused.
static bool suit(const PropertyInfo &p_info, Variant &r_value) {
	if (p_info.type == Variant::NIL || r_value.get_type() == p_info.type ||
			(p_info.type == Variant::OBJECT && r_value.get_type() == Variant::NIL)) {
		return true;
	}
	if (!Variant::can_convert_strict(r_value.get_type(), p_info.type)) {
		return false;
	}
	// The value is both source and target of the conversion, so the source is kept apart. An int 3
	// given to a float variable becomes 3.0; a String is refused before this.
	const Variant given = r_value;
	const Variant *arg = &given;
	GDExtensionCallError error = {};
	Variant::construct(p_info.type, r_value, &arg, 1, error);
	return error.error == GDEXTENSION_CALL_OK;
}

bool CppScriptInstance::set(const StringName &p_name, const Variant &p_value) {
	const ScriptMember *member = script->parts->members.find(p_name);
	if (member && member->variable) {
		const ScriptVariable &variable = *member->variable;
		Variant value = p_value;
		if (!suit(variable.info, value)) {
			return false;
		}
		// A setter gets the value already converted, and storing it is then the setter's affair:
		// the slot in values is left alone.
		if (variable.setter) {
			variable.setter(owner, value);
		} else {
			values[member->place] = value;
		}
		return true;
	}
	if (member && member->shared) {
		*member->shared = p_value;
		return true;
	}
	// Reached by unknown names, and by constants, signals and methods, which can't be assigned.
	// Without a _set the result is null, which counts as false: not handled.
	const Variant name = p_name;
	const Variant *args[] = { &name, &p_value };
	bool there = false;
	return call_if_there(SNAME("_set"), args, 2, there).booleanize();
}

bool CppScriptInstance::get(const StringName &p_name, Variant &r_value) const {
	if (const ScriptMember *member = script->parts->members.find(p_name)) {
		// An entry is of one kind, and a method is what remains when no other kind fits.
		if (member->variable) {
			r_value = member->variable->getter ? member->variable->getter(owner) : values[member->place];
		} else if (const Variant *held = member->shared ? member->shared : member->constant) {
			r_value = *held;
		} else if (member->is_signal) {
			r_value = Signal(owner, p_name);
		} else {
			r_value = Callable(owner, p_name);
		}
		return true;
	}
	const ScriptMethod *asked = script->find_method(SNAME("_get"));
	if (!asked) {
		return false;
	}
	const Variant name = p_name;
	const Variant *arg = &name;
	GDExtensionCallError error = {};
	const Variant value = run_script_method(*asked, owner, &arg, 1, error);
	// Null from _get means that it doesn't know the name, so r_value stays untouched.
	if (value.get_type() == Variant::NIL) {
		return false;
	}
	r_value = value;
	return true;
}

void CppScriptInstance::get_property_list(List<PropertyInfo> *r_list) const {
	for (const GDScript *at = script.ptr(); at; at = at->base()) {
		List<PropertyInfo> own;
		at->list_own_properties(&own);
		// Looks at this script's own methods, not through find_method, which would find an
		// inherited function again at each level and list its properties more than once.
		if (const ScriptMethod *method = at->parts->methods.getptr(SNAME("_get_property_list"))) {
			GDExtensionCallError error = {};
			for (const Variant &record : Array(run_script_method(*method, owner, nullptr, 0, error))) {
				own.push_back(PropertyInfo::from_dict(record));
			}
		}
		for (PropertyInfo &info : own) {
			validate_property(info);
			r_list->push_back(info);
		}
	}
}

void CppScriptInstance::validate_property(PropertyInfo &p_property) const {
	// Asked first, so that properties of scripts without the function skip the way through a
	// Dictionary and back.
	if (script->find_method(SNAME("_validate_property"))) {
		// The function writes to the record that it is given.
		const Variant record = Dictionary(p_property);
		const Variant *arg = &record;
		bool there = false;
		call_if_there(SNAME("_validate_property"), &arg, 1, there);
		p_property = PropertyInfo::from_dict(record);
	}
}

void CppScriptInstance::get_method_list(List<MethodInfo> *r_list) const {
	for (const Variant &record : script->get_script_method_list()) {
		r_list->push_back(MethodInfo::from_dict(record));
	}
}

bool CppScriptInstance::has_method(const StringName &p_method) const {
	return script->find_method(p_method) != nullptr;
}

Variant CppScriptInstance::callp(
		const StringName &p_method, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) {
	const ScriptMethod *method = script->find_method(p_method);
	if (!method) {
		r_error = { GDEXTENSION_CALL_ERROR_INVALID_METHOD, 0, 0 };
		return Variant();
	}
	return run_script_method(*method, owner, p_args, p_argcount, r_error);
}

void CppScriptInstance::notification(int p_what, bool p_reversed) {
	// Each script of the chain hears it, the one that extends nothing first.
	std::vector<const ScriptMethod *> heard;
	for (const GDScript *at = script.ptr(); at; at = at->base()) {
		if (const ScriptMethod *method = at->parts->methods.getptr(SNAME("_notification"))) {
			// The walk goes from the object's script down to its last base. For C extends B
			// extends A, putting each in front gives A, B, C; reversed, appending gives C, B, A.
			heard.insert(p_reversed ? heard.end() : heard.begin(), method);
		}
	}
	const Variant what = p_what;
	const Variant *arg = &what;
	for (const ScriptMethod *method : heard) {
		GDExtensionCallError error = {};
		run_script_method(*method, owner, &arg, 1, error);
	}
}

bool CppScriptInstance::to_string(String &r_text) {
	bool there = false;
	const Variant text = call_if_there(SNAME("_to_string"), nullptr, 0, there);
	if (there) {
		r_text = text;
	}
	return there;
}

} // namespace godot
