/*
 * Connects CallableCustom objects to the engine's C interface. The constructor fills a table with
 * lambdas that capture nothing, so that they convert to plain function pointers, and each one
 * casts the userdata back and forwards to a virtual method. The same library token is given at
 * creation and in get_custom(), which is how the engine can tell this library's callables from
 * others.
 */
#include <godot_cpp/core/object.hpp>
#include <godot_cpp/godot.hpp>
#include <godot_cpp/variant/callable_custom.hpp>

namespace godot {

// The pointer must have been stored as a CallableCustom, since a cast from void can't adjust it
// for another type.
static const CallableCustom *custom(void *p_userdata) {
	return static_cast<const CallableCustom *>(p_userdata);
}

bool CallableCustom::is_valid() const {
	return ObjectDB::get_instance(get_object());
}
int CallableCustom::get_argument_count(bool &r_is_valid) const {
	r_is_valid = false;
	return 0;
}

// Needs an object made with new, as free_func deletes it. The base is left unmade because the
// engine creates the value in its storage below.
Callable::Callable(CallableCustom *p_custom) : Value(UNMADE) {
	GDExtensionCallableCustomInfo2 info = {};
	info.callable_userdata = p_custom;
	info.token = library();
	info.object_id = p_custom->get_object();
	info.call_func = [](void *userdata, const void *const *args, GDExtensionInt count, void *r_return,
							 GDExtensionCallError *r_error) {
		custom(userdata)->call(reinterpret_cast<const Variant **>(const_cast<const void **>(args)), int(count),
				*static_cast<Variant *>(r_return), *r_error);
	};
	info.is_valid_func = [](void *userdata) -> GDExtensionBool { return custom(userdata)->is_valid(); };
	info.free_func = [](void *userdata) { delete custom(userdata); };
	info.hash_func = [](void *userdata) { return custom(userdata)->hash(); };
	info.equal_func = [](void *a, void *b) -> GDExtensionBool {
		// The comparison casts both sides to its own class, so it may run just when both name the
		// same function. Otherwise they are unequal.
		const auto is_equal = custom(a)->get_compare_equal_func();
		return is_equal == custom(b)->get_compare_equal_func() && is_equal(custom(a), custom(b));
	};
	info.less_than_func = [](void *a, void *b) -> GDExtensionBool {
		// Objects with different comparisons are ordered by address instead.
		const auto is_less = custom(a)->get_compare_less_func();
		return is_less == custom(b)->get_compare_less_func() ? is_less(custom(a), custom(b)) : a < b;
	};
	info.to_string_func = [](void *userdata, GDExtensionBool *r_valid, void *r_text) {
		*static_cast<String *>(r_text) = custom(userdata)->get_as_text();
		*r_valid = true;
	};
	info.get_argument_count_func = [](void *userdata, GDExtensionBool *r_valid) {
		bool is_valid = false;
		const int count = custom(userdata)->get_argument_count(is_valid);
		*r_valid = is_valid;
		return int64_t(count);
	};
	engine.callable_custom_create2(_native_ptr(), &info);
}

CallableCustom *Callable::get_custom() const {
	return static_cast<CallableCustom *>(engine.callable_custom_get_userdata(_native_ptr(), library()));
}

} // namespace godot
