#pragma once

#include <godot_cpp/core/engine_interface.hpp>

namespace godot {

class EngineObject;

// The engine's pointer for what stands for an object here, and the other way round. Null for null.
GDExtensionObjectPtr engine_pointer(const void *p_object);
EngineObject *wrapper_of(GDExtensionObjectPtr p_object);
EngineObject *singleton_called(const char *p_name);
// The engine's singletons outlive this library, and would have it take care of what stands for them.
void let_go_of_singletons();

// For counted objects. The last one to let go frees it.
bool hold_counted(const void *p_object);
void let_go_of_counted(const void *p_object);

} // namespace godot
