/*
 * Pauses the game, resumes it or switches between the two, with the shared Pause holding what has
 * to be put back. pause_or_resume picks the way, and pause gathers the nodes that must carry on.
 * The bound static methods open the same Pause to scripts.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/pause.hpp"

using namespace godot;

class TWPauseGameAction : public TWMachineAction {
	TW_KIND(TWPauseGameAction, TWMachineAction,
			"Freeze the game, or let it run again. This machine carries on while the game is paused, so that it can resume it, and so can a pause menu.")

	TW_ENUM(What, PAUSE, RESUME, TOGGLE)

	What what = PAUSE;
	bool free_the_mouse = true;
	NodePath keep_running_path;

	String summary_default() const override {
		const String verb = label_of(text_of_enum(what), what);
		if (verb.is_empty()) {
			return String();
		}
		// Keep Running is left out for RESUME, which makes no use of it.
		return what == RESUME || keep_running_path.is_empty()
				? vformat("%s the game", verb)
				: vformat("%s the game, keeping %s running", verb, name_in_line(keep_running_path));
	}
	bool begins_anew(TWMachineBase *machine) const override {
		return machine && what != RESUME && Pause::get().is_by(machine);
	}

	TW_PLAIN_WARNING(_warn_pause,
			"Pause Game on {machine}: Keep Running points at nothing, so only this machine keeps running while the game is paused. Pick the pause menu under Keep Running.")

	TW_BOUND(static void, resume, SceneTree *tree) {
		if (tree) {
			Pause::get().resume(tree);
		}
	}
	TW_BOUND(static void, _put_machines_back) { Pause::get().put_nodes_back(); }
	// This hands out the Dictionary itself, not a copy, so an entry that a script adds, changes or
	// removes counts when put_nodes_back runs.
	TW_BOUND(static Dictionary, _kept_running) { return Pause::get().kept_running(); }
	TW_BOUND(static Variant, _was_shown, CanvasLayer *layer) {
		return layer ? Pause::get().was_shown(layer) : Variant();
	}
	TW_BOUND(static int64_t, _mouse_before_pause) { return Pause::get().mouse_mode_before; }
	TW_BOUND(static void, _set_mouse_before_pause, int64_t mode) { Pause::get().mouse_mode_before = mode; }
};

static void pause(Work<TWPauseGameAction> &work, SceneTree *tree) {
	// Or the state that resumes could never be reached. It may be one of the machine that runs this one's template.
	std::vector<HeldNode> keepers = { HeldNode(whole_around(work.machine)) };
	if (!work->keep_running_path.is_empty()) {
		if (Node *menu = work.node(work->keep_running_path)) {
			keepers.emplace_back(menu);
		} else {
			// The game is still paused after this warning, with the machine as the only keeper.
			TW_WARN(work, _warn_pause);
		}
	}
	Pause::get().begin(tree, keepers, work->free_the_mouse);
}

static void pause_or_resume(Work<TWPauseGameAction> &work) {
	SceneTree *tree = work.tree();
	if (!tree) {
		return;
	}
	// TOGGLE asks the tree's state at this moment, so it also follows a pause that another machine
	// began or ended.
	const bool pauses = work->what == TWPauseGameAction::PAUSE ||
			(work->what == TWPauseGameAction::TOGGLE && !Pause::get().is_on(tree));
	if (pauses) {
		pause(work, tree);
	} else {
		// With free_the_mouse off the cursor stays as it is now, and the mode noted before the
		// pause is dropped.
		Pause::get().resume(tree, work->free_the_mouse);
	}
}

TW_DESCRIBE(TWPauseGameAction) {
	kind.does_once<pause_or_resume>();

	TW_SETTING(what, "Pause the game, resume it, or Toggle for whichever it is not now.");
	TW_SETTING(
			free_the_mouse, "Show the mouse cursor while the game is paused, and put it back as it was on resuming.");
	TW_SETTING(keep_running_path,
			"A node that carries on while the game is paused, with everything under it, such as the pause menu. Empty keeps only this machine running.")
			.hidden_for<&self_type::what, RESUME>();
}
