/*
 * Connects an extension to the engine when its library is loaded. init() first compares versions,
 * then fills in the structure through which the engine calls initialize() and deinitialize() for
 * each level. Both reach the extension's own callbacks through a heap-allocated Callbacks.
 */
#include <godot_cpp/godot.hpp>

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <tuple>

namespace godot {

namespace {

// The oldest engine that this binding layer serves.
constexpr GDExtensionGodotVersion built_for = { 4, 7, 2, "" };

struct Callbacks {
	GDExtensionBinding::Callback initializer;
	GDExtensionBinding::Callback terminator;
	GDExtensionInitializationLevel minimum_level;
};

void initialize(void *p_callbacks, GDExtensionInitializationLevel p_level) {
	const Callbacks *callbacks = static_cast<Callbacks *>(p_callbacks);
	if (callbacks->initializer) {
		callbacks->initializer(ModuleInitializationLevel(p_level));
	}
}

void deinitialize(void *p_callbacks, GDExtensionInitializationLevel p_level) {
	const Callbacks *callbacks = static_cast<Callbacks *>(p_callbacks);
	if (callbacks->terminator) {
		callbacks->terminator(ModuleInitializationLevel(p_level));
	}
	// Levels are taken down in reverse, so the minimum level comes last and nothing needs the
	// callbacks afterwards. The terminator has to run before this.
	if (p_level == callbacks->minimum_level) {
		delete callbacks;
	}
}

} // namespace

GDExtensionBool GDExtensionBinding::InitObject::init() const {
	const auto get_godot_version =
			reinterpret_cast<GDExtensionInterfaceGetGodotVersion>(get_proc_address("get_godot_version"));
	GDExtensionGodotVersion engine = {};
	get_godot_version(&engine);
	// Tuples compare part by part: 4.6.9 is older than 4.7.2, while 4.8.0 is not.
	if (std::tie(engine.major, engine.minor, engine.patch) <
			std::tie(built_for.major, built_for.minor, built_for.patch)) {
		ERR_PRINT(vformat(
				"Cannot load a GDExtension built for Godot %d.%d.%d using an older version of Godot (%d.%d.%d).",
				built_for.major, built_for.minor, built_for.patch, engine.major, engine.minor, engine.patch));
		return false;
	}

	reinterpret_cast<GDExtensionInterfaceRegisterMainLoopCallbacks>(get_proc_address("register_main_loop_callbacks"))(
			library, &main_loop_callbacks);
	initialization->minimum_initialization_level = minimum_level;
	// A copy on the heap, because the engine calls back long after init() has returned, when this
	// object may be gone.
	initialization->userdata = new Callbacks{ initializer, terminator, minimum_level };
	initialization->initialize = initialize;
	initialization->deinitialize = deinitialize;
	return true;
}

} // namespace godot
