#pragma once

#include <godot_cpp/core/method_ptrcall.hpp>
#include <godot_cpp/core/type_info.hpp>

// The binding layer looks at what a script hands to a method in its debug builds only. In others a forgotten argument
// is the end of the game. The compiler is told to include this first, so that our methods always look.
#pragma push_macro("DEBUG_ENABLED")
#undef DEBUG_ENABLED
#define DEBUG_ENABLED
#include <godot_cpp/core/binder_common.hpp>
#pragma pop_macro("DEBUG_ENABLED")

namespace godot {

// Nor does it ask whether an object is still there. A freed one is none.
template <typename T>
struct VariantCaster<T *> {
	static T *cast(const Variant &p_variant) { return Object::cast_to<T>(p_variant.get_validated_object()); }
};
template <typename T>
struct VariantObjectClassChecker<T *> {
	static bool check(const Variant &p_variant) {
		const Object *object = p_variant.get_validated_object();
		return !object || Object::cast_to<T>(object);
	}
};

// Most arguments are one of these two. A name would be copied, only to find that it is no object, and a value is taken
// as it is.
template <>
struct VariantObjectClassChecker<StringName> {
	static bool check(const Variant *) { return true; }
};
template <>
struct VariantCasterAndValidate<const Variant &> {
	static const Variant &cast(const Variant **p_args, uint32_t p_arg_idx, GDExtensionCallError &) {
		return *p_args[p_arg_idx];
	}
};

} // namespace godot
