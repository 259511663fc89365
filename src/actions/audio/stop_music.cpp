/*
 * Hands the scene tree and the fade time to addon::music, so the action itself needs no record of
 * which player carries the music or who started it.
 */
#include "kind/kind.hpp"

using namespace godot;

class TWStopMusicAction : public ActionWithoutUpdates {
	TW_KIND(TWStopMusicAction, TWMachineAction,
			"Stop the music, or fade it out. Whatever Play Music started, wherever it was started, this ends.")

	double fade_seconds = 1;

	String summary_default() const override {
		return fade_seconds > 0 ? vformat("Fade the music out over %s s", number(fade_seconds))
								: String("Stop the music");
	}
};

static void stop(Work<TWStopMusicAction> &work) {
	// Outside the scene tree the action does nothing.
	if (SceneTree *tree = work.tree()) {
		addon::music.call(TW_NAME("stop"), tree, work->fade_seconds);
	}
}

TW_DESCRIBE(TWStopMusicAction) {
	kind.does_once<stop>();

	TW_SETTING(fade_seconds, "Seconds to fade out over. Zero stops it at once.").seconds();
}
