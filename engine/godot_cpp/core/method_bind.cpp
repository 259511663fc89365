/*
 * Carries out calls made with Variants: the arguments are counted, filled up with defaults and
 * compared with the signature before the typed function behind the bind runs. callp() is the
 * centre of it; call() only translates the extension interface's pointers. Vararg methods skip the
 * checks and judge their arguments themselves. describe() and get_info() turn the same signature
 * into a MethodInfo.
 */
#include <godot_cpp/core/method_bind.hpp>

#include <godot_cpp/core/error_macros.hpp>

namespace godot {

MethodBind::MethodBind(const StringName &p_class, const Signature *p_signature, Invoke p_invoke, uint32_t p_flags) :
		instance_class(p_class), signature(p_signature), invoke(p_invoke), flags(p_flags) {
	// callp() lays the arguments out in an array of this fixed size, and a longer signature would
	// write past its end.
	CRASH_COND(p_signature->argument_count > MOST_ARGUMENTS);
}

MethodBind::MethodBind(const StringName &p_class, const Signature *p_signature, InvokeVararg p_invoke) :
		instance_class(p_class),
		signature(p_signature),
		invoke_vararg(p_invoke),
		flags(METHOD_FLAG_NORMAL | METHOD_FLAG_VARARG) {}

// NIL as the wanted type stands for any Variant. For objects, one look at the wanted class's depth
// in the object's line of classes tells whether it derives from that class; a null object suits
// any class.
bool MethodBind::fits(const Type &p_type, const Variant &p_value) {
	if (p_type.type == Variant::NIL) {
		return true;
	}
	if (p_value.get_type() != p_type.type) {
		return Variant::can_convert_strict(p_value.get_type(), p_type.type);
	}
	if (p_type.class_id) {
		const Object *object = p_value.get_validated_object();
		return !object || object->get_class_tag()->line[p_type.depth] == p_type.class_id;
	}
	return true;
}

// Defaults belong to the last arguments: with 3 wanted, 2 defaults and 1 given, arguments 1 and 2
// take defaults 0 and 1. A wrong count returns before r_args is filled.
bool MethodBind::check(const Signature &p_signature, const std::vector<Variant> &p_defaults, const Variant **p_args,
		int p_argcount, const Variant **r_args, GDExtensionCallError &r_error) {
	const int wanted = p_signature.argument_count;
	if (p_argcount > wanted) {
		r_error = { GDEXTENSION_CALL_ERROR_TOO_MANY_ARGUMENTS, 0, wanted };
		return false;
	}
	const int missing = wanted - p_argcount;
	const int defaults = int(p_defaults.size());
	if (missing > defaults) {
		r_error = { GDEXTENSION_CALL_ERROR_TOO_FEW_ARGUMENTS, 0, wanted - defaults };
		return false;
	}
	r_error = {};
	// Going backwards leaves the first unfitting argument in r_error. The loop doesn't stop at a
	// misfit, since callp() still needs every entry of r_args.
	for (int i = wanted - 1; i >= 0; i--) {
		r_args[i] = i < p_argcount ? p_args[i] : &p_defaults[size_t(defaults - (wanted - i))];
		if (!fits(p_signature.arguments[i], *r_args[i])) {
			r_error = { GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT, i, p_signature.arguments[i].type };
		}
	}
	return r_error.error == GDEXTENSION_CALL_OK;
}

Variant MethodBind::callp(
		Object *p_object, const Variant **p_args, GDExtensionInt p_argcount, GDExtensionCallError &r_error) const {
	Variant result;
	if (!p_object && !is_static()) {
		r_error = { GDEXTENSION_CALL_ERROR_INSTANCE_IS_NULL, 0, 0 };
	} else if (invoke_vararg) {
		r_error = {};
		invoke_vararg(*this, p_object, p_args, p_argcount, r_error, result);
	} else {
		const Variant *args[MOST_ARGUMENTS];
		check(*signature, defaults, p_args, int(p_argcount), args, r_error);
		// Unlike a script's function it goes ahead with an argument that doesn't fit, converted as far as it can be.
		if (r_error.error == GDEXTENSION_CALL_OK || r_error.error == GDEXTENSION_CALL_ERROR_INVALID_ARGUMENT) {
			// r_error keeps telling of the invalid argument even though the function has run.
			invoke(*this, p_object, args, result);
		}
	}
	return result;
}

// The instance must have been handed to the engine as an Object pointer, since the cast from void
// adjusts nothing.
Variant MethodBind::call(GDExtensionClassInstancePtr p_instance, const GDExtensionConstVariantPtr *p_args,
		GDExtensionInt p_argument_count, GDExtensionCallError &r_error) const {
	return callp(static_cast<Object *>(p_instance),
			reinterpret_cast<const Variant **>(const_cast<GDExtensionConstVariantPtr *>(p_args)), p_argument_count,
			r_error);
}

MethodInfo MethodBind::describe(
		const Signature &p_signature, const std::vector<StringName> &p_names, const std::vector<Variant> &p_defaults) {
	MethodInfo info;
	for (int i = 0; i < p_signature.argument_count; i++) {
		PropertyInfo argument = p_signature.arguments[i].info();
		argument.name = size_t(i) < p_names.size() ? p_names[size_t(i)] : StringName(vformat("arg%d", i));
		info.arguments.push_back(argument);
	}
	info.default_arguments = p_defaults;
	if (p_signature.returns) {
		info.return_val = p_signature.returns();
	}
	return info;
}

MethodInfo MethodBind::get_info() const {
	MethodInfo info = is_vararg() ? told : describe(*signature, argument_names, defaults);
	// The bind's own name and flags replace whatever told or describe() holds.
	info.name = name;
	info.flags = flags;
	return info;
}

} // namespace godot
