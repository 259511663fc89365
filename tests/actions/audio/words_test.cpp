/*
 * Checks the words that audio actions show: the captions their settings give, and the warnings
 * they report when something they need is absent. The first two tests are tables handed to
 * expect_captions and expect_warnings, so a new wording is covered by adding a row. The third
 * enters a state twice and counts the reports, and the last takes two add-on scripts away and
 * looks at what still plays. Where a Reports object is used, it has to exist before the machine
 * starts, as the first warnings come while the state is being entered.
 */
#include "sounds.hpp"

#include <godot_cpp/classes/audio_effect.hpp>

using namespace godot;
using namespace test;

TEST("Audio actions read as what they do") {
	// The caption of Set Bus Effect takes the name Reverb from the effect found on the bus, so bus
	// 0, Master, needs one. A slot with nothing in it is named by its number counted from one:
	// effect 3 reads as "effect 4".
	AudioServer::get_singleton()->add_bus_effect(0, resource("AudioEffectReverb"));
	// The path matters here, as captions show its last part, shot.wav.
	const Variant shot = sound(1, "res://sounds/shot.wav");
	const NodePath horn("../Horn");
	// A row holds the action, the settings that differ from its defaults, and the whole caption.
	// Some rows pin down an edge. The empty slot among three sounds is not counted, which gives
	// "one of 2". A level of 0.005 is half a percent and reads as 1%, not 0%. A wobble of 0.2
	// spreads both ways from 1, giving 0.8 to 1.2. Spoken text loses its outer blanks, and its
	// inner line break becomes a space. The × needs String::utf8, since a plain char literal is
	// read as Latin-1.
	expect_captions({
			{ "TWPlaySoundAction", {}, "Play (no sound)" },
			{ "TWPlaySoundAction", { { "player_path", horn } }, "Play Horn's own sound" },
			{ "TWPlaySoundAction", { { "stream", shot }, { "player_path", horn } }, "Play shot.wav on Horn" },
			{ "TWPlaySoundAtPositionAction", { { "stream", shot } }, "Play shot.wav where it is" },
			{ "TWPlayRandomSoundAction", { { "sounds", Array::make(shot, Variant(), shot) } }, "Play one of 2 sounds" },
			{ "TWStopSoundAction", {}, "Stop the sound" },
			{ "TWStopSoundAction", { { "player_path", horn }, { "fade_seconds", 0.5 } }, "Fade Horn out over 0.5 s" },
			{ "TWPauseSoundAction", { { "what", 2 }, { "mode", 2 } }, "Pause or resume every sound at Self" },
			{ "TWMuteAction", { { "mode", 1 } }, "Unmute Master" },
			{ "TWMuteAction", { { "what", 1 } }, "Mute a sound" },
			{ "TWSetVolumeAction", { { "volume_db", -6 }, { "over_seconds", 2 } }, "Music to -6 dB over 2 s" },
			{ "TWSetVolumeAction", { { "what", 2 }, { "measure", 1 }, { "level", 0.005 } }, "Master to 1%" },
			{ "TWSetPitchAction", { { "what", 1 }, { "wobble", 0.2 } }, String::utf8("Music pitch 0.8 to 1.2×") },
			{ "TWSetSoundLoopAction", { { "loop", false } }, "Stop the sound looping" },
			{ "TWSetBusEffectAction", {}, "Switch on Reverb on Master" },
			{ "TWSetBusEffectAction", { { "effect", 3 }, { "mode", 2 } }, "Switch effect 4 on Master on or off" },
			{ "TWPlayMusicAction", {}, "Pick some music to play" },
			{ "TWStopMusicAction", {}, "Fade the music out over 1 s" },
			{ "TWTextToSpeechAction", { { "text", " Hello\nthere\n" } }, "Say \"Hello there\"" },
			{ "TWTextToSpeechAction", { { "text_variable", "line" } }, "Say [line]" },
	});
}

TEST("Audio actions say what is missing, and finish") {
	// This sound has no path and does not loop, so a row that uses it is warned about for its
	// other settings, not for the sound.
	const Variant shot = sound(1);
	// The last argument makes it loop. A looping sound has no end, so wait_for_end together with
	// it must bring a warning.
	const Variant hum = sound(1, "res://hum.wav", true);
	// Paths start at the machine: ".." is the node that owns it, there but of the wrong class
	// unless the row asks for another, and the other path leads to no node.
	const NodePath self(".."), nobody("../Nobody");
	// The third column is a piece of the warning, often cut off in mid sentence, so the rest can
	// be reworded freely. The fourth, where given, is the class of the machine's owner: with
	// AudioStreamPlayer the owner is a sound player without a sound, which gets past the check of
	// its class and reaches the next warning.
	expect_warnings({
			{ "TWPlaySoundAction", { { "wait_for_end", true } }, "Play Sound on Machine has no sound to play." },
			{ "TWPlaySoundAction", { { "player_path", self } }, "Play Sound on Machine has no sound",
					"AudioStreamPlayer" },
			{ "TWPlaySoundAction", { { "stream", hum }, { "wait_for_end", true } },
					"Play Sound on Machine: hum.wav loops," },
			{ "TWPlaySoundAction", { { "stream", shot }, { "player_path", self } },
					"Play Sound on Machine: Player points at Self, which is not a sound player," },
			{ "TWPlaySoundAction", { { "stream", shot }, { "bus", "music" } },
					"Play Sound on Machine: there is no mixer bus called music, so the sound plays through Master" },
			{ "TWPlaySoundAtPositionAction", {}, "Play Sound At Position on Machine has no sound" },
			{ "TWPlaySoundAtPositionAction", { { "stream", shot }, { "at_path", nobody } },
					"Play Sound At Position on Machine: At points at Nobody," },
			{ "TWPlaySoundAtPositionAction", { { "stream", shot }, { "bus", "Cave" } },
					"Play Sound At Position on Machine: there is no mixer bus called Cave," },
			{ "TWPlayRandomSoundAction", { { "sounds", Array::make(Variant()) } },
					"Play Random Sound on Machine has no sounds" },
			{ "TWPlayRandomSoundAction", { { "sounds", Array::make(hum) }, { "wait_for_end", true } },
					"Play Random Sound on Machine: hum.wav loops," },
			{ "TWPlayRandomSoundAction", { { "sounds", Array::make(shot) }, { "player_path", nobody } },
					"Play Random Sound on Machine: Player points at Nobody, which is not there," },
			{ "TWPlayRandomSoundAction", { { "sounds", Array::make(shot) }, { "bus", "Cave" } },
					"Play Random Sound on Machine: there is no mixer bus called Cave," },
			{ "TWStopSoundAction", { { "player_path", self } }, "Stop Sound on Machine: Owner is not a sound player," },
			{ "TWStopSoundAction", { { "player_path", nobody } }, "Stop Sound on Machine: Player points at Nobody," },
			{ "TWPauseSoundAction", { { "mode", 1 } },
					"Pause Sound on Machine: no music is playing, so there is nothing to resume." },
			{ "TWPauseSoundAction", { { "what", 1 }, { "player_path", nobody } },
					"Pause Sound on Machine: ../Nobody is not a sound player." },
			{ "TWMuteAction", { { "what", 1 } }, "Mute on Machine: nothing is not a sound player.",
					"AudioStreamPlayer" },
			{ "TWMuteAction", { { "bus", "Cave" } }, "Mute on Machine: there is no mixer bus called Cave." },
			{ "TWSetVolumeAction", {}, "Set Volume on Machine: no music is playing," },
			{ "TWSetVolumeAction", { { "what", 0 } }, "Set Volume on Machine found no sound player" },
			{ "TWSetVolumeAction", { { "what", 2 }, { "bus", "" } },
					"Set Volume on Machine: there is no mixer bus called ." },
			{ "TWSetPitchAction", { { "what", 1 } }, "Set Pitch on Machine: no music is playing," },
			{ "TWSetPitchAction", { { "run_mode", 1 } }, "Set Pitch on Machine found no sound player", "Node", {},
					false },
			{ "TWSetSoundLoopAction", { { "what", 1 } }, "Set Sound Loop on Machine: no music is playing," },
			{ "TWSetSoundLoopAction", {}, "Set Sound Loop on Machine: there is no sound player under Self" },
			{ "TWSetSoundLoopAction", { { "player_path", self } },
					"Set Sound Loop on Machine: Self is not a sound player." },
			{ "TWSetSoundLoopAction", {}, "Set Sound Loop on Machine: Owner has no sound to loop.",
					"AudioStreamPlayer3D" },
			{ "TWSetBusEffectAction", { { "bus", "Cave" } },
					"Set Bus Effect on Machine: there is no mixer bus called Cave." },
			{ "TWSetBusEffectAction", { { "bus", "Voice" }, { "effect", 2 } },
					"Set Bus Effect on Machine: the Voice bus has no effects, so there is no effect 3 to switch." },
			{ "TWPlayMusicAction", {}, "Play Music on Machine has no music to play." },
			{ "TWPlayMusicAction", { { "music", shot }, { "bus", "Cave" } },
					"Play Music on Machine: there is no mixer bus called Cave, so the music plays through Master" },
			{ "TWTextToSpeechAction", { { "text", " \n" } }, "Text To Speech on Machine has no words to say." },
			{ "TWTextToSpeechAction", { { "wait_until_said", true } },
					"Text To Speech on Machine: this computer has no voice to speak with, so \"Hello\" is not heard" },
	});
	// Some rows do start a sound in spite of their warning, such as those with an unknown bus,
	// which play through Master.
	fall_silent();
}

TEST("Some warnings come at every visit, others once") {
	// The number is how many lines are reported over two visits to the same state: 1 means the
	// second visit stayed quiet, 2 that it warned again. It can differ within one action, as Pause
	// Sound warns once with its defaults but at both visits with "what" set to 1.
	const struct {
		const char *kind;
		Properties settings;
		int64_t times;
	} cases[] = {
		{ "TWPlaySoundAction", {}, 1 },
		{ "TWPlaySoundAtPositionAction", {}, 2 },
		{ "TWPlayRandomSoundAction", {}, 2 },
		{ "TWStopSoundAction", { { "player_path", NodePath(".") } }, 2 },
		{ "TWPauseSoundAction", {}, 1 },
		{ "TWPauseSoundAction", { { "what", 1 } }, 2 },
		{ "TWMuteAction", { { "what", 1 } }, 1 },
		{ "TWSetVolumeAction", {}, 1 },
		{ "TWSetVolumeAction", { { "what", 0 } }, 2 },
		{ "TWPlayMusicAction", {}, 2 },
		{ "TWTextToSpeechAction", {}, 1 },
	};
	Reports reports;
	// Each row gets a new machine, so a warning already given by an earlier row's machine does not
	// count against this one.
	for (const auto &row : cases) {
		Node *machine = doing(row.kind, row.settings);
		// Starting the machine was the first visit, and entering its current state again is the
		// second.
		machine->call("restart_state", machine->get("current_state"));
		// Taking the reports also empties them, or the counts would add up from row to row. Empty
		// pieces are dropped by the split, so a line break at the end is not counted. The action's
		// name is put on both sides so that a failure tells which row it was.
		CHECK_EQ(vformat("%s %d", row.kind, reports.take().split("\n", false).size()),
				vformat("%s %d", row.kind, row.times));
	}
}

TEST("Without the add-on's scripts sounds play through Master, and the music is left alone") {
	begin_without(
			{ "res://addons/tarnwick/runtime/tarnwick_buses.gd", "res://addons/tarnwick/runtime/tarnwick_music.gd" });
	Reports reports;
	Node *owner = in_tree(node("Node", "Owner"));
	// The bus is left at its default, Effects, which is not there without the buses script.
	doing("TWPlayRandomSoundAction", { { "sounds", Array::make(sound(1)) } }, {}, owner);
	CHECK(reports.take().contains("there is no mixer bus called Effects"));
	// The warning must not cost the player the sound: it still plays.
	CHECK(last_player_under(owner)->get("playing"));
	// No frame is played between starting and asking, so both actions have to finish at once. A
	// state that waits for them would otherwise hang in a project without the scripts.
	CHECK(has_finished(doing("TWPlayMusicAction", { { "music", sound(1) } })));
	CHECK(has_finished(doing("TWMuteAction", { { "what", 2 } })));
	CHECK(players_under(tree()->get_root()).is_empty());
	fall_silent();
}
