#include "sounds.hpp"

#include <godot_cpp/classes/audio_effect.hpp>
#include <godot_cpp/classes/class_db_singleton.hpp>

using namespace godot;
using namespace test;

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
	CHECK_EQ(hint_of(resource("TWSetBusEffectAction"), "effect"), "0,100,1,or_greater,hide_slider");
	mixer->add_bus_effect(0, resource("AudioEffectReverb"));
	mixer->add_bus_effect(0, resource("AudioEffectReverb", { { "resource_name", "Radio" } }));
	CHECK_EQ(hint_of(resource("TWSetBusEffectAction"), "effect"), "1. Reverb:0,2. Radio:1");
	CHECK_EQ(ClassDBSingleton::get_singleton()->class_get_integer_constant_list("TWSetBusEffectAction", true),
			PackedStringArray({ "ENABLE", "DISABLE", "TOGGLE" }));
	for (const auto &[mode, is_on] :
			{ std::pair(1, false), { 2, true }, { 0, true }, { 2, false }, { 0, true }, { 5, false } }) {
		doing("TWSetBusEffectAction", { { "effect", 1 }, { "mode", mode } });
		CHECK(mixer->is_bus_effect_enabled(0, 0) && mixer->is_bus_effect_enabled(0, 1) == is_on);
		doing("TWMuteAction", { { "bus", "Voice" }, { "mode", mode } });
		CHECK(!mixer->is_bus_mute(0) && mixer->is_bus_mute(1) == is_on);
	}
}
