/*
 * Declares what an extension's entry function uses to introduce itself to the engine. The function
 * makes an InitObject from its arguments, registers its callbacks and the lowest level it needs,
 * and calls init() last, since that is when the settings are handed over.
 */
#pragma once

#include <gdextension_interface.h>

namespace godot {

// The values must stay equal to the interface's own, because levels are cast between the two enums
// without a lookup.
enum ModuleInitializationLevel {
	MODULE_INITIALIZATION_LEVEL_CORE = GDEXTENSION_INITIALIZATION_CORE,
	MODULE_INITIALIZATION_LEVEL_SERVERS = GDEXTENSION_INITIALIZATION_SERVERS,
	MODULE_INITIALIZATION_LEVEL_SCENE = GDEXTENSION_INITIALIZATION_SCENE,
	MODULE_INITIALIZATION_LEVEL_EDITOR = GDEXTENSION_INITIALIZATION_EDITOR,
};

class GDExtensionBinding {
public:
	using Callback = void (*)(ModuleInitializationLevel p_level);

	// What an extension's entry function makes of its three arguments.
	class InitObject {
		GDExtensionInterfaceGetProcAddress get_proc_address;
		GDExtensionClassLibraryPtr library;
		GDExtensionInitialization *initialization;
		// Mutable because the registering methods are const, so they work on an InitObject
		// declared const as well.
		mutable GDExtensionMainLoopCallbacks main_loop_callbacks = {};
		mutable Callback initializer = nullptr;
		mutable Callback terminator = nullptr;
		mutable GDExtensionInitializationLevel minimum_level = GDEXTENSION_INITIALIZATION_CORE;

	public:
		void register_initializer(Callback p_init) const { initializer = p_init; }
		void register_terminator(Callback p_terminate) const { terminator = p_terminate; }
		void register_startup_callback(void (*p_callback)()) const { main_loop_callbacks.startup_func = p_callback; }
		// This is also the level at which deinitialize() frees the callbacks.
		void set_minimum_library_initialization_level(ModuleInitializationLevel p_level) const {
			minimum_level = GDExtensionInitializationLevel(p_level);
		}
		// False, and an error, for an engine that is too old.
		GDExtensionBool init() const;

		InitObject(GDExtensionInterfaceGetProcAddress p_get_proc_address, GDExtensionClassLibraryPtr p_library,
				GDExtensionInitialization *r_initialization) :
				get_proc_address(p_get_proc_address), library(p_library), initialization(r_initialization) {}
	};
};

} // namespace godot
