/*
 * Takes the game to another scene, or starts the running one again, through the add-on's scene
 * changer. change_scene first lets a paused game run on, then checks that there is a tree, a
 * machine and a loaded changer, and passes on to restart or go_elsewhere. Each of these works out
 * its arguments and either makes a single call to "go" or ends in refuse, which warns and sends
 * failed_event. The settings are only read along the way, never written.
 */
#include "kind/kind.hpp"
#include "toolbox/gameplay/file_places.hpp"
#include "toolbox/nodes/pause.hpp"

#include <godot_cpp/classes/packed_scene.hpp>
#include <godot_cpp/classes/resource_loader.hpp>
#include <godot_cpp/variant/callable_method_pointer.hpp>

using namespace godot;

// These index the warnings in _warn_scene, so the two must keep the same order, with
// NO_SCENE_THERE last.
enum { NOT_FROM_A_FILE, NONE_PICKED, NONE_IN_VARIABLE, NO_SCENE_THERE };

class TWChangeSceneAction : public TWMachineAction {
	TW_KIND(TWChangeSceneAction, TWMachineAction,
			"Go to another scene, to start the game from a menu or load the next level, or start the running scene again. The screen can fade across, and a loading screen can be shown meanwhile.")

	TW_ENUM(GoTo, ANOTHER_SCENE, RELOAD_CURRENT_SCENE)

	GoTo go_to = ANOTHER_SCENE;
	// Three settings can name the scene to go to. path_variable wins when it is set, then scene,
	// and scene_path counts only when both of those are empty.
	Ref<PackedScene> scene;
	String scene_path;
	StringName path_variable;
	StringName arrive_at;
	StringName arrive_at_variable;
	bool put_globals_back = true;
	TypedArray<StringName> keep_as_they_are;
	StringName failed_event = "LoadFailed";
	bool resume_first = true;
	double fade_seconds = 0.0;
	Color fade_colour = Color(0, 0, 0, 1);
	Ref<PackedScene> loading_screen;
	StringName store_progress_in = "loading";

	String summary_default() const override {
		String tail = fade_seconds > 0 ? vformat(", fading over %s s", number(fade_seconds)) : String();
		// Square brackets mark a name that is read from a variable. The variable wins over the
		// typed-in spot here, just as it does in text_or_variable.
		const String spot = arrive_at_variable.is_empty() ? String(arrive_at) : vformat("[%s]", arrive_at_variable);
		if (go_to == ANOTHER_SCENE && !spot.is_empty()) {
			// The fade text is already in tail and goes behind the spot, so the line reads as
			// arrival first and fade second. A restart never gets a spot, since restart passes
			// none on.
			tail = vformat(", arriving at %s%s", spot, tail);
		}
		if (go_to == RELOAD_CURRENT_SCENE) {
			return "Start this scene again" + tail;
		}
		if (!path_variable.is_empty()) {
			return vformat("Go to [%s]%s", path_variable, tail);
		}
		// A picked Scene shows its file name with the extension, such as level_2.tscn, while a
		// Scene Path shows only level_2.
		return vformat("Go to %s%s",
				scene.is_valid() ? scene->get_path().get_file() : path_of_picked(scene_path).get_file().get_basename(),
				tail);
	}
	bool begins_anew(TWMachineBase *) const override { return true; }
	TypedArray<StringName> optional_names_default() const override { return Array::make(StringName("arrive_at")); }

	TW_BOUND(void, _warn_scene, TWMachineBase *m, int32_t which, const String &path) const {
		static constexpr Warning warnings[] = {
			"Change Scene: the scene running now was not opened from a file, so it cannot be started again.",
			"Change Scene on {machine}: no scene is picked to go to, so it stays where it is. Pick one in its Scene setting.",
			"Change Scene on {machine}: no scene is picked to go to, so it stays where it is. It reads the scene from {variable}, so give that a scene (a Level Exit's is Goes To, in its Inspector).",
			"Change Scene on {machine}: there is no scene at \"{path}\".",
		};
		// 0 to 2 are used as they are. Anything else, be it 3 or -1, becomes NO_SCENE_THERE, so
		// the table is not read outside its four entries.
		report_warning(warnings, which >= 0 && which < NO_SCENE_THERE ? which : NO_SCENE_THERE, m,
				{ { "variable", path_variable }, { "path", path } });
	}
};

// Only the NO_SCENE_THERE text uses the path, so the other causes leave it out.
static void refuse(Work<TWChangeSceneAction> &work, int32_t cause, const String &path = String()) {
	TW_CALL(work, _warn_scene, work.machine, cause, path);
	work.send(work->failed_event);
}

static bool is_scene_file(const String &path) {
	ResourceLoader *loader = ResourceLoader::get_singleton();
	// The extension is put in small letters first, so LEVEL.TSCN is looked up as tscn. A file that
	// exists but is of another kind, such as a picture, is turned down here without being loaded.
	return loader->get_recognized_extensions_for_type("PackedScene").has(path.get_extension().to_lower()) &&
			loader->exists(path);
}

static String text_or_variable(
		const Work<TWChangeSceneAction> &work, const String &typed_in, const StringName &variable) {
	return variable.is_empty() ? typed_in : text_of(work.variable(variable, typed_in));
}

static void restart(Work<TWChangeSceneAction> &work, SceneTree *tree) {
	const Node *running = tree->get_current_scene();
	const String path = running ? running->get_scene_file_path() : String();
	// This covers both having no current scene and having one that was built by code, which has no
	// file to load again.
	if (path.is_empty()) {
		return refuse(work, NOT_FROM_A_FILE);
	}
	// Arrays are shared when passed on, so the list is copied to keep it as it is now, whatever
	// happens to the setting before the call comes.
	const Callable restarted = work->put_globals_back
			? callable_mp_static(&TWMachine::put_globals_back).bind(work->keep_as_they_are.duplicate())
			: Callable();
	// A restart goes by path alone, with no loading screen, progress variable or spot. The true
	// tells it apart from go_elsewhere, which passes false.
	addon::scene_changer.call(TW_NAME("go"), tree, path, Variant(), work->fade_seconds, work->fade_colour, Variant(),
			StringName(), StringName(), true, work.machine, restarted);
}

static void go_elsewhere(Work<TWChangeSceneAction> &work, SceneTree *tree) {
	String path;
	// An empty path after this branch means that the scene itself is passed on below. That is so
	// without a loading screen, and also for a scene that has no path of its own.
	if (work->scene.is_valid() && work->path_variable.is_empty()) {
		// Only what has a path can be loaded in the background.
		path = work->loading_screen.is_valid() ? work->scene->get_path() : String();
	} else {
		path = path_of_picked(text_or_variable(work, work->scene_path, work->path_variable));
		if (path.is_empty()) {
			// The cause depends on where the path should have come from, so that the warning
			// points at the Scene setting or at the variable.
			return refuse(work, work->path_variable.is_empty() ? NONE_PICKED : NONE_IN_VARIABLE);
		}
		if (!is_scene_file(path)) {
			return refuse(work, NO_SCENE_THERE, path);
		}
	}
	const StringName spot = text_or_variable(work, work->arrive_at, work->arrive_at_variable);
	addon::scene_changer.call(TW_NAME("go"), tree, path, path.is_empty() ? Variant(work->scene) : Variant(),
			work->fade_seconds, work->fade_colour, work->loading_screen, work->store_progress_in, spot, false,
			work.machine, Callable());
}

static void change_scene(Work<TWChangeSceneAction> &work) {
	SceneTree *tree = work.tree();
	// This comes before anything is checked, so the game runs again even when the change is then
	// refused.
	if (tree && work->resume_first) {
		Pause::get().resume(tree);
	}
	// Checked after resuming, because nodes are told of their new process modes there and their
	// scripts may have ended the machine. This way out sends the event without a warning.
	if (!tree || !work.machine_exists() || !addon::scene_changer.loaded()) {
		work.send(work->failed_event);
	} else if (work->go_to == TWChangeSceneAction::RELOAD_CURRENT_SCENE) {
		restart(work, tree);
	} else {
		go_elsewhere(work, tree);
	}
}

TW_DESCRIBE(TWChangeSceneAction) {
	kind.finishes_and_does<change_scene>();

	const auto leaves = [](const self_type &action) { return action.go_to == ANOTHER_SCENE; };
	const auto names_the_scene = [](const self_type &action) {
		return action.go_to == ANOTHER_SCENE && action.path_variable.is_empty();
	};

	TW_SETTING(go_to, "Go to another scene, or start the one that is running again.");
	TW_SETTING(scene, "The scene to go to.").shown_when(names_the_scene);
	TW_SETTING(scene_path, "The scene by its path, in place of Scene. Use this for two scenes that lead to each other.")
			.hint(PROPERTY_HINT_FILE, "*.tscn")
			.shown_when(names_the_scene);
	TW_SETTING(path_variable, "Read the scene's path from this variable instead.").shown_when(leaves);
	TW_SETTING(arrive_at,
			"The name of a node in the new scene, such as a marker, where the player is stood. Empty leaves the player where the scene has it.")
			.shown_when(leaves);
	TW_SETTING(arrive_at_variable, "Read the name of that spot from this variable instead.").shown_when(leaves);
	TW_SETTING(put_globals_back,
			"Put the global variables back to what they were when the scene began, so that coins picked up since are lost.")
			.hidden_for<&self_type::go_to, ANOTHER_SCENE>();
	TW_SETTING(keep_as_they_are, "Global variables that are not put back, such as the lives left.")
			.shown_when(
					[](const self_type &action) { return action.go_to != ANOTHER_SCENE && action.put_globals_back; });
	TW_SETTING(failed_event, "Sent when there is no such scene to go to.");
	TW_SETTING(resume_first, "Let a paused game run again first, so that the new scene doesn't start frozen.");
	TW_SETTING(fade_seconds,
			"Real seconds that the screen takes to fade out, and again to fade in. 0 cuts straight across.")
			.seconds();
	// A fade time that is not typed in can't be judged by its number here, so the colour stays on
	// show for it.
	TW_SETTING(fade_colour, "The colour that the screen fades to.").shown_when([](const self_type &action) {
		return action.fade_seconds > 0 || !action.is_typed_in("fade_seconds");
	});
	TW_SETTING(loading_screen,
			"A scene shown while the next one loads in the background. Empty keeps the old scene on the screen.")
			.shown_when(leaves);
	TW_SETTING(store_progress_in,
			"The global variable that gets how far the loading has come, from 0 to 1, for a bar on the loading screen.")
			.shown_when([](const self_type &action) {
				return action.go_to == ANOTHER_SCENE && action.loading_screen.is_valid();
			});
}
