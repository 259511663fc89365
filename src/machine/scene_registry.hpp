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

	// The value of every global variable by its name. Scripts that save a game hold the same Dictionary. Machines find
	// it in their GlobalValue, which also writes it here.
	Dictionary global_values = TypedDictionary<StringName, Variant>();
	// The global values as they were when the first machine started in the scene.
	Dictionary scene_start_values;
	uint64_t scene_id = 0;

	// In the order in which they came.
	HashMap<uint64_t, TWMachine *> machines;
	// Once one that they know was changed. If it waits for another event, machines are also told of that from the end
	// of the frame on when it is sent to all, or by the engine.
	static void forget_transitions(bool p_waits_for_another);

	// From a node to its machine, and back.
	const NodePath usual_machine_path = "Machine";
	const NodePath parent_path = "..";

	HashSet<uint64_t> warmed_designs;
	// Where the watcher of the player's devices stands under a tree's root, and the tree that has one.
	NodePath devices_path;
	uint64_t tree_with_devices = 0;

	~SceneRegistry();

private:
	// The root whose leaving ends the global values, once there is a tree.
	uint64_t root_id = 0;
	void watch_root();
	bool is_to_listen_again = false;
	static void listen_again();
};

} // namespace godot
