#pragma once

#include <gdextension_interface.h>

#include <godot_cpp/variant/variant.hpp>

namespace godot {

// Why a call failed, in the engine's words.
String call_error_text(Object *p_base, const StringName &p_method, const Variant **p_args, int p_argcount,
		const GDExtensionCallError &p_error);
String call_error_text(
		const Callable &p_callable, const Variant **p_args, int p_argcount, const GDExtensionCallError &p_error);

} // namespace godot
