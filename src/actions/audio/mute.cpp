/*
 * Mutes, unmutes or toggles a bus, a single player or the music, in one run. mute() picks the
 * branch from what: a bus is muted on the AudioServer, the music through the add-on's script, and
 * a player is paused rather than turned down. No earlier state is stored here, so for a bus and
 * the music Toggle works from what they report at that moment.
 */
#include "buses.hpp"
#include "players.hpp"

#include <godot_cpp/classes/audio_server.hpp>

using namespace godot;

// Indexes into the warnings of _warn_mute, so the order has to match.
enum { NO_BUS, NO_PLAYER };

class TWMuteAction : public ActionWithoutUpdates {
	TW_KIND(TWMuteAction, TWMachineAction,
			"Silence a mixer bus, one sound player, or the music, and let it be heard again. This is the Mute box in an Options menu. Muting a bus leaves every volume as it was, and unmuting brings everything back where it stood, with no level to remember.")

	TW_ENUM(What, A_BUS, A_PLAYER, THE_MUSIC)
	TW_ENUM(Mode, MUTE, UNMUTE, TOGGLE)

	What what = A_BUS;
	StringName bus = "Master";
	NodePath player_path;
	// Its values stand in the same order as Pause, Resume and Toggle in Pause Sound, and both
	// actions hand theirs to wanted_by_mode() and pause_by_mode().
	Mode mode = MUTE;

	String summary_default() const override {
		const char *verb = mode == MUTE ? "Mute" : mode == UNMUTE ? "Unmute" : "Mute or unmute";
		if (what == THE_MUSIC) {
			return vformat("%s the music", verb);
		}
		return vformat("%s %s", verb, what == A_PLAYER ? name_in_line(player_path, "a sound") : String(bus));
	}

	TW_WARNING(_warn_mute, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Mute on {machine}: there is no mixer bus called {bus}. The buses are set up in Godot's Audio tab.",
			"Mute on {machine}: {path} is not a sound player. Pick an AudioStreamPlayer under Player.",
		};
		report_warning(warnings, which, m, index, { { "bus", bus }, { "path", name_in_line(player_path, "nothing") } });
	}
};

static void mute_bus(Work<TWMuteAction> &work) {
	// In a running game this adds Music, Effects or Voice if missing, so one of them can be muted
	// before anything has played on it.
	const int32_t bus = bus_index_of(work->bus);
	if (bus < 0) {
		return TW_WARN(work, _warn_mute, NO_BUS);
	}
	AudioServer *mixer = AudioServer::get_singleton();
	mixer->set_bus_mute(bus, wanted_by_mode(work->mode, mixer->is_bus_mute(bus)));
}

static void mute_music(Work<TWMuteAction> &work) {
	if (SceneTree *tree = work.tree()) {
		// The present state is read first because Toggle is worked out from it.
		const bool is_muted = as_truth(addon::music.call(TW_NAME("is_muted"), tree));
		addon::music.call(TW_NAME("set_muted"), tree, wanted_by_mode(work->mode, is_muted));
	}
}

static void mute(Work<TWMuteAction> &work) {
	switch (work->what) {
		case TWMuteAction::A_BUS:
			return mute_bus(work);
		case TWMuteAction::A_PLAYER:
			// A path that gives no sound player falls through to the warning.
			if (Node *player = sound_player_at(work.machine, work->player_path)) {
				return pause_by_mode(work->mode, player);
			}
			return TW_WARN(work, _warn_mute, NO_PLAYER);
		case TWMuteAction::THE_MUSIC:
			return mute_music(work);
	}
}

TW_DESCRIBE(TWMuteAction) {
	kind.does_once<mute>();

	TW_SETTING(what, "What to silence.");
	TW_SETTING(bus, "The mixer bus, for A Bus, from Godot's Audio tab.").shown_for<&self_type::what, A_BUS>();
	TW_SETTING(player_path,
			"The sound player, for A Player. Muting pauses it and leaves its volume alone, so it carries on from where it stopped when heard again.")
			.shown_for<&self_type::what, A_PLAYER>();
	TW_SETTING(mode, "Silence it, let it be heard, or swap between the two.");
}
