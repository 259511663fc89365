/*
 * Sets the volume of a sound player, the music or a mixer bus, at once or eased over some seconds.
 * set_volume drops a target that is no number and sends the rest to ease_player or ease_bus. Both
 * take their target from wanted_volume_db and their easing from pace, and both first end an
 * earlier easing so that two don't fight over one volume. Players go through the property tween
 * helpers, while buses, which are not nodes, get a tween whose id is remembered by bus index.
 */
#include "buses.hpp"
#include "players.hpp"

#include "toolbox/nodes/claims.hpp"
#include "toolbox/nodes/property_tween.hpp"

#include <godot_cpp/classes/audio_server.hpp>

#include <unordered_map>

using namespace godot;

enum { NO_MUSIC, NO_BUS, NO_PLAYER };

class TWSetVolumeAction : public ActionWithoutUpdates {
	TW_KIND(TWSetVolumeAction, TWMachineAction,
			"How loud something is, whether one sound player, the music, or a whole mixer bus. A bus is how a settings menu works. The sliders in Options set the volume of the Music and Effects buses, and everything playing through them follows. Given a number of seconds it eases there, so you can duck the music under a line of dialogue and bring it back afterwards.")

	TW_ENUM(What, A_PLAYER, THE_MUSIC, A_BUS)
	TW_ENUM(Measure, VOLUME_DB, VOLUME_LINEAR)

	What what = THE_MUSIC;
	NodePath player_path;
	StringName bus = "Master";
	Measure measure = VOLUME_DB;
	double volume_db = 0;
	double level = 1;
	double over_seconds = 0;

	// The decibel value of a linear 0 is minus infinity, which can't be eased to, so 0 and below
	// become silent_db, as does a level that is NaN. Levels above 1 count as 1: 0.5 gives about -6
	// dB and 1.5 gives 0 dB.
	double wanted_volume_db() const {
		if (measure != VOLUME_DB) {
			return level > 0 ? MAX(silent_db, UtilityFunctions::linear_to_db(MIN(level, 1.0))) : silent_db;
		}
		return over_seconds > 0 ? easable(volume_db) : volume_db;
	}
	// It goes on after the state is left, and under a pause menu.
	Pace pace() const {
		// known_as has to match the name that ease_player cancels, or a second Set Volume would
		// leave the first one's easing running.
		Pace easing = { over_seconds };
		easing.wait_for_end = false;
		easing.while_paused = true;
		easing.known_as = "_tarnwick_easing_volume";
		return easing;
	}

	String summary_default() const override {
		// The share is rounded to whole percents, so a level of 0.256 reads as 26%.
		const String amount = measure == VOLUME_DB ? vformat("%s dB", number(volume_db))
												   : vformat("%s%%", number(Math::round(level * 100)));
		const String subject = what == A_BUS ? String(bus)
				: what == THE_MUSIC			 ? String("Music")
											 : name_in_line(player_path, "Sound");
		return vformat("%s to %s%s", subject, amount, godot::over_seconds(over_seconds));
	}
	bool finishes_as_it_starts_default() const override { return true; }

	TW_WARNING(_warn_volume, TWMachineBase *m, int32_t index, int32_t which) {
		static constexpr Warning warnings[] = {
			"Set Volume on {machine}: no music is playing, so there is nothing to turn up or down. Play Music sets how loud a track starts.",
			{ "Set Volume on {machine}: there is no mixer bus called {bus}. The buses are set up in Godot's Audio tab.",
					Told::EVERY_TIME },
			{ "Set Volume on {machine} found no sound player to set.", Told::EVERY_TIME },
		};
		report_warning(warnings, which, m, index, { { "bus", bus } });
	}

	// Replaces the labels the editor lists for the measure. The numbers tie each label to its enum
	// value, so a new measure has to be added here as well.
	void _validate_property(PropertyInfo &p_property) const {
		if (p_property.name == TW_NAME("measure")) {
			p_property.hint_string = "Volume dB:0,Volume Linear:1";
		}
	}
};

// The music and a named player share this path, so if_none says which warning suits a missing one.
static void ease_player(Work<TWSetVolumeAction> &work, Node *player, int32_t if_none) {
	if (!player) {
		return TW_GIVE_UP(work, _warn_volume, if_none);
	}
	// Without a word: a script's may stop the player when it finishes.
	cancel_scripted_change(player, TW_NAME("_tarnwick_easing_volume"));
	// Changes are cancelled by name, so one running under this second name needs a call of its
	// own.
	cancel_scripted_change(player, TW_NAME("_tarnwick_music_rising"));
	// The starting volume goes through easable just as an eased target does, since a player left
	// at minus infinity has no halfway point to pass through.
	change_for_good(player, TW_NAME("volume_db"), easable(value_underneath(player, TW_NAME("volume_db"))));
	change_property(work, player, TW_NAME("volume_db"), work->wanted_volume_db(), work->pace());
}

static void ease_bus(Work<TWSetVolumeAction> &work) {
	// The tween that eases a bus, by its id.
	static std::unordered_map<int32_t, uint64_t> bus_fades;

	const int32_t bus = bus_index_of(work->bus);
	if (bus < 0) {
		return TW_GIVE_UP(work, _warn_volume, NO_BUS);
	}
	// The exchange takes the old id out and leaves 0, which also serves a bus seen for the first
	// time. An id whose tween is gone gives null, and there is nothing to kill. This comes before
	// an immediate change too, or the old tween would overwrite the new volume on its next step.
	if (Tween *earlier = Object::cast_to<Tween>(ObjectDB::get_instance(std::exchange(bus_fades[bus], 0)))) {
		earlier->kill();
	}
	AudioServer *mixer = AudioServer::get_singleton();
	// A tween is made only when there is time to ease over. With zero seconds, or when no tween is
	// to be had, the volume is set at once below.
	const Ref<Tween> tween =
			work->over_seconds > 0 ? tween_for(work.machine, work.machine, work->pace()) : Ref<Tween>();
	if (tween.is_valid()) {
		// The step keeps the bus index by value and asks for the AudioServer afresh, since it runs
		// long after this function's locals are gone.
		const Callable step =
				late_call(work.holder, "Set Volume: bus", [bus](Object *, const LateArguments &volume_db) {
					AudioServer::get_singleton()->set_bus_volume_db(bus, volume_db[0]);
				});
		// Starting from the volume of this moment avoids a jump: a bus stopped at -9 dB on its way
		// to -20 goes on from -9.
		tween->tween_method(step, easable(mixer->get_bus_volume_db(bus)), work->wanted_volume_db(), work->over_seconds);
		bus_fades[bus] = tween->get_instance_id();
	} else {
		mixer->set_bus_volume_db(bus, work->wanted_volume_db());
	}
	work.finish();
}

static void set_volume(Work<TWSetVolumeAction> &work) {
	// A player refuses it, but a bus would take it and spoil all that plays through it.
	if (Math::is_nan(work->wanted_volume_db())) {
		// Only a decibel value can still be NaN here, as wanted_volume_db turns such a level into
		// silence.
		return work.finish();
	}
	switch (work->what) {
		case TWSetVolumeAction::A_PLAYER:
			return ease_player(work, sound_player_for(work.machine, work->player_path), NO_PLAYER);
		case TWSetVolumeAction::THE_MUSIC:
			return ease_player(work, music_node_of(work.machine), NO_MUSIC);
		case TWSetVolumeAction::A_BUS:
			return ease_bus(work);
		// A value outside the enum still finishes, so it doesn't hold the state up.
		default:
			return work.finish();
	}
}

TW_DESCRIBE(TWSetVolumeAction) {
	kind.enter<set_volume>();

	TW_SETTING(what, "What to set the volume of.");
	TW_SETTING(player_path, "The sound player, for A Player. Leave empty for the first one under Self.")
			.shown_for<&self_type::what, A_PLAYER>();
	TW_SETTING(bus, "The mixer bus, for A Bus, from Godot's Audio tab.").shown_for<&self_type::what, A_BUS>();
	TW_SETTING(measure, "How the loudness is given, in decibels or from 0 to 1, the way a slider gives it.");
	TW_SETTING(
			volume_db, "Loudness, in decibels. Zero is the full level, -6 is noticeably quieter, -40 is nearly silent.")
			.range("-60.0,12.0,0.5")
			.shown_for<&self_type::measure, VOLUME_DB>();
	TW_SETTING(level,
			"Loudness from 0, silent, to 1, full. Press Var and pick the variable a volume slider puts its value in.")
			.range("0.0,1.0,0.01")
			.shown_for<&self_type::measure, VOLUME_LINEAR>();
	TW_SETTING(over_seconds, "Seconds to ease over. Zero sets it at once.").seconds();
}
