/*
 * Runs audio actions and reads the outcome back from AudioServer or from a player's own
 * properties. Most actions go through doing; a design is built by hand where several machines or a
 * variable matter. Frames pass with play where only an easing has to advance, and with hear where
 * a sound must really run out. Players stay in the shared tree, so the cases that start them end
 * with fall_silent.
 */
#include "sounds.hpp"

#include <godot_cpp/classes/audio_effect.hpp>
#include <godot_cpp/classes/class_db_singleton.hpp>

using namespace godot;
using namespace test;

static Node *music() {
	return tree()->get_root()->get_node_or_null("TarnwickMusic");
}

static String hint_of(const Ref<Resource> &action, const char *setting) {
	for (const Variant &property : action->get_property_list()) {
		if (String(Dictionary(property)["name"]) == setting) {
			return Dictionary(property)["hint_string"];
		}
	}
	return String();
}

TEST("A bus is muted and its effects are switched") {
	AudioServer *mixer = AudioServer::get_singleton();
	// With no effect on the bus the hint is a number range. Later it is a list whose labels count
	// from 1 and whose values count from 0.
	CHECK_EQ(hint_of(resource("TWSetBusEffectAction"), "effect"), "0,100,1,or_greater,hide_slider");
	mixer->add_bus_effect(0, resource("AudioEffectReverb"));
	mixer->add_bus_effect(0, resource("AudioEffectReverb", { { "resource_name", "Radio" } }));
	CHECK_EQ(hint_of(resource("TWSetBusEffectAction"), "effect"), "1. Reverb:0,2. Radio:1");
	CHECK_EQ(ClassDBSingleton::get_singleton()->class_get_integer_constant_list("TWSetBusEffectAction", true),
			PackedStringArray({ "ENABLE", "DISABLE", "TOGGLE" }));
	// The steps build on each other: 2 flips off to on, and later on to off. The 0 before the 5
	// makes sure that this unlisted mode has something to turn off.
	for (const auto &[mode, is_on] :
			{ std::pair(1, false), { 2, true }, { 0, true }, { 2, false }, { 0, true }, { 5, false } }) {
		doing("TWSetBusEffectAction", { { "effect", 1 }, { "mode", mode } });
		CHECK(mixer->is_bus_effect_enabled(0, 0) && mixer->is_bus_effect_enabled(0, 1) == is_on);
		doing("TWMuteAction", { { "bus", "Voice" }, { "mode", mode } });
		CHECK(!mixer->is_bus_mute(0) && mixer->is_bus_mute(1) == is_on);
	}
}

TEST("A volume is set or eased, and the newest easing is the only one") {
	AudioServer *mixer = AudioServer::get_singleton();
	Node *owner = in_tree(node("Node", "Owner"));
	Node *player = sounding("AudioStreamPlayer3D", in_tree(node("Node", "Arm"), owner));
	Reports reports;
	for (const int what : { 0, 2 }) {
		const auto volume = [&] { return what == 0 ? number_in(player, "volume_db") : mixer->get_bus_volume_db(1); };
		// Each call has a new machine and action, so an easing must give way to one begun
		// elsewhere. The machine finishes at once, even while the volume still eases.
		const auto set = [&](const Properties &settings) {
			const Ref<Resource> action = resource("TWSetVolumeAction", { { "what", what }, { "bus", "Music" } });
			with(action.ptr(), settings);
			CHECK(has_finished(in_tree(
					machine(design(Array::make(state("Only", {}, { { "actions", Array::make(action) } })))), owner)));
		};
		// The level is linear, so 0.5 gives 20 * log10(0.5), about -6.02 dB. Results are kept from
		// -60 to 0.
		for (const auto &[level, decibels] : { std::pair(0.5, -6.02), { 0, -60 }, { -0.2, -60 }, { 1.5, 0 } }) {
			set({ { "measure", 1 }, { "level", level } });
			CHECK(is_about(volume(), decibels));
		}
		set({ { "volume_db", Math::NaN } });
		set({ { "volume_db", -40 }, { "over_seconds", 2 } });
		tree()->set_pause(true);
		play(30);
		tree()->set_pause(false);
		// NaN left the volume at 0, so 30 frames, a quarter of two seconds, reach -10 on the way
		// to -40, even in a paused tree.
		CHECK(is_about(volume(), -10, 0.5));
		set({ { "volume_db", 10 }, { "over_seconds", 0.5 } });
		play(15);
		CHECK(is_about(volume(), 0, 1));
		play(120);
		// The older easing would have reached -40 by now.
		CHECK(is_about(volume(), 10));

		set({ { "volume_db", -Math::INF } });
		set({ { "volume_db", 0 }, { "over_seconds", 1 } });
		play(30);
		// The easing starts from -60, not from minus infinity, so halfway is -30.
		CHECK(is_about(volume(), -30, 1.5));
		set({ { "volume_db", -3 } });
		play(5);
		CHECK(is_about(volume(), -3));
	}
	CHECK_EQ(reports.take(), "");
	CHECK_EQ(hint_of(resource("TWSetVolumeAction"), "measure"), "Volume dB:0,Volume Linear:1");
	fall_silent();
}

TEST("One track plays at a time, and every action finds it") {
	const Variant tune = sound(0.5), drums = sound(0.5);
	doing("TWPlayMusicAction", { { "music", tune }, { "fade_seconds", 1 } });
	Node *first = music();
	hear(10);
	doing("TWSetVolumeAction", { { "volume_db", -12 } });
	doing("TWPlayMusicAction", { { "music", tune } });
	hear(90);
	REQUIRE(music() == first);
	CHECK(first->get("playing") && number_in(first, "volume_db") == -12 && String(first->get("bus")) == "Music");

	doing("TWSetPitchAction", { { "what", 1 }, { "pitch", 2 } });
	CHECK_EQ(number_in(first, "pitch_scale"), 2);
	doing("TWPauseSoundAction", { { "mode", 2 } });
	doing("TWMuteAction", { { "what", 2 } });
	doing("TWPauseSoundAction", { { "mode", 2 } });
	CHECK(!first->get("playing"));
	doing("TWMuteAction", { { "what", 2 }, { "mode", 2 } });
	CHECK(first->get("playing"));

	doing("TWPlayMusicAction", { { "music", drums }, { "fade_seconds", 0.5 } });
	tree()->set_pause(true);
	hear(15);
	// Halfway through the fade from -12 to -60 is -36. The old player is still heard although the
	// new one already has the name.
	CHECK(music() != first && first->get("playing") && is_about(number_in(first, "volume_db"), -36, 2));
	hear(20);
	tree()->set_pause(false);
	CHECK_EQ(players_under(tree()->get_root()).size(), 1);

	doing("TWSetSoundLoopAction", { { "what", 1 }, { "loop", false } });
	hear(60);
	CHECK(players_under(tree()->get_root()).is_empty());
	fall_silent();
}

TEST("A pitch follows its variable, for each machine of a design") {
	Dictionary from_variables;
	from_variables["pitch"] = "speed";
	const Array actions =
			Array::make(resource("TWSetPitchAction", { { "run_mode", 1 }, { "from_variables", from_variables } }));
	const Ref<Resource> engine = design(Array::make(state("Running", {}, { { "actions", actions } })),
			{ { "variables", Array::make(variable("speed", 1.5)) } });
	Node *slow = sounding("AudioStreamPlayer2D", nullptr), *fast = sounding("AudioStreamPlayer3D", nullptr);
	in_tree(machine(engine), slow)->call("set_value", "speed", -2.0);
	in_tree(machine(engine), fast);
	play();
	// Both machines share one action, yet each reads its own value; -2 is raised to 0.01.
	CHECK(is_about(number_in(slow, "pitch_scale"), 0.01, 0.0001) && number_in(fast, "pitch_scale") == 1.5);
	fall_silent();
}
