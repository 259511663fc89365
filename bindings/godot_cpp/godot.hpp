#pragma once

#include <godot_cpp/core/engine_interface.hpp>

namespace godot {

enum ModuleInitializationLevel {
	MODULE_INITIALIZATION_LEVEL_CORE = GDEXTENSION_INITIALIZATION_CORE,
	MODULE_INITIALIZATION_LEVEL_SERVERS = GDEXTENSION_INITIALIZATION_SERVERS,
	MODULE_INITIALIZATION_LEVEL_SCENE = GDEXTENSION_INITIALIZATION_SCENE,
	MODULE_INITIALIZATION_LEVEL_EDITOR = GDEXTENSION_INITIALIZATION_EDITOR,
};

// By this the engine knows whose classes and callables they are.
GDExtensionClassLibraryPtr library();

class GDExtensionBinding {
public:
	using Callback = void (*)(ModuleInitializationLevel p_level);

	// What an extension's entry function makes of its three arguments.
	class InitObject {
		GDExtensionInitialization *initialization;

	public:
		void register_initializer(Callback p_init) const;
		void register_terminator(Callback p_terminate) const;
		void register_startup_callback(void (*p_callback)()) const;
		void register_frame_callback(void (*p_callback)()) const;
		void register_shutdown_callback(void (*p_callback)()) const;
		void set_minimum_library_initialization_level(ModuleInitializationLevel p_level) const {
			initialization->minimum_initialization_level = GDExtensionInitializationLevel(p_level);
		}
		// False for an engine that lacks what the library calls.
		GDExtensionBool init() const;

		InitObject(GDExtensionInterfaceGetProcAddress p_get_proc_address, GDExtensionClassLibraryPtr p_library,
				GDExtensionInitialization *r_initialization);
	};
};

} // namespace godot
