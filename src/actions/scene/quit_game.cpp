/*
 * Ends the game through the scene tree's own quit, either at once or when a timer made by the tree
 * runs out. The timeout is connected to the tree and not to the action, so the wait needs nothing
 * more from the action.
 */
#include "kind/kind.hpp"

#include <godot_cpp/classes/scene_tree_timer.hpp>

using namespace godot;

class TWQuitGameAction : public TWMachineAction {
	TW_KIND(TWQuitGameAction, TWMachineAction,
			"Close the game, as a Quit button on the main menu does. Give it a few seconds when a sound or a fade should end first.")

	double after_seconds = 0.0;

	String summary_default() const override {
		return after_seconds > 0 ? vformat("Quit after %s s", number(after_seconds)) : String("Quit the game");
	}
};

static void quit(Work<TWQuitGameAction> &work) {
	const double seconds = work->after_seconds;
	SceneTree *tree = work.tree();
	// Zero and negative seconds both go on to the immediate quit below. Without a tree neither
	// branch runs.
	if (tree && seconds > 0) {
		// In real time, also while the game is paused: a sound or a fade may still have to end.
		tree->create_timer(seconds, true, false, true)->connect("timeout", Callable(tree, "quit"));
	} else if (tree) {
		tree->quit();
	}
}

TW_DESCRIBE(TWQuitGameAction) {
	kind.finishes_and_does<quit>();

	TW_SETTING(after_seconds,
			"Real seconds to wait before the game closes. They pass while the game is paused too. 0 closes it at once.")
			.seconds();
}
