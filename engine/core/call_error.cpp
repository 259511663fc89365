/*
 * Turns the error of a failed call into a sentence that names the object, the method and the
 * reason. The overload for a Callable first works out which arguments the method really received,
 * then passes on to the one for an object.
 */
#include "call_error.hpp"

#include <godot_cpp/classes/script.hpp>

#include <vector>

namespace godot {

static String reason_of(const Variant **p_args, int p_argcount, const GDExtensionCallError &p_error) {
	switch (p_error.error) {
		case GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT: {
			const String wanted = Variant::get_type_name(Variant::Type(p_error.expected));
			// The index comes from the error and may not fit the arguments at hand, so it is
			// checked before one is read.
			const bool known = p_args && p_error.argument >= 0 && p_error.argument < p_argcount;
			// Arguments are counted from 0 in the error and from 1 in the text.
			return vformat("Cannot convert argument %d from %s to %s", p_error.argument + 1,
					known ? Variant::get_type_name(p_args[p_error.argument]->get_type())
						  : String("[missing argptr, type unknown]"),
					wanted);
		}
		case GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS:
		case GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS:
			// Here the expected value is a count, while for a wrong argument it is a type.
			return vformat("Method expected %d argument(s), but called with %d", p_error.expected, p_argcount);
		case GDEXTENSION_CALL_ERROR_INVALID_METHOD:
			return "Method not found";
		case GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL:
			return "Instance is null";
		case GDEXTENSION_CALL_ERROR_METHOD_NOT_CONST:
			return "Method not const in const instance";
		case GDEXTENSION_CALL_OK:
			break;
	}
	// Error codes without a case of their own end up here too.
	return "Call OK";
}

String call_error_text(Object *p_base, const StringName &p_method, const Variant **p_args, int p_argcount,
		const GDExtensionCallError &p_error) {
	String base = "null";
	if (p_base) {
		base = p_base->get_class();
		const Ref<Script> script = p_base->get_script();
		// With a script file the text reads like "'Node(player.gd)::jump': Method not found". A
		// script without a path is not mentioned.
		if (script.is_valid() && !script->get_path().is_empty()) {
			base += "(" + script->get_path().get_file() + ")";
		}
	}
	return vformat("'%s::%s': %s", base, p_method, reason_of(p_args, p_argcount, p_error));
}

String call_error_text(
		const Callable &p_callable, const Variant **p_args, int p_argcount, const GDExtensionCallError &p_error) {
	const int unbound = int(p_callable.get_unbound_arguments_count());
	// Must come before the subtraction below, which would otherwise give a range that ends before
	// it starts.
	if (unbound > p_argcount) {
		return vformat("Callable unbinds %d arguments, but called with %d", unbound, p_argcount);
	}
	const Array bound = p_callable.get_bound_arguments();
	// Unbound arguments fall off the end and bound ones are then added: a call with 1, 2, 3 that
	// unbinds one and binds 9 reaches the method as 1, 2, 9.
	std::vector<const Variant *> args(p_args, p_args + p_argcount - unbound);
	for (const Variant &value : bound) {
		// Only pointers are stored, so the bound array has to live until the text is made.
		args.push_back(&value);
	}
	// Passes the new count, so that the argument index in the error fits the list.
	return call_error_text(p_callable.get_object(), p_callable.get_method(), args.data(), int(args.size()), p_error);
}

} // namespace godot
