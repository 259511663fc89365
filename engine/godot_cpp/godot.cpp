#include <godot_cpp/godot.hpp>

#include <godot_cpp/core/error_macros.hpp>
#include <godot_cpp/variant/variant.hpp>

#include <tuple>

namespace godot {

namespace gdextension_interface {
GDExtensionInterfaceGetGodotVersion get_godot_version = nullptr;
GDExtensionInterfaceObjectHasScriptMethod object_has_script_method = nullptr;
GDExtensionInterfaceObjectCallScriptMethod object_call_script_method = nullptr;
} // namespace gdextension_interface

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
	if (p_level == callbacks->minimum_level) {
		delete callbacks;
	}
}

template <typename T>
void find(GDExtensionInterfaceGetProcAddress p_get_proc_address, const char *p_name, T &r_function) {
	r_function = reinterpret_cast<T>(p_get_proc_address(p_name));
}

} // namespace

GDExtensionBool GDExtensionBinding::InitObject::init() const {
	using namespace gdextension_interface;
	find(get_proc_address, "get_godot_version", get_godot_version);
	GDExtensionGodotVersion engine = {};
	get_godot_version(&engine);
	if (std::tie(engine.major, engine.minor, engine.patch) <
			std::tie(built_for.major, built_for.minor, built_for.patch)) {
		ERR_PRINT(vformat(
				"Cannot load a GDExtension built for Godot %d.%d.%d using an older version of Godot (%d.%d.%d).",
				built_for.major, built_for.minor, built_for.patch, engine.major, engine.minor, engine.patch));
		return false;
	}
	find(get_proc_address, "object_has_script_method", object_has_script_method);
	find(get_proc_address, "object_call_script_method", object_call_script_method);

	initialization->minimum_initialization_level = minimum_level;
	initialization->userdata = new Callbacks{ initializer, terminator, minimum_level };
	initialization->initialize = initialize;
	initialization->deinitialize = deinitialize;
	return true;
}

} // namespace godot
