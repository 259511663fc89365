// The way in: the engine enters here. Kinds enrol themselves.

#include "kind/kind.hpp"
#include "machine/table_machine.hpp"
#include "toolbox/gameplay/terrain_work.hpp"
#include "toolbox/motion/fast_lane.hpp"
#include "toolbox/nodes/marks.hpp"

#include <godot_cpp/godot.hpp>

using namespace godot;

// Connects the library to the engine. The exported entry function hands over three callbacks and
// returns; the engine calls them later. One registers the classes, one runs at startup, and one
// lets go of what the library still holds at the end.
static void initialize_module(ModuleInitializationLevel p_level) {
	// The engine calls this once for each level, so without the check the classes would be
	// registered again and again.
	if (p_level != MODULE_INITIALIZATION_LEVEL_SCENE) {
		return;
	}
	// The engine has to know a parent class before its children, so keep bases first when adding
	// one. Virtual classes can be extended, but not created as they are.
	GDREGISTER_VIRTUAL_CLASS(TWFastLane);
	GDREGISTER_VIRTUAL_CLASS(TWMachineCore);
	GDREGISTER_VIRTUAL_CLASS(TWMachineBase);
	GDREGISTER_VIRTUAL_CLASS(TWTerrainWork);
	GDREGISTER_CLASS(TWMachine);
	GDREGISTER_CLASS(TWMachineAction);
	GDREGISTER_CLASS(TWMachineCondition);
	GDREGISTER_CLASS(TWMachineTransition);
	GDREGISTER_CLASS(TWMachineVariable);
	GDREGISTER_CLASS(TWMachineEvent);
	GDREGISTER_CLASS(TWMachineNote);
	GDREGISTER_CLASS(TWMachineState);
	GDREGISTER_CLASS(TWMachineParallelState);
	GDREGISTER_CLASS(TWMachineTemplate);

	ClassEntry::register_all();
}

// The engine is still there now, and gone when the library's own statics end.
static void uninitialize_module(ModuleInitializationLevel p_level) {
	if (p_level != MODULE_INITIALIZATION_LEVEL_SCENE) {
		return;
	}
	LastingBase::release_all();
	CachedName::release_all();
}

// The main loop is there, and no scene yet.
static void start_up() {
	LookAtCopies::begin();
}

extern "C" GDExtensionBool GDE_EXPORT tarnwick_core_init(GDExtensionInterfaceGetProcAddress p_get_proc_address,
		GDExtensionClassLibraryPtr p_library, GDExtensionInitialization *r_initialization) {
	GDExtensionBinding::InitObject init(p_get_proc_address, p_library, r_initialization);
	init.register_initializer(initialize_module);
	init.register_terminator(uninitialize_module);
	init.register_startup_callback(start_up);
	// The levels below the scene level pass without this library.
	init.set_minimum_library_initialization_level(MODULE_INITIALIZATION_LEVEL_SCENE);
	return init.init();
}
