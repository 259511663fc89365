/*
 * Gives the engine's signal value a C++ type, with its members included into the class body.
 */
#pragma once

#include <godot_cpp/core/object_id.hpp>
#include <godot_cpp/variant/string_name.hpp>

namespace godot {

class Array;
class Callable;
class Object;
class Variant;

class Signal : public EngineValue<Signal, GDEXTENSION_VARIANT_TYPE_SIGNAL, 16> {
public:
	Signal() = default;

#include <godot_cpp/variant/signal_members.hpp>
};

} // namespace godot
