#pragma once

#include "machine/machine_base.hpp"

namespace godot {

// What is spawned starts as it is added, and may spawn at once in its turn. A scene that spawns itself that way would
// never let the frame end, so such a chain is cut off. Spawns side by side are not counted.

enum class ChainState {
	MAY_GROW,
	// This spawn is the one too many: say so.
	RUNS_AWAY,
	CUT_OFF,
};

// Asked once before each spawn.
ChainState ask_spawn_chain();
// At once, or at the end of the frame when the parent isn't ready. The machine may be null.
void add_spawned(TWMachineBase *machine, Node *parent, Node *node);

} // namespace godot
