/*
 * Starts a sound on the player a path points at, or on a temporary one made at Self, and waits for
 * its end if told to. On entry play() picks one of three ways to start, and the slot's memory is
 * told which player it is and whether it has started. finish_when_ended() reads that record on
 * updates to see when the wait is over, and end_loop() reads it on exit to stop a looping sound on
 * a temporary player. The static methods offer the same helpers to scripts.
 */
#include "buses.hpp"
#include "playing.hpp"

using namespace godot;

// The first two are also places in warnings[], so they must stay first and in this order. The
// other two lead to warnings that are shared with play_through().
enum { NO_SOUND, NEVER_ENDS, NO_PLAYER, NO_BUS };

class TWPlaySoundAction : public ActionThatEnds {
	TW_KIND(TWPlaySoundAction, TWMachineAction,
			"Play a sound at the node the Machine works on, or through a player you point at.")

	Ref<AudioStream> stream;
	NodePath player_path;
	double volume_db = 0;
	bool wait_for_end = false;
	StringName bus = "Effects";

	String summary_default() const override {
		if (stream.is_null() && !player_path.is_empty()) {
			return vformat("Play %s's own sound", name_in_line(player_path));
		}
		return vformat(
				"Play %s%s", stream.is_valid() ? file_of(stream) : String("(no sound)"), on_in_line(player_path));
	}
	bool finishes_as_it_starts_default() const override { return !wait_for_end && is_typed_in("wait_for_end"); }

	TW_WARNING(_warn_sound, TWMachineBase *m, int32_t index, int32_t which, bool found) {
		static constexpr Warning warnings[] = {
			"Play Sound on {machine} has no sound to play. Give it a Sound, or point it at a player that holds one.",
			"Play Sound on {machine}: {sound} loops, so it never ends and Wait For End would wait for ever. It plays on, and the action does not wait. Untick Wait For End, or use a sound that does not loop.",
		};
		if (which == NO_PLAYER) {
			warn_of_player(m, "Play Sound", player_path, found);
		} else if (which == NO_BUS) {
			warn_of_bus(m, "Play Sound", bus);
		} else {
			report_warning(warnings, which, m, index, { { "sound", name_or(file_of(stream), "the sound") } });
		}
	}

	// For the add-on's scripts, which play sounds in the same way.
	TW_BOUND(static StringName, temporary) { return TW_NAME("tarnwick_temporary_player"); }
	// fade_out() sets these two names as metadata and end_fade() looks for them, so the words must
	// stay the same as in players.cpp.
	TW_BOUND(static StringName, fade) { return TW_NAME("tarnwick_fade"); }
	TW_BOUND(static StringName, fade_from) { return TW_NAME("tarnwick_fade_from"); }
	TW_BOUND(static double, keep_pitch) { return own_pitch; }
	static void play_through(TWMachineBase *m, Dictionary record, const NodePath &path, const Ref<AudioStream> &sound,
			double loudness, double pitch, const StringName &bus, const String &action_name) {
		// Without a path the sound goes to the machine's target or the machine itself, so with no
		// machine there is nowhere to play it.
		if (m) {
			godot::play_through(m, record, path, { sound, loudness, pitch, bus }, action_name);
		}
	}
	TW_BOUND(static String, bus_missing, TWMachineBase *m, const StringName &bus) { return godot::bus_missing(m, bus); }
	TW_BOUND(static bool, is_player, Node *node) { return is_sound_player(node); }
	TW_BOUND(static void, end_fade, Node *player) { godot::end_fade(player); }
	TW_BOUND(static bool, loops, const Ref<AudioStream> &sound) { return sound_loops(sound); }
};

static void play_on_a_temporary_player(Work<TWPlaySoundAction> &work, Sound sound) {
	if (!work->player_path.is_empty()) {
		TW_WARN(work, _warn_sound, NO_PLAYER, work.node(work->player_path) != nullptr);
	}
	// A bus that the mixer lacks is emptied after the warning. give_sound() then sets none, and
	// the new player stays on Master.
	if (!is_empty(sound.bus) && bus_index_of(sound.bus) < 0) {
		TW_WARN(work, _warn_sound, NO_BUS);
		sound.bus = StringName();
	}
	if (work.machine_exists()) {
		play_at_self(work.machine, sound, work.memory());
	}
}

static void play(Work<TWPlaySoundAction> &work) {
	const Sound sound = { work->stream, work->volume_db, own_pitch, work->bus };
	const bool waits = work->wait_for_end;
	Node *player = sound_player_at(work.machine, work->player_path);
	if (sound.stream.is_null()) {
		if (!player || holds_nothing(player->get(TW_NAME("stream")))) {
			return TW_GIVE_UP(work, _warn_sound, NO_SOUND);
		}
		// This way goes past give_sound(), so the player keeps its own volume, pitch and bus, and
		// volume_db has no say.
		play_own_sound(work.machine, player, work.memory());
	} else if (player) {
		// The player takes the new volume but keeps its bus, which play_on() leaves out, and its
		// pitch, because own_pitch is below zero.
		play_on(work.machine, player, sound, work.memory());
	} else {
		play_on_a_temporary_player(work, sound);
	}

	if (!waits) {
		work.finish();
	} else if (sound_loops(sound.stream)) {
		// The sound has already begun by now, so it is heard even though the action gives up
		// waiting for it.
		TW_GIVE_UP(work, _warn_sound, NEVER_ENDS);
	}
}

TW_DESCRIBE(TWPlaySoundAction) {
	kind.enter<play>();
	kind.update<finish_when_ended>();
	// A temporary player whose sound doesn't loop is left alone here. It plays on after the state
	// and frees itself when it finishes.
	kind.exit<end_loop>();

	TW_SETTING(stream,
			"The sound to play. Leave it empty to play the sound the player below already holds, at that player's own volume.");
	TW_SETTING(player_path,
			"A player to use. Leave empty for a temporary 2D or 3D player at Self. It is removed when the sound ends or is stopped. A looping sound on a temporary player stops when the state is left.");
	TW_SETTING(volume_db, "Loudness, in decibels. Zero is the sound's own level.").range("-40.0,12.0,0.5");
	TW_SETTING(wait_for_end, "Finish only when the sound ends.");
	TW_SETTING(bus,
			"The mixer bus a temporary player plays through. Effects, as it starts, is the bus an Options menu's effects volume turns up and down, and is made for you when the Audio tab has none. A player pointed at above keeps its own.")
			.shown_when([](const self_type &action) { return action.player_path.is_empty(); });

	TW_METHOD(play_through, "m", "record", "path", "sound", "loudness", "pitch", "bus", "action_name",
			DEFVAL(String("Play Sound")));
}
