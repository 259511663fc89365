/*
 * Connects an extension with the engine: building an InitObject looks up the engine's functions,
 * its register methods store the extension's callbacks, and init() gives the engine what it runs
 * as each level begins and ends. All of this lives in statics, so there is one set of callbacks
 * for the whole library. The minimum level has to be set before init(), which reads it once.
 */
#include <godot_cpp/core/class_db.hpp>
#include <godot_cpp/godot.hpp>

#include <cstdio>

namespace godot {

EngineInterface engine;

static GDExtensionClassLibraryPtr this_library = nullptr;
static GDExtensionBinding::Callback initializer = nullptr;
static GDExtensionBinding::Callback terminator = nullptr;
static GDExtensionMainLoopCallbacks main_loop = {};
// What is begun last ends first.
static GDExtensionInitializationLevel first_level = GDEXTENSION_INITIALIZATION_CORE;

GDExtensionClassLibraryPtr library() {
	return this_library;
}

GDExtensionBinding::InitObject::InitObject(GDExtensionInterfaceGetProcAddress p_get_proc_address,
		GDExtensionClassLibraryPtr p_library, GDExtensionInitialization *r_initialization) :
		initialization(r_initialization) {
	this_library = p_library;
#define FETCH(m_name) engine.m_name = reinterpret_cast<decltype(engine.m_name)>(p_get_proc_address(#m_name));
	ENGINE_FUNCTIONS(FETCH)
#undef FETCH
}

void GDExtensionBinding::InitObject::register_initializer(Callback p_init) const {
	initializer = p_init;
}
void GDExtensionBinding::InitObject::register_terminator(Callback p_terminate) const {
	terminator = p_terminate;
}
void GDExtensionBinding::InitObject::register_startup_callback(void (*p_callback)()) const {
	main_loop.startup_func = p_callback;
}
void GDExtensionBinding::InitObject::register_frame_callback(void (*p_callback)()) const {
	main_loop.frame_func = p_callback;
}
void GDExtensionBinding::InitObject::register_shutdown_callback(void (*p_callback)()) const {
	main_loop.shutdown_func = p_callback;
}

GDExtensionBool GDExtensionBinding::InitObject::init() const {
	if (!engine.register_main_loop_callbacks) {
		fprintf(stderr, "This library needs Godot 4.6 or later.\n");
		return false;
	}
	first_level = initialization->minimum_initialization_level;
	// A lambda without captures converts to the plain function pointer wanted here, which is why
	// the callbacks are found in statics.
	initialization->initialize = [](void *, GDExtensionInitializationLevel level) {
		if (initializer) {
			initializer(ModuleInitializationLevel(level));
		}
	};
	initialization->deinitialize = [](void *, GDExtensionInitializationLevel level) {
		if (terminator) {
			terminator(ModuleInitializationLevel(level));
		}
		// Levels end in reverse order, so the lowest comes last. With SCENE as the minimum, EDITOR
		// ends first and nothing is unregistered until SCENE ends, after the extension's own
		// terminator has run.
		if (level == first_level) {
			ClassDB::unregister_all();
			let_go_of_singletons();
		}
	};
	engine.register_main_loop_callbacks(this_library, &main_loop);
	return true;
}

} // namespace godot
