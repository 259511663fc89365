/*
 * Reads the name or the file path of the scene around the machine and puts it into a text
 * variable. get_scene does this in one go, and each kind of trouble goes to _warn_get_scene with a
 * cause and the node or value that it is about.
 */
#include "kind/kind.hpp"
#include "toolbox/nodes/find_node.hpp"

using namespace godot;

// In the order of the warnings in _warn_get_scene, whose last entry also serves any number out of
// range.
enum { NO_VARIABLE, NOT_IN_THE_GAME, NEVER_SAVED, TAKES_NO_TEXT };

class TWGetSceneAction : public ActionThatEnds {
	TW_KIND(TWGetSceneAction, TWMachineAction,
			"Put the name of the running scene, or the file it was loaded from, into a text variable: for a level's name on the HUD, a save that remembers the level, or a retry that goes back to it.")

	TW_ENUM(What, NAME, SCENE_FILE_PATH)

	What what = NAME;
	StringName store_in = "scene";

	String summary_default() const override {
		return vformat("%s = %s", store_in, what == SCENE_FILE_PATH ? "this scene's file" : "this scene's name");
	}

	TW_WARNING(_warn_get_scene, TWMachineBase *m, int32_t index, int32_t which, const Variant &about) {
		static constexpr Warning warnings[] = {
			"Get Scene on {machine} has no variable to put the scene in. Pick one under Store In.",
			"Get Scene on {machine}: the machine is not in the game, so there is no scene to read.",
			"Get Scene on {machine}: the scene {scene} was made while the game ran and was never saved, so it has no file. Change Scene can only load a saved scene.",
			"Get Scene on {machine}: {variable} holds {held}, and the scene's {what} is a String, so it was not changed. Store it in a String variable.",
		};
		// The text for NEVER_SAVED names the scene, so it is dropped when there is no node to
		// name.
		if (which != NEVER_SAVED || as_node(about)) {
			report_warning(warnings, which >= 0 && which < TAKES_NO_TEXT ? which : TAKES_NO_TEXT, m, index,
					{ { "scene", about }, { "variable", store_in }, { "held", kind_in_words(about) },
							{ "what", what == NAME ? "name" : "file" } });
		}
	}
};

static void get_scene(Work<TWGetSceneAction> &work) {
	// The variable is looked at first, so an action that lacks both a variable and a tree is told
	// about the variable.
	if (work->store_in.is_empty() || !work.tree()) {
		return TW_WARN(work, _warn_get_scene, work->store_in.is_empty() ? NO_VARIABLE : NOT_IN_THE_GAME);
	}
	Node *scene = scene_around(work.machine);
	const String text = work->what == TWGetSceneAction::NAME ? String(scene->get_name()) : scene->get_scene_file_path();
	// There is no return here: the empty text is still stored, so that the variable doesn't go on
	// holding the path of an earlier scene.
	if (text.is_empty()) {
		TW_WARN(work, _warn_get_scene, NEVER_SAVED, scene);
	}
	if (!work.store_text(work->store_in, text)) {
		// The variable's present value goes along, since the warning says what kind of thing it
		// holds.
		TW_WARN(work, _warn_get_scene, TAKES_NO_TEXT, work.variable(work->store_in));
	}
}

TW_DESCRIBE(TWGetSceneAction) {
	kind.does_once<get_scene>();

	TW_SETTING(what, "The scene's name, or the path of its file, which Change Scene can go to.");
	TW_SETTING(store_in, "The String variable it goes into.");
}
