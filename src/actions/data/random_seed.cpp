/*
 * Reseeds the engine's shared random generator and stores the seed that was used, so the same
 * number can be given back later to repeat the draws.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWRandomSeedAction : public TWMachineAction {
	TW_KIND(TWRandomSeedAction, TWMachineAction,
			"Set the seed every random choice follows, for dice rolls, chances, random events, loot and floors. The same seed makes the same choices in the same order, so a run can be played again exactly. A new seed makes a new run.")

	TW_ENUM(Pick, A_NEW_ONE, THIS_ONE)

	Pick pick = A_NEW_ONE;
	int64_t use_seed = 1;
	StringName store_in = "seed";

	String summary_default() const override {
		return vformat("Follow %s%s", pick == A_NEW_ONE ? String("a new seed") : vformat("seed %d", use_seed),
				store_in.is_empty() ? String() : vformat(", stored in %s", store_in));
	}
};

static void sow(Work<TWRandomSeedAction> &work) {
	int64_t seed = work->use_seed;
	if (work->pick == TWRandomSeedAction::A_NEW_ONE) {
		// Comes before the draw below, which would otherwise follow from whatever seed is running
		// already.
		UtilityFunctions::randomize();
		// Short enough for a player to write down.
		seed = UtilityFunctions::randi_range(1, 999999);
	}
	// Needed for a new seed too: the draws must start from the short number that is stored, not
	// from the state randomize() left behind.
	UtilityFunctions::seed(seed);
	work.store(work->store_in, seed);
}

TW_DESCRIBE(TWRandomSeedAction) {
	kind.does_once<sow>();

	TW_SETTING(pick, "A new seed for a new run, or this one to play a run again.");
	TW_SETTING(use_seed, "The seed to use, for This One.").shown_for<&self_type::pick, THIS_ONE>();
	TW_SETTING(store_in, "Store the seed in this variable, to show it on the screen or build a floor from it.");
}
