#pragma once

#include "toolbox/nodes/claims.hpp"

namespace godot {

// While somebody talks the player stands still, and a pointer that was hidden is shown for the answers. The box they
// are in goes on, wherever it lies.
class HeldPlayer {
public:
	void hold(Node *p_player, Node *p_box);
	// Does nothing when nobody is held.
	void let_go();

private:
	struct Rolling {
		uint64_t body;
		Variant velocity;
		Variant turning;
	};

	std::vector<Claim> claims;
	std::vector<Rolling> rolling;

	void keep_in_space(Node *p_player);
};

} // namespace godot
