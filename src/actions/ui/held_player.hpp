#pragma once

#include "base/nodes.hpp"

#include <godot_cpp/classes/input.hpp>
#include <godot_cpp/templates/local_vector.hpp>

#include <optional>

namespace godot {

// While somebody talks the player stands still, and a pointer that was hidden is shown for the answers.
class HeldPlayer {
public:
	// One that is disabled already is somebody else's to let go.
	void hold(Node *p_player);
	// Does nothing when nobody is held.
	void let_go();

private:
	// What a node of the player was before: its own way to be disabled and, for a body that physics moves, how it
	// moved.
	struct Part {
		HeldNode node;
		int64_t disable_mode;
		bool frozen = false;
		int64_t freeze_mode = 0;
		Variant velocity = {};
		Variant turning = {};
	};

	HeldNode player;
	Node::ProcessMode process_mode = Node::PROCESS_MODE_INHERIT;
	LocalVector<Part> kept_in_space;
	std::optional<Input::MouseMode> mouse_mode;

	void keep_in_space(Node *p_node);
};

} // namespace godot
