/*
 * Hands a track to the add-on's music script, which does the playing. play() stops short without a
 * track, looks up the bus, passes the settings over, and holds the machine back until the frame
 * ends if there is no music node yet. Fading, looping and the check for a track already playing
 * are left to that script, as nothing here does them.
 */
#include "buses.hpp"
#include "players.hpp"

using namespace godot;

// Indexes into the warnings of _warn_music, in the same order.
enum { NO_MUSIC, NO_BUS };

class TWPlayMusicAction : public ActionWithoutUpdates {
	TW_KIND(TWPlayMusicAction, TWMachineAction,
			"Play a music track. The music is kept outside the scene, so changing scene does not cut it off. It plays on while the game is paused, under the pause menu. One track plays at a time. Asking for the one already playing leaves it playing, so a state entered twice does not restart the music. Asking for a different one fades the old out as the new fades in.")

	Ref<AudioStream> music;
	double volume_db = 0;
	double fade_seconds = 0;
	bool loop = true;
	StringName bus = "Music";
	bool from_the_top = false;

	String summary_default() const override {
		return music.is_valid() ? vformat("Play %s", file_of(music)) : String("Pick some music to play");
	}

	TW_WARNING(_warn_music, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			{ "Play Music on {machine} has no music to play.", Told::EVERY_TIME },
			"Play Music on {missing}",
		};
		// The text from bus_missing() begins with the machine's name, so it completes "Play Music
		// on".
		report_warning(warnings, which, m, index, { { "missing", bus_missing(m, bus, "the music") } });
	}
};

static void play(Work<TWPlayMusicAction> &work) {
	if (work->music.is_null()) {
		return TW_WARN(work, _warn_music, NO_MUSIC);
	}
	// A missing bus only warns, and the music still plays. The lookup also makes Music in a
	// running game that lacks it, which has to come before the script is told to use it. An empty
	// name skips the check.
	if (!is_empty(work->bus) && bus_index_of(work->bus) < 0) {
		TW_WARN(work, _warn_music, NO_BUS);
	}
	if (SceneTree *tree = work.tree()) {
		addon::music.call(TW_NAME("play"), tree, work->music, work->volume_db, work->fade_seconds, work->bus,
				work->loop, work->from_the_top);
		// Until the first scene stands its player has to wait, and so do those who turn it down or up.
		if (!music_node_of(work.machine)) {
			work.machine->hold_back_until_frame_ends();
		}
	}
}

TW_DESCRIBE(TWPlayMusicAction) {
	kind.does_once<play>();

	TW_SETTING(music, "The music to play.");
	// At -6 the amplitude is about half, since 10^(-6/20) is roughly 0.5.
	TW_SETTING(volume_db, "Loudness, in decibels. Zero is the track's own level, and -6 is noticeably quieter.")
			.range("-40.0,12.0,0.5");
	TW_SETTING(
			fade_seconds, "Seconds to fade in over, and to fade the track before it out over. Zero starts it at once.")
			.seconds();
	TW_SETTING(loop, "Play it again from its end, for ever. Off lets it finish and stop.");
	TW_SETTING(bus,
			"The mixer bus it plays through. Music, as it starts, is the bus an Options menu's music volume turns up and down, and is made for you when the Audio tab has none.");
	TW_SETTING(from_the_top, "Start it again from the beginning even when this very track is already playing.");
}
