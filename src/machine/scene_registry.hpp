#pragma once

#include "event_board.hpp"

#include <godot_cpp/templates/hash_set.hpp>
#include <godot_cpp/variant/typed_dictionary.hpp>

namespace godot {

class TWMachine;

// What the machines of a game know of each other. It outlives every scene and ends with the extension.
class SceneRegistry {
public:
	static SceneRegistry &get();
	// For the extension's terminator, when no machine is left. It also ends the boards on which machines listen.
	static void release();

	// The value of every global variable by its name. Scripts that save a game hold the same Dictionary.
	TypedDictionary<StringName, Variant> global_values;
	// The global values as they were when the first machine started in the scene.
	TypedDictionary<StringName, Variant> scene_start_values;
	uint64_t scene_id = 0;

	// In the order in which they came.
	HashMap<uint64_t, TWMachine *> machines;

	HashSet<uint64_t> warmed_designs;
	uint64_t tree_with_devices = 0;
};

// Where machines listen for changes of the global variables that they hold, by the variable's name.
extern EventBoard global_variables;

} // namespace godot
