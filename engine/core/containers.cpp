/*
 * Decides whether a value may go into a typed list or dictionary, and changes it to the wanted
 * type where that is allowed. accept serves single values and reports an error when it refuses;
 * convert serves whole lists, reaches further and stays silent. Both leave the check of an
 * object's class and script to takes_object, and get_name supplies the wording of the reports.
 */
#include <core/containers.hpp>

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/core/error_macros.hpp>

namespace godot {

String ContainerType::get_name() const {
	// Null when there is no script or it was freed; the class or type then gives the name.
	const Object *named = script.get_validated_object();
	if (named) {
		const String global_name = const_cast<Object *>(named)->call("get_global_name");
		return global_name.is_empty() ? String(class_name) : global_name;
	}
	return class_name.is_empty() ? Variant::get_type_name(type) : String(class_name);
}

bool ContainerType::takes_object(const Variant &p_value) const {
	Object *object = p_value.get_validated_object();
	if (!object) {
		return p_value.is_null() && uint64_t(ObjectID(p_value)) == 0; // Nothing may be kept, but not something freed.
	}
	if (!class_name.is_empty() && !object->is_class(class_name)) {
		return false;
	}
	if (script.is_null()) {
		return true;
	}
	Variant own = object->get_script();
	// Climbs from the object's own script through its bases, so a script that extends the wanted
	// one passes too.
	while (Object *line = own.get_validated_object()) {
		if (own == script) {
			return true;
		}
		own = line->call("get_base_script");
	}
	return false;
}

bool ContainerType::accept(Variant &r_value, const char *p_container, const char *p_operation) const {
	const Variant::Type given = r_value.get_type();
	// For objects the same type isn't enough: class and script still have to fit.
	if (type == Variant::NIL || (type == given && type != Variant::OBJECT)) {
		return true;
	}
	if (type == Variant::OBJECT && (given == Variant::NIL || given == Variant::OBJECT)) {
		if (given == Variant::NIL || takes_object(r_value)) {
			return true;
		}
		// takes_object refused it. A freed object has to be reported first, since the other report
		// asks a live one for its class.
		const Object *object = r_value.get_validated_object();
		ERR_FAIL_NULL_V_MSG(object, false,
				vformat("Attempted to %s an invalid (previously freed?) object instance into a '%s'.", p_operation,
						p_container));
		ERR_FAIL_V_MSG(false,
				vformat("Attempted to %s an object of type '%s' into a %s, which does not inherit from '%s'.",
						p_operation, object->get_class(), p_container, get_name()));
	}
	if (type == Variant::STRING && given == Variant::STRING_NAME) {
		r_value = String(r_value);
		return true;
	}
	if (type == Variant::STRING_NAME && given == Variant::STRING) {
		r_value = StringName(r_value);
		return true;
	}
	if (type == Variant::FLOAT && given == Variant::INT) {
		r_value = double(r_value);
		return true;
	}
	ERR_FAIL_V_MSG(false,
			vformat("Attempted to %s a variable of type '%s' into a %s of type '%s'.", p_operation,
					Variant::get_type_name(given), p_container, Variant::get_type_name(type)));
}

bool ContainerType::convert(Variant &r_value) const {
	const Variant::Type given = r_value.get_type();
	if (type == Variant::OBJECT) {
		return given == Variant::NIL || (given == Variant::OBJECT && takes_object(r_value));
	}
	if (type == Variant::NIL || type == given) {
		return true;
	}
	if (!Variant::can_convert_strict(given, type)) {
		return false;
	}
	GDExtensionCallError error = {};
	// construct writes to r_value while it reads its argument, so it needs a copy to read from.
	const Variant source = r_value;
	const Variant *argument = &source;
	Variant::construct(type, r_value, &argument, 1, error);
	return error.error == GDEXTENSION_CALL_OK;
}

} // namespace godot
