/*
 * Picks one of several sounds, varies its loudness and pitch, and plays it. play() runs on entry:
 * pick() draws the sound and play_through() starts it, on the given player or a temporary one.
 * Then the action finishes, or waits for finish_when_ended() on the updates, and end_loop() runs
 * on exit. The last pick is kept as metadata on the machine, under a key that pick() and
 * last_played_on() both get from last_sound_of().
 */
#include "playing.hpp"

#include "base/dice.hpp"

using namespace godot;

// Indexes into the warnings of _warn_random, in the same order.
enum { NO_SOUNDS, NEVER_ENDS };

// Each machine remembers what each action played last, beyond the state.
static StringName last_sound_of(const Object *action) {
	// The action's id is part of the key, so two of these actions on one machine don't share a
	// memory. An id of 255 ends the key in ff.
	return "tarnwick_last_sound_" + String::num_uint64(action->get_instance_id(), 16);
}

class TWPlayRandomSoundAction : public ActionThatEnds {
	TW_KIND(TWPlayRandomSoundAction, TWMachineAction,
			"Play one of several sounds, picked at random, such as four footsteps, three grunts or a handful of impacts. One sound played over and over makes a game sound cheap. The loudness and the pitch can wander a little each time as well, so even repeats of one sound are not identical.")

	TypedArray<AudioStream> sounds;
	NodePath player_path;
	double volume_db = 0;
	double volume_wobble = 0;
	double pitch = 1;
	double pitch_wobble = 0;
	bool never_twice = true;
	bool wait_for_end = false;
	StringName bus = "Effects";

	// Without the places that were left empty.
	LocalVector<AudioStream *> candidates() const {
		// The pointers are borrowed from sounds and own nothing, so they hold only while something
		// else, such as that array, keeps the streams.
		LocalVector<AudioStream *> found;
		for (int64_t i = 0; i < sounds.size(); i++) {
			if (AudioStream *sound = Object::cast_to<AudioStream>(object_in(sounds[i]))) {
				found.push_back(sound);
			}
		}
		return found;
	}

	String summary_default() const override {
		const int64_t count = candidates().size();
		return count > 0 ? vformat("Play one of %d sounds", count) : String("Pick some sounds to choose between");
	}
	bool finishes_as_it_starts_default() const override { return !wait_for_end && is_typed_in("wait_for_end"); }

	TW_BOUND(Ref<AudioStream>, last_played_on, TWMachineBase *m) const {
		// The default is false rather than null because get_meta() reports an error for a missing
		// entry when its default is null.
		return Ref<AudioStream>(
				m ? Object::cast_to<AudioStream>(object_in(m->get_meta(last_sound_of(this), false))) : nullptr);
	}

	TW_WARNING(_warn_random, TWMachineBase *m, int32_t index, int32_t which, const Ref<AudioStream> &sound) {
		static constexpr Warning warnings[] = {
			{ "Play Random Sound on {machine} has no sounds to choose from.", Told::EVERY_TIME },
			"Play Random Sound on {machine}: {sound} loops, so it never ends and Wait For End would wait for ever. It plays on, and the action does not wait. Untick Wait For End, or use sounds that do not loop.",
		};
		report_warning(warnings, which, m, index, { { "sound", name_or(file_of(sound), "the sound picked") } });
	}
};

static AudioStream *pick(Work<TWPlayRandomSoundAction> &work) {
	const LocalVector<AudioStream *> candidates = work->candidates();
	// With one candidate there is nothing to draw, and nothing is remembered either.
	if (candidates.size() < 2) {
		return candidates.is_empty() ? nullptr : candidates[0];
	}
	const StringName key = last_sound_of(work.holder);
	const Object *avoided = work->never_twice ? object_in(work.machine->get_meta(key, false)) : nullptr;
	// The list may hold nothing but the same sound several times.
	int32_t draws_left = 9;
	AudioStream *picked;
	do {
		// The remainder keeps the index in range: a roll of 4 from four candidates becomes 0.
		picked = candidates[int64_t(roll_for_show(0, candidates.size())) % candidates.size()];
	} while (picked == avoided && --draws_left > 0);
	// Stored even with never_twice off, so last_played_on() can still answer.
	work.machine->set_meta(key, picked);
	return picked;
}

static void play(Work<TWPlayRandomSoundAction> &work) {
	const Ref<AudioStream> picked(pick(work));
	if (picked.is_null()) {
		return TW_GIVE_UP(work, _warn_random, NO_SOUNDS, picked);
	}
	const bool waits = work->wait_for_end;
	// playable_pitch() comes after the wobble because the ranges below let a pitch of 0.1 drop by
	// as much as 1.0, to -0.9.
	const Sound sound = { picked, wobbled(work->volume_db, work->volume_wobble),
		playable_pitch(wobbled(work->pitch, work->pitch_wobble)), work->bus };
	play_through(work.machine, work.memory(), work->player_path, sound, "Play Random Sound");
	if (!waits) {
		work.finish();
	} else if (sound_loops(picked)) {
		// The sound has already been started, so giving up ends only the wait.
		TW_GIVE_UP(work, _warn_random, NEVER_ENDS, picked);
	}
}

TW_DESCRIBE(TWPlayRandomSoundAction) {
	kind.enter<play>();
	kind.update<finish_when_ended>();
	kind.exit<end_loop>();

	TW_SETTING(sounds, "The sounds to choose between.");
	TW_SETTING(player_path,
			"A player to use. Leave empty for a temporary 2D or 3D one at Self, removed when the sound ends.");
	TW_SETTING(volume_db, "Loudness, in decibels. Zero is the sound's own level.").range("-40.0,12.0,0.5");
	TW_SETTING(volume_wobble,
			"Up to this much louder or quieter each time, in decibels. Zero plays every one at the same level.")
			.range("0.0,12.0,0.5");
	TW_SETTING(pitch, "How fast it plays, as a multiple of its normal speed. 1 is its own pitch.")
			.range("0.1,4.0,0.05");
	TW_SETTING(pitch_wobble,
			"Up to this much higher or lower each time. 0.1, a tenth either way, is plenty for footsteps.")
			.range("0.0,1.0,0.01");
	TW_SETTING(never_twice, "Never play the same one twice in a row, while there is more than one to choose from.");
	TW_SETTING(wait_for_end, "Finish only when the sound ends.");
	TW_SETTING(bus,
			"The mixer bus a temporary player plays through. Effects, as it starts, is the bus an Options menu's effects volume turns up and down, and is made for you when the Audio tab has none. A player pointed at above keeps its own.")
			.shown_when([](const self_type &action) { return action.player_path.is_empty(); });
}
