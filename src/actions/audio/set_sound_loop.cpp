/*
 * Switches looping on or off for the sound one player holds, without changing the resource that
 * other players may share. set_looping finds the player, checks that its stream has a loop
 * setting, and stops early when the stream already loops as asked. A stream not yet marked as this
 * player's own is duplicated, marked and changed, then put on the player by carry_on_with, which
 * resumes at the old position. On a later run the mark lets that same copy be changed in place, so
 * playback isn't interrupted.
 */
#include "players.hpp"

#include "toolbox/nodes/marks.hpp"

using namespace godot;

enum { NO_MUSIC, NONE_AT_SELF, NO_PLAYER, NO_SOUND, CANNOT_LOOP };

// An Object's get gives nil for a property it doesn't have, so streams are told apart by the
// settings they offer, not by class. The sound must not be null.
static bool has_setting(const Ref<AudioStream> &sound, const StringName &name) {
	return sound->get(name).get_type() != Variant::NIL;
}

class TWSetSoundLoopAction : public ActionThatEnds {
	TW_KIND(TWSetSoundLoopAction, TWMachineAction,
			"Make a sound or the music loop, or stop it looping, even while it plays. Think of an engine hum that keeps going while the car drives, or an alarm that rings until it is switched off, then plays to its end and stops. A tune can loop in the shop and play out once when the player leaves. Looping belongs to the sound file, and every player using that file shares it, so the player is given its own copy of the sound to change. The file and every other player using it are left as they were. A sound that is playing carries on from where it was.")

	TW_ENUM(What, A_PLAYER, THE_MUSIC)

	What what = A_PLAYER;
	NodePath player_path;
	bool loop = true;

	String summary_default() const override {
		return vformat(loop ? "Loop %s" : "Stop %s looping",
				what == THE_MUSIC ? String("the music") : name_in_line(player_path, "the sound"));
	}

	// Either setting will do: loop_sound writes loop where it exists and falls back to loop_mode,
	// so a stream that passes here has one of the two to write.
	TW_BOUND(static bool, can_loop, const Ref<AudioStream> &sound) {
		return sound.is_valid() && (has_setting(sound, TW_NAME("loop")) || has_setting(sound, TW_NAME("loop_mode")));
	}

	TW_WARNING(_warn_loop, TWMachineBase *m, int32_t index, int32_t which, Node *player) {
		static constexpr Warning warnings[] = {
			"Set Sound Loop on {machine}: no music is playing, so there is nothing to loop. Play Music starts some, and has a Loop setting of its own.",
			"Set Sound Loop on {machine}: there is no sound player under Self to loop. Pick an AudioStreamPlayer under Player.",
			"Set Sound Loop on {machine}: {path} is not a sound player. Pick an AudioStreamPlayer under Player.",
			"Set Sound Loop on {machine}: {player} has no sound to loop. Give it a Stream, or play one on it with Play Sound first.",
			"Set Sound Loop on {machine}: {player}'s sound is {class}, which cannot be told to loop. A WAV, Ogg Vorbis or MP3 sound can.",
		};
		const Ref<AudioStream> sound = player ? player->get(TW_NAME("stream")) : Variant();
		// NO_SOUND is reported only when there is a player to name, and CANNOT_LOOP only when
		// there is a sound whose class can be given. The other cases pass straight through.
		if ((which != NO_SOUND || player) && (which != CANNOT_LOOP || sound.is_valid())) {
			report_warning(warnings, which, m, index,
					{ { "path", name_in_line(player_path) }, { "player", player },
							{ "class", sound.is_valid() ? sound->get_class() : String() } });
		}
	}
};

static void loop_sound(const Ref<AudioStream> &sound, bool on) {
	if (has_setting(sound, TW_NAME("loop"))) {
		return sound->set(TW_NAME("loop"), on);
	}
	// A WAV loops up to a sample, which is its first unless it was imported with a loop.
	if (on && has_setting(sound, TW_NAME("loop_end")) && whole_part(sound->get(TW_NAME("loop_end"))) <= 0) {
		// Seconds times samples per second gives the end in samples: 2.5 s at 44100 Hz ends the
		// loop at 110250. An end above zero is kept.
		sound->set(TW_NAME("loop_end"), to_whole(as_number(sound->get(TW_NAME("mix_rate"))) * sound->get_length()));
	}
	// In AudioStreamWAV 1 is a forward loop and 0 is none, so a ping-pong loop switched off and on
	// again comes back as a forward one.
	sound->set(TW_NAME("loop_mode"), on ? 1 : 0);
}

// A player that is given a sound stops.
static void carry_on_with(Node *player, const Ref<AudioStream> &sound) {
	// All three are read before the stream changes, because the change stops the player. A held
	// player counts as under way even if it doesn't report playing, so it is started again and
	// then gets its held state back.
	const bool held = is_held(player);
	const bool is_under_way = held || as_truth(player->get(TW_NAME("playing")));
	const Variant position = player->call(TW_NAME("get_playback_position"));
	player->set(TW_NAME("stream"), sound);
	if (is_under_way) {
		player->call(TW_NAME("play"), position);
		hold_paused(player, held);
	}
}

static void set_looping(Work<TWSetSoundLoopAction> &work) {
	const bool is_music = work->what == TWSetSoundLoopAction::THE_MUSIC;
	Node *player = is_music ? music_node_of(work.machine) : sound_player_for(work.machine, work->player_path);
	if (!player) {
		return TW_WARN(work, _warn_loop,
				is_music							   ? NO_MUSIC
						: work->player_path.is_empty() ? NONE_AT_SELF
													   : NO_PLAYER,
				player);
	}
	const Ref<AudioStream> sound = player->get(TW_NAME("stream"));
	if (!TWSetSoundLoopAction::can_loop(sound)) {
		return TW_WARN(work, _warn_loop, sound.is_null() ? NO_SOUND : CANNOT_LOOP, player);
	}
	// Leaving here also spares the player a copy and a restart when nothing would change.
	if (sound_loops(sound) == work->loop) {
		return;
	}
	// The mark is looked up for this player and this very stream object together, so having marked
	// an earlier copy says nothing about another stream.
	if (is_marked_for(player, sound.ptr(), TW_NAME("_tarnwick_own_loop"))) {
		return loop_sound(sound, work->loop);
	}
	const Ref<AudioStream> copy = sound->duplicate();
	ERR_FAIL_COND(copy.is_null());
	mark_for(player, copy.ptr(), TW_NAME("_tarnwick_own_loop"));
	// Whoever asks which sound this is goes by its file.
	copy->set_path_cache(sound->get_path());
	// The copy gets its setting before the player gets the copy, so playback resumes with the
	// looping already right.
	loop_sound(copy, work->loop);
	carry_on_with(player, copy);
}

TW_DESCRIBE(TWSetSoundLoopAction) {
	kind.does_once<set_looping>();

	TW_SETTING(what, "What to set looping on.");
	TW_SETTING(player_path, "The sound player, for A Player. Leave empty for the first one under Self.")
			.shown_for<&self_type::what, A_PLAYER>();
	TW_SETTING(loop,
			"On, the sound starts again from the beginning each time it reaches its end. Off, it plays to its end and stops.");
}
