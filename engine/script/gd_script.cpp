/*
 * Answers questions about a script and makes objects of it, all from the parts that Scripts::build
 * has filled. Single names are looked up in the table of members, which already includes the
 * bases, while most lists walk the chain from this script to its last base. Creation goes from
 * new_bound, which makes the native object, to attach, which gives it an instance and runs _init.
 * Reading and writing on the script itself reaches what needs no object: static members and
 * constants.
 */
#include "cpp_script_instance.hpp"

#include <godot_cpp/classes/engine.hpp>
#include <godot_cpp/classes/gd_script.hpp>
#include <godot_cpp/core/class_db.hpp>

namespace godot {

GDScript::GDScript() : parts(new ScriptParts) {}

GDScript::~GDScript() = default;

const GDScript *GDScript::base() const {
	return parts->base.ptr();
}

const ScriptMethod *GDScript::find_method(const StringName &p_method) const {
	const ScriptMember *found = parts->members.find(p_method);
	// Null also when the name belongs to something else, so a variable here hides a method of the
	// same name in a base.
	return found ? found->method : nullptr;
}

bool GDScript::can_instantiate() const {
	// A script marked no_tool can be instantiated in the running game but not in the editor; an
	// abstract one in neither.
	return !parts->abstract && (parts->tool || !Engine::get_singleton()->is_editor_hint());
}

bool GDScript::is_tool() const {
	return parts->tool;
}

bool GDScript::is_abstract() const {
	return parts->abstract;
}

Ref<Script> GDScript::get_base_script() const {
	return parts->base;
}

StringName GDScript::get_global_name() const {
	return parts->global_name;
}

StringName GDScript::get_instance_base_type() const {
	// Goes down to the script that extends no other. Only that one's native class counts.
	return parts->base.is_valid() ? parts->base->get_instance_base_type() : parts->native;
}

static String type_in_source(const PropertyInfo &p_info) {
	if (p_info.type == Variant::NIL) {
		return "Variant";
	}
	return p_info.class_name.is_empty() ? Variant::get_type_name(p_info.type) : String(p_info.class_name);
}

// The declarations, which is what a reader of sources looks for. The functions' bodies have no text.
String GDScript::get_source_code() const {
	String source;
	if (!parts->global_name.is_empty()) {
		source += vformat("class_name %s\n", parts->global_name);
	}
	// A base script is written as its quoted path, a class by its bare name.
	const String base_path =
			parts->base.is_valid() ? vformat("\"%s\"", parts->base->get_path()) : String(parts->native);
	source += vformat("extends %s\n\n", base_path);
	for (const KeyValue<StringName, ScriptVariable> &pair : parts->variables) {
		// Variables declared without export have no storage flag, so the flag decides which form
		// is written.
		const bool exported = pair.value.info.usage & PROPERTY_USAGE_STORAGE;
		source += exported ? vformat("@export var %s: %s\n", pair.key, type_in_source(pair.value.info))
						   : vformat("var %s\n", pair.key);
	}
	return source;
}

static MethodInfo describe(const ScriptMethod &p_method) {
	MethodInfo info = MethodBind::describe(*p_method.signature, p_method.argument_names, p_method.defaults);
	// The signature knows types but no names, so the name and the static flag come from the method
	// itself.
	info.name = p_method.name;
	info.flags = METHOD_FLAG_NORMAL | (p_method.is_static ? METHOD_FLAG_STATIC : 0);
	return info;
}

TypedArray<Dictionary> GDScript::get_script_method_list() const {
	TypedArray<Dictionary> records;
	// The script itself comes first. A method that is overridden appears once for each script that
	// declares it, the nearest version before the others.
	for (const GDScript *at = this; at; at = at->base()) {
		for (const KeyValue<StringName, ScriptMethod> &pair : at->parts->methods) {
			records.push_back(Dictionary(describe(pair.value)));
		}
	}
	return records;
}

TypedArray<Dictionary> GDScript::get_script_signal_list() const {
	TypedArray<Dictionary> records;
	for (const GDScript *at = this; at; at = at->base()) {
		for (const KeyValue<StringName, MethodInfo> &pair : at->parts->signals) {
			records.push_back(Dictionary(pair.value));
		}
	}
	return records;
}

void GDScript::list_own_properties(List<PropertyInfo> *r_list) const {
	// A heading for the properties that follow: the script's file name, with the full path in the
	// hint.
	r_list->push_back(
			PropertyInfo(Variant::NIL, get_path().get_file(), PROPERTY_HINT_NONE, get_path(), PROPERTY_USAGE_CATEGORY));
	for (const KeyValue<StringName, ScriptVariable> &pair : parts->variables) {
		r_list->push_back(pair.value.info);
	}
}

TypedArray<Dictionary> GDScript::get_script_property_list() const {
	TypedArray<Dictionary> records;
	// There is no object here, so properties that come from _get_property_list, or are changed by
	// _validate_property, are not reflected; the instance's list has those.
	for (const GDScript *at = this; at; at = at->base()) {
		List<PropertyInfo> own;
		at->list_own_properties(&own);
		for (const PropertyInfo &info : own) {
			records.push_back(Dictionary(info));
		}
	}
	return records;
}

Dictionary GDScript::get_script_constant_map() const {
	Dictionary constants;
	// This script's own constants alone. Those of a base can still be read by name, through _get.
	for (const KeyValue<StringName, Variant> &pair : parts->constants) {
		constants[pair.key] = pair.value;
	}
	return constants;
}

Variant GDScript::get_property_default_value(const StringName &p_property) const {
	const ScriptMember *found = parts->members.find(p_property);
	// Null for an unknown name, and for a variable with a getter, which is declared without a
	// value.
	return found && found->variable ? found->variable->value : Variant();
}

bool GDScript::has_static_method(const StringName &p_method) const {
	const ScriptMethod *method = find_method(p_method);
	return method && method->is_static;
}

Variant GDScript::call_static(
		const StringName &p_method, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) {
	// The method must exist, so ask has_static_method first. No object is passed, and a method
	// that needs one ends with INSTANCE_IS_NULL.
	return run_script_method(*find_method(p_method), nullptr, p_args, p_argcount, r_error);
}

bool GDScript::_get(const StringName &p_name, Variant &r_value) const {
	const ScriptMember *found = parts->members.find(p_name);
	if (!found) {
		return false;
	}
	if (const Variant *held = found->shared ? found->shared : found->constant) {
		r_value = *held;
		return true;
	}
	// Only static methods can be bound to the script itself. For others, and for variables and
	// signals, the answer is false because they need an object.
	if (found->method && found->method->is_static) {
		r_value = Callable(const_cast<GDScript *>(this), p_name);
		return true;
	}
	return false;
}

bool GDScript::_set(const StringName &p_name, const Variant &p_value) {
	const ScriptMember *found = parts->members.find(p_name);
	// Static variables are all that can be written on a script. The write goes through the
	// pointer, so a base's variable changes for the base and every script that extends it.
	if (!found || !found->shared) {
		return false;
	}
	*found->shared = p_value;
	return true;
}

// False only when the object is of the wrong class. A failing constructor still returns true, with
// the instance in place and the failure in r_error, so callers must look at both.
bool GDScript::attach(Object *p_object, const Variant **p_args, int p_argcount, GDExtensionCallError &r_error) {
	r_error = {};
	const StringName native = get_instance_base_type();
	ERR_FAIL_COND_V_MSG(!p_object->is_class(native), false,
			vformat("Script inherits from native type '%s', so it can't be assigned to an object of type: '%s'", native,
					p_object->get_class()));
	// In place before _init runs, so that the constructor can already use the object's variables
	// and methods.
	p_object->script_instance = new CppScriptInstance(p_object, Ref<GDScript>(this));
	// Finds the nearest _init only. That of a base runs when this one calls it through call_base,
	// or when this script has none.
	if (const ScriptMethod *constructor = find_method(SNAME("_init"))) {
		run_script_method(*constructor, p_object, p_args, p_argcount, r_error);
	} else if (p_argcount > 0) {
		// Without a constructor there is nobody to take arguments, so even one is too many.
		r_error = { GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, 0 };
	}
	return true;
}

Variant GDScript::new_bound(const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error) {
	if (parts->abstract) {
		r_error = { GDEXTENSION_CALL_ERROR_INVALID_METHOD, 0, 0 };
		return Variant();
	}
	Object *made = ClassDB::instantiate(get_instance_base_type());
	// Holds one that is counted while its constructor runs.
	Variant result = made;
	// The order matters: attach needs an object, and r_error tells something only after attach has
	// run.
	if (!made || !attach(made, p_args, int(p_argcount), r_error) || r_error.error != GDEXTENSION_CALL_OK) {
		// A counted object goes when result does, so deleting it here would free it twice. Any
		// other has no owner yet and would be left behind.
		if (made && !result.is_ref_counted()) {
			memdelete(made);
		}
		return Variant();
	}
	return result;
}

void GDScript::_bind_methods() {
	// Bound with a variable number of arguments, since what new takes depends on the _init of each
	// script.
	ClassDB::bind_vararg_method(METHOD_FLAGS_DEFAULT, "new", &GDScript::new_bound, MethodInfo("new"));
}

// Bound on Script, so that callers by name don't need to know which kind of script they hold.
void Script::_bind_methods() {
	ClassDB::bind_method(D_METHOD("can_instantiate"), &Script::can_instantiate);
	ClassDB::bind_method(D_METHOD("get_source_code"), &Script::get_source_code);
	ClassDB::bind_method(D_METHOD("get_base_script"), &Script::get_base_script);
	ClassDB::bind_method(D_METHOD("get_instance_base_type"), &Script::get_instance_base_type);
	ClassDB::bind_method(D_METHOD("get_global_name"), &Script::get_global_name);
	ClassDB::bind_method(D_METHOD("get_script_property_list"), &Script::get_script_property_list);
	ClassDB::bind_method(D_METHOD("get_script_method_list"), &Script::get_script_method_list);
	ClassDB::bind_method(D_METHOD("get_script_signal_list"), &Script::get_script_signal_list);
	ClassDB::bind_method(D_METHOD("get_script_constant_map"), &Script::get_script_constant_map);
	ClassDB::bind_method(D_METHOD("get_property_default_value", "property"), &Script::get_property_default_value);
	ClassDB::bind_method(D_METHOD("is_tool"), &Script::is_tool);
	ClassDB::bind_method(D_METHOD("is_abstract"), &Script::is_abstract);
}

} // namespace godot
