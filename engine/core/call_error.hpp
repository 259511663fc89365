#pragma once

#include <gdextension_interface.h>

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// Why a call failed, in the engine's words.
String call_error_text(Object *p_base, const StringName &p_method, const Variant **p_args, int p_argcount,
		const GDExtensionCallError &p_error);
String call_error_text(
		const Callable &p_callable, const Variant **p_args, int p_argcount, const GDExtensionCallError &p_error);

// Of a global function. -1 for one that takes any number.
int argument_count_of_utility(const StringName &p_name);

} // namespace godot
