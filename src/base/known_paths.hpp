#pragma once

#include "nodes.hpp"

#include <godot_cpp/classes/scene_tree.hpp>
#include <godot_cpp/templates/local_vector.hpp>

namespace godot {

// Where the few paths lead that somebody in the tree asks for in every frame. Each leads to the same node for as long
// as nobody comes, goes, moves or gets another name, which the tree tells of.
class KnownPaths {
public:
	// As the one who asks enters the tree.
	static void watch(SceneTree *p_tree);
	// They may lead elsewhere from now on.
	static void forget();

	Node *at(const Node *p_from, const NodePath &p_path);

private:
	struct Found {
		NodePath path;
		HeldNode node;
		uint64_t as_of = 0;
	};

	LocalVector<Found> found;

	Found &entry_for(const NodePath &p_path);
};

} // namespace godot
