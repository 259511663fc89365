/*
 * Sets how fast a sound player or the music plays, with a random wobble around the chosen pitch.
 * change_pitch() rolls and limits the pitch first, then hands it to the add-on's music or sets it
 * on the player it finds. Nothing is started or put back here: the pitch stays on the player, and
 * Play Sound leaves it as it is when it uses that player later.
 */
#include "players.hpp"

using namespace godot;

enum { NO_MUSIC, NO_PLAYER };

class TWSetPitchAction : public TWMachineAction {
	TW_KIND(TWSetPitchAction, TWMachineAction,
			"How fast a sound plays, and so how high it sounds. Think of an engine rising with speed, a voice slowed to a growl, or a pickup sound that goes up a step each time one is collected.")

	TW_ENUM(What, A_PLAYER, THE_MUSIC)

	What what = A_PLAYER;
	NodePath player_path;
	double pitch = 1;
	double wobble = 0;

	String summary_default() const override {
		// Pitch 1 with a wobble of 0.2 is shown as a range from 0.8 to 1.2.
		const String amount = wobble > 0
				? vformat(String::utf8("%s to %s×"), number(pitch - wobble), number(pitch + wobble))
				: vformat(String::utf8("%s×"), number(pitch));
		return vformat("%s pitch %s", what == THE_MUSIC ? String("Music") : name_in_line(player_path, "Sound"), amount);
	}

	TW_WARNING(_warn_pitch, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Set Pitch on {machine}: no music is playing, so there is no pitch to set. Play Music starts some.",
			"Set Pitch on {machine} found no sound player to set. It wants an AudioStreamPlayer, an AudioStreamPlayer2D or an AudioStreamPlayer3D, named or under the node this machine works on.",
		};
		report_warning(warnings, which, m, index);
	}
};

static void change_pitch(Work<TWSetPitchAction> &work) {
	// Rolled anew in each run. A wobble larger than the pitch can go below zero, and
	// playable_pitch() lifts that to 0.01.
	const double pitch = playable_pitch(wobbled(work->pitch, work->wobble));
	if (work->what == TWSetPitchAction::THE_MUSIC) {
		if (!music_node_of(work.machine)) {
			// Only a warning: the pitch is still passed on to the music below.
			TW_WARN(work, _warn_pitch, NO_MUSIC);
		}
		if (SceneTree *tree = work.tree()) {
			addon::music.call(TW_NAME("set_pitch"), tree, pitch);
		}
	} else if (Node *player = sound_player_for(work.machine, work->player_path)) {
		player->set(TW_NAME("pitch_scale"), pitch);
	} else {
		// A path that leads to something other than a sound player ends here too. Only an empty
		// path searches under Self.
		TW_WARN(work, _warn_pitch, NO_PLAYER);
	}
}

TW_DESCRIBE(TWSetPitchAction) {
	kind.does<change_pitch>();

	TW_SETTING(what, "What to set the pitch of.");
	TW_SETTING(player_path, "The sound player, for A Player. Leave empty for the first one under Self.")
			.shown_for<&self_type::what, A_PLAYER>();
	TW_SETTING(pitch,
			"How fast it plays, as a multiple of its recorded speed. 1 leaves it unchanged, 2 is an octave up, and 0.5 an octave down.")
			.range("0.1,4.0,0.05");
	TW_SETTING(wobble,
			"Up to this much higher or lower each time this runs, for a sound that should not be identical twice.")
			.range("0.0,1.0,0.01");
}
