#pragma once

#include <gdextension_interface.h>

#include <godot_cpp/variant/string.hpp>

#include <memory>

namespace godot {

// A library that has been let in: its classes are registered for as long as this lives.
class Extension {
	void *library;
	GDExtensionInitialization initialization;
	GDExtensionMainLoopCallbacks callbacks;

	Extension(void *p_library, const GDExtensionInitialization &p_initialization,
			const GDExtensionMainLoopCallbacks &p_callbacks);

public:
	// The path of a library or of a .gdextension file that names one. Null, and an error, when it can't be used.
	static std::unique_ptr<Extension> load(const String &p_path);

	// Its code stays: some of its objects are still there.
	void stay_in_memory() { library = nullptr; }
	void start_up();
	void end_levels();
	~Extension();
};

} // namespace godot
