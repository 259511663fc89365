/*
 * Looks up the camera in use and stores it in a variable, once each time the action runs. The
 * variable's present type is checked before anything is written, so a number or a text in it is
 * kept and a warning is given instead. Finding no camera also warns, but still goes on to the
 * store, which then clears the variable.
 */
#include "camera_in_use.hpp"

#include "kind/kind.hpp"

using namespace godot;

// Each value picks the message at the same place in the warnings array, so the two have to keep
// the same order.
enum { NO_VARIABLE, NO_CAMERA, HOLDS_NO_NODE };

class TWGetCurrentCameraAction : public TWMachineAction {
	TW_KIND(TWGetCurrentCameraAction, TWMachineAction,
			"Put the camera the game is being seen through right now into a Node variable. Then you can shake or zoom whichever camera is in use, put a cutscene camera back to the one that was in use before, or aim from the view the player has. Works with a Camera2D and a Camera3D. In a 2D game it is the Camera2D in use, in a 3D game the Camera3D. Where there is only the other kind, it is that one. With no camera at all the variable is left empty and a warning says no camera is showing the game.")

	StringName store_in = "camera";

	String summary_default() const override {
		return store_in.is_empty() ? String("Get the camera in use (pick a variable)")
								   : vformat("%s = the camera in use", store_in);
	}

	TW_WARNING(_warn_get_camera, TWMachineBase *m, int32_t index, int32_t which, const Variant &now) {
		static constexpr Warning warnings[] = {
			"Get Current Camera on {machine} has no variable to put the camera in. Pick one under Store In.",
			"Get Current Camera on {machine}: no camera is showing the game, so {variable} was left empty. Add a Camera2D or Camera3D, or Switch Camera to one.",
			"Get Current Camera on {machine}: {variable} holds {held}, and a camera is a Node, so it was not changed. Store it in a Node variable.",
		};
		report_warning(warnings, which, m, index, { { "variable", store_in }, { "held", kind_in_words(now) } });
	}
};

static void get_camera(Work<TWGetCurrentCameraAction> &work) {
	if (is_empty(work->store_in)) {
		return TW_WARN(work, _warn_get_camera, NO_VARIABLE);
	}
	Node *camera = camera_in_use(work);
	if (!camera) {
		// Doesn't return, so that a camera stored earlier is replaced by an empty value and not
		// taken for the current one.
		TW_WARN(work, _warn_get_camera, NO_CAMERA);
	}
	const Variant::Type held = work.type_of(work->store_in);
	// An unset variable counts as NIL and may be filled. An object of whatever class is accepted
	// and replaced.
	if (held != Variant::NIL && held != Variant::OBJECT) {
		return TW_WARN(work, _warn_get_camera, HOLDS_NO_NODE, work.variable(work->store_in));
	}
	work.store(work->store_in, camera ? Variant(camera) : Variant());
}

TW_DESCRIBE(TWGetCurrentCameraAction) {
	kind.does<get_camera>();

	TW_SETTING(store_in, "The Node variable the camera in use goes into.");
}
