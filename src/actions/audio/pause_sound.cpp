/*
 * Pauses, resumes or toggles the music, one player or every sound player at Self, in one run.
 * pause_sound() branches on what. The music goes through the add-on's script, which is asked
 * whether it is paused and then told what to be, while players go to pause_by_mode() one at a
 * time.
 */
#include "players.hpp"

#include "base/node_paths.hpp"

using namespace godot;

// Indexes into the warnings of _warn_pause, in the same order.
enum { NO_MUSIC, NO_PLAYER };

class TWPauseSoundAction : public ActionWithoutUpdates {
	TW_KIND(TWPauseSoundAction, TWMachineAction,
			"Hold a sound still and let it go on again, such as the music while a pause menu is up or an engine noise while a car is stopped. A held sound picks up from where it was.")

	TW_ENUM(What, THE_MUSIC, A_PLAYER, EVERY_SOUND_AT_SELF)
	TW_ENUM(Mode, PAUSE, RESUME, TOGGLE)

	What what = THE_MUSIC;
	NodePath player_path;
	Mode mode = PAUSE;

	String verb() const { return mode == PAUSE ? "Pause" : mode == RESUME ? "Resume" : "Pause or resume"; }

	String summary_default() const override {
		if (what == A_PLAYER) {
			return vformat("%s %s", verb(), name_in_line(player_path, "a sound"));
		}
		return vformat(what == THE_MUSIC ? "%s the music" : "%s every sound at Self", verb());
	}

	TW_WARNING(_warn_pause, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Pause Sound on {machine}: no music is playing, so there is nothing to {verb}. Play Music starts some.",
			{ "Pause Sound on {machine}: {path} is not a sound player.", Told::EVERY_TIME },
		};
		// Lower case because the verb falls mid-sentence: Toggle gives "nothing to pause or
		// resume".
		report_warning(
				warnings, which, m, index, { { "verb", verb().to_lower() }, { "path", path_in_words(player_path) } });
	}
};

static void pause_music(Work<TWPauseSoundAction> &work) {
	if (!music_node_of(work.machine)) {
		TW_WARN(work, _warn_pause, NO_MUSIC);
	}
	if (SceneTree *tree = work.tree()) {
		const bool is_paused = as_truth(addon::music.call(TW_NAME("is_paused"), tree));
		addon::music.call(TW_NAME("pause"), tree, wanted_by_mode(work->mode, is_paused));
	}
}

static void pause_sound(Work<TWPauseSoundAction> &work) {
	// The mode is captured by value, and the same function serves the single player and the walk
	// over all of them.
	const auto pause = [mode = work->mode](Node *player) { pause_by_mode(mode, player); };
	switch (work->what) {
		case TWPauseSoundAction::THE_MUSIC:
			return pause_music(work);
		case TWPauseSoundAction::A_PLAYER:
			if (Node *player = sound_player_at(work.machine, work->player_path)) {
				return pause(player);
			}
			return TW_WARN(work, _warn_pause, NO_PLAYER);
		case TWPauseSoundAction::EVERY_SOUND_AT_SELF:
			// Toggle is not decided once for the group. Each player goes to pause_by_mode() by
			// itself, so with one playing and one paused the two can swap.
			return each_sound_player(self_of(work.machine), pause);
	}
}

TW_DESCRIBE(TWPauseSoundAction) {
	kind.does_once<pause_sound>();

	TW_SETTING(what, "What to hold still.");
	TW_SETTING(player_path, "The sound player, for A Player.").shown_for<&self_type::what, A_PLAYER>();
	TW_SETTING(mode, "Pause it, Resume it, or Toggle between the two.");
}
