#pragma once

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/string_name.hpp>

namespace godot {

class Array;
class CallableCustom;
class Object;
class Variant;

class Callable : public EngineValue<Callable, GDEXTENSION_VARIANT_TYPE_CALLABLE, 16> {
public:
	Callable() = default;
	// Takes it over.
	explicit Callable(CallableCustom *p_custom);

#include <godot_cpp/variant/callable_members.hpp>

	// Null for one that isn't ours.
	CallableCustom *get_custom() const;
};

} // namespace godot
