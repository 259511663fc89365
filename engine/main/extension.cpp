/*
 * Opens extension libraries, calls their entry functions and takes them through the initialization
 * levels. load() works out the library and the entry name, from a .gdextension file if it is given
 * one, and passes the entry function get_proc_address() to ask for engine functions. The
 * constructor then runs the levels, in which the library registers its classes. start_up() is a
 * separate step for the caller, and so is end_levels(), which has to come before destruction
 * because the destructor only closes the library.
 */
#include "extension.hpp"

#include "session.hpp"

#include <godot_cpp/classes/config_file.hpp>
#include <godot_cpp/classes/os.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/core/class_db.hpp>

#include <cstring>
#include <tuple>

#include <dlfcn.h>

namespace godot {

// What an extension may ask the engine for by name.

static void get_godot_version(GDExtensionGodotVersion *r_version) {
	const uint32_t *version = Session::get_options().version;
	*r_version = { version[0], version[1], version[2], "stable" };
}

// An extension is known by where its callbacks are kept.
static void register_main_loop_callbacks(
		GDExtensionClassLibraryPtr p_library, const GDExtensionMainLoopCallbacks *p_callbacks) {
	*static_cast<GDExtensionMainLoopCallbacks *>(p_library) = *p_callbacks;
}

// The returned type hides the real signature, so the extension must cast the pointer back before
// calling it. Any name but these two gives null.
static GDExtensionInterfaceFunctionPtr get_proc_address(const char *p_name) {
	if (strcmp(p_name, "register_main_loop_callbacks") == 0) {
		return reinterpret_cast<GDExtensionInterfaceFunctionPtr>(register_main_loop_callbacks);
	}
	return strcmp(p_name, "get_godot_version") == 0
			? reinterpret_cast<GDExtensionInterfaceFunctionPtr>(get_godot_version)
			: nullptr;
}

// Loading.

namespace {

struct Source {
	String library;
	String entry;
};

// Numbers are compared, not text, and parts left out count as 0. A minimum of "4.10" becomes 4,
// 10, 0, which is more than 4.7.2, so that engine is refused.
bool is_new_enough(const String &p_minimum) {
	const PackedStringArray parts = p_minimum.split(".");
	int64_t wanted[3] = {};
	for (int i = 0; i < 3 && i < parts.size(); i++) {
		wanted[i] = parts[i].to_int();
	}
	const uint32_t *version = Session::get_options().version;
	return std::make_tuple(int64_t(version[0]), int64_t(version[1]), int64_t(version[2])) >=
			std::make_tuple(wanted[0], wanted[1], wanted[2]);
}

// The key whose every part is true of this machine, and of these the one that says most: linux.release.x86_64.
String find_library(const Ref<ConfigFile> &p_file) {
	String found;
	int64_t most = 0;
	for (const String &key : p_file->get_section_keys("libraries")) {
		const PackedStringArray tags = key.split(".");
		int64_t fitting = 0;
		for (const String &tag : tags) {
			// Each tag that holds adds 1. With the features linux, release and x86_64,
			// "linux.x86_64" scores 2 and "linux.release.x86_64" scores 3 and wins, while
			// "linux.debug.x86_64" has 2 of its 3 and is out.
			fitting += OS::get_singleton()->has_feature(tag);
		}
		// On a tie the key listed first stays.
		if (fitting == tags.size() && fitting > most) {
			found = p_file->get_value("libraries", key);
			most = fitting;
		}
	}
	return found;
}

bool read_gdextension(const String &p_path, Source &r_source) {
	Ref<ConfigFile> file;
	file.instantiate();
	ERR_FAIL_COND_V_MSG(
			file->load(p_path) != OK, false, vformat("Error loading GDExtension configuration file: '%s'.", p_path));
	for (const char *key : { "entry_symbol", "compatibility_minimum" }) {
		ERR_FAIL_COND_V_MSG(!file->has_section_key("configuration", key), false,
				vformat("GDExtension configuration file must contain a \"configuration/%s\" key: '%s'.", key, p_path));
	}
	const String minimum = file->get_value("configuration", "compatibility_minimum");
	const uint32_t *version = Session::get_options().version;
	// This comes before the search for a library, so an engine that is too old is told so even if
	// no library fits either.
	ERR_FAIL_COND_V_MSG(!is_new_enough(minimum), false,
			vformat("GDExtension only compatible with Godot version %s or later: %s, but your Godot version is %d.%d.%d",
					minimum, p_path, version[0], version[1], version[2]));

	r_source.entry = file->get_value("configuration", "entry_symbol");
	// A file without the section and one without a fitting key both leave the path empty and end
	// in the same error.
	r_source.library = file->has_section("libraries") ? find_library(file) : String();
	ERR_FAIL_COND_V_MSG(r_source.library.is_empty(), false,
			vformat("No GDExtension library found for current OS and architecture in configuration file: %s", p_path));
	if (r_source.library.is_relative_path()) {
		r_source.library = p_path.get_base_dir().path_join(r_source.library);
	}
	r_source.library = ProjectSettings::get_singleton()->globalize_path(r_source.library);
	return true;
}

} // namespace

std::unique_ptr<Extension> Extension::load(const String &p_path) {
	// A library alone is entered by its name: libsomething.so has something_init.
	Source source = { p_path, p_path.get_file().get_basename().trim_prefix("lib") + "_init" };
	if (p_path.get_extension() == "gdextension" && !read_gdextension(p_path, source)) {
		return nullptr;
	}
	const CharString file = source.library.utf8();
	// dlopen() runs the library's static constructors before it returns, so the flag is up for
	// just that time. It is down again before a failure leaves the method.
	MadeByEngine::is_opening_library = true;
	// RTLD_NOW resolves the function symbols at once, so a missing one fails here with a message
	// and not at its first call. RTLD_LOCAL keeps this library's symbols from being used to
	// resolve those of later ones.
	void *library = dlopen(file.get_data(), RTLD_NOW | RTLD_LOCAL);
	MadeByEngine::is_opening_library = false;
	ERR_FAIL_NULL_V_MSG(library, nullptr,
			vformat("Can't open GDExtension dynamic library: '%s'. %s", source.library, String::utf8(dlerror())));

	const auto enter =
			reinterpret_cast<GDExtensionInitializationFunction>(dlsym(library, source.entry.utf8().get_data()));
	GDExtensionInitialization initialization = {};
	GDExtensionMainLoopCallbacks callbacks = {};
	// The address of callbacks serves as the library handle, so register_main_loop_callbacks()
	// writes straight into this struct. The library has to register inside its entry function,
	// because the constructor copies the struct before it runs the levels.
	if (!enter || !enter(get_proc_address, &callbacks, &initialization)) {
		ERR_PRINT(vformat(enter ? "GDExtension initialization function '%s' returned an error."
								: "GDExtension entry point '%s' not found in the library.",
				source.entry));
		dlclose(library);
		return nullptr;
	}
	return std::unique_ptr<Extension>(new Extension(library, initialization, callbacks));
}

Extension::Extension(void *p_library, const GDExtensionInitialization &p_initialization,
		const GDExtensionMainLoopCallbacks &p_callbacks) :
		library(p_library), initialization(p_initialization), callbacks(p_callbacks) {
	// Classes registered during the levels count as extension API. The setting must go back to
	// core afterwards, or later engine classes would be marked the same way.
	ClassDB::set_api(ClassDB::API_EXTENSION);
	// Starts at the lowest level the library asks for and stops at scene, so the editor level is
	// not run.
	for (int level = initialization.minimum_initialization_level; level <= GDEXTENSION_INITIALIZATION_SCENE; level++) {
		initialization.initialize(initialization.userdata, GDExtensionInitializationLevel(level));
	}
	ClassDB::set_api(ClassDB::API_CORE);
}

// The struct starts out zeroed, so the pointer is null for a library that registered no callbacks.
void Extension::start_up() {
	if (callbacks.startup_func) {
		callbacks.startup_func();
	}
}

// Goes down from scene, the reverse of the constructor, so a level ends while the lower ones it
// may build on are still up.
void Extension::end_levels() {
	for (int level = GDEXTENSION_INITIALIZATION_SCENE; level >= initialization.minimum_initialization_level; level--) {
		initialization.deinitialize(initialization.userdata, GDExtensionInitializationLevel(level));
	}
}

Extension::~Extension() {
	// Null after stay_in_memory(): the library then stays mapped for the objects that still need
	// its code.
	if (library) {
		dlclose(library);
	}
}

} // namespace godot
