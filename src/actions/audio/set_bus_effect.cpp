/*
 * Switches one effect on a mixer bus on, off or over, and helps to pick it in the editor. The bus
 * is kept by name and the effect by its position on that bus, so both are looked up and checked
 * against the mixer when the action runs. effect_names() reads the mixer too, for the summary and
 * for the list that _validate_property() offers. Effects count from zero in the code and from one
 * in what people read, and place() turns the first into the second.
 */
#include "buses.hpp"
#include "players.hpp"

#include <godot_cpp/classes/audio_effect.hpp>
#include <godot_cpp/classes/audio_server.hpp>

using namespace godot;

enum { NO_BUS, NO_EFFECT };

class TWSetBusEffectAction : public ActionThatEnds {
	TW_KIND(TWSetBusEffectAction, TWMachineAction,
			"Switch an effect on a mixer bus on or off. Everything can sound muffled while the player is under water, there can be an echo inside a cave, a radio crackle over the walkie-talkie, or the music gone thin while the game is paused. The effects themselves are added to a bus in Godot's Audio tab, at the bottom of the editor, and set up there. This only switches one on or off, so everything playing through that bus is heard with it or without it.")

	// Not a TW_ENUM: scripts find these in this order, and those by the alphabet.
	enum Mode : int64_t { ENABLE, DISABLE, TOGGLE };

	StringName bus = "Master";
	int64_t effect = 0;
	// The values 0, 1 and 2 are what wanted_by_mode() expects, and also what the choice and the
	// bound constants below use, so they must change together.
	int64_t mode = ENABLE;

	String summary_default() const override {
		const PackedStringArray names = effect_names(bus);
		// An effect the bus doesn't have is named by its number: 2 on a bus with one effect reads
		// as "effect 3".
		const String name = effect >= 0 && effect < names.size() ? names[effect] : vformat("effect %d", place());
		return vformat(mode == TOGGLE	  ? "Switch %s on %s on or off"
						: mode == DISABLE ? "Switch off %s on %s"
										  : "Switch on %s on %s",
				name, bus);
	}

	TW_BOUND(static PackedStringArray, effect_names, const StringName &named) {
		AudioServer *mixer = AudioServer::get_singleton();
		const int32_t index = mixer->get_bus_index(named);
		PackedStringArray names;
		// The index is below zero for a bus that doesn't exist, and then the loop never runs and
		// the list stays empty.
		for (int32_t i = 0; index >= 0 && i < mixer->get_bus_effect_count(index); i++) {
			names.push_back(effect_name(mixer->get_bus_effect(index, i)));
		}
		return names;
	}
	TW_BOUND(static String, effect_name, const Ref<AudioEffect> &of) {
		// An effect without a name of its own goes by its class, so AudioEffectLowPassFilter reads
		// as "Low Pass Filter".
		return of.is_null() ? String("Nothing")
							: name_or(of->get_name(), of->get_class().trim_prefix("AudioEffect").capitalize());
	}

	TW_WARNING(_warn_effect, TWMachineBase *m, int32_t index, int32_t which, int32_t count) {
		static constexpr Warning warnings[] = {
			"Set Bus Effect on {machine}: there is no mixer bus called {bus}. The buses and their effects are set up in Godot's Audio tab.",
			"Set Bus Effect on {machine}: the {bus} bus has {effects}, so there is no effect {place} to switch. Effects are added to a bus in Godot's Audio tab.",
		};
		const String effects = count == 0 ? String("no effects")
				: count == 1			  ? String("one effect")
										  : vformat("%d effects", count);
		report_warning(warnings, which, m, index, { { "bus", bus }, { "effects", effects }, { "place", place() } });
	}

	void _validate_property(PropertyInfo &p_property) const {
		if (p_property.name != TW_NAME("effect")) {
			return;
		}
		PackedStringArray choices = effect_names(bus);
		for (int64_t i = 0; i < choices.size(); i++) {
			// The number after the colon is what gets stored. The first effect, if it is a reverb,
			// becomes "1. Reverb:0".
			choices.set(i, vformat("%d. %s:%d", i + 1, choices[i], i));
		}
		// With nothing to list, the property keeps its plain number range, so a value can still be
		// typed in.
		if (!choices.is_empty()) {
			p_property.hint = PROPERTY_HINT_ENUM;
			p_property.hint_string = String(",").join(choices);
		}
	}

	// As a game maker counts.
	int64_t place() const { return to_whole(double(effect) + 1); }
};

static void switch_effect(Work<TWSetBusEffectAction> &work) {
	const int32_t bus = bus_index_of(work->bus);
	if (bus < 0) {
		return TW_WARN(work, _warn_effect, NO_BUS);
	}
	AudioServer *mixer = AudioServer::get_singleton();
	const int32_t count = mixer->get_bus_effect_count(bus);
	// Checked before the cast to 32 bits below, which would turn 4294967296 into 0 and switch the
	// first effect.
	if (work->effect < 0 || work->effect >= count) {
		return TW_WARN(work, _warn_effect, NO_EFFECT, count);
	}
	const int32_t effect = int32_t(work->effect);
	// Only TOGGLE depends on the state that is read here. The other two modes give the same result
	// whatever it is.
	mixer->set_bus_effect_enabled(bus, effect, wanted_by_mode(work->mode, mixer->is_bus_effect_enabled(bus, effect)));
}

TW_DESCRIBE(TWSetBusEffectAction) {
	kind.does_once<switch_effect>();

	TW_SETTING(bus, "The mixer bus the effect is on, from Godot's Audio tab.");
	TW_SETTING(effect, "The effect to switch, picked from the ones the bus has in the Audio tab, top first.")
			.range("0,100,1,or_greater,hide_slider");
	TW_SETTING(mode, "Switch it on, off, or the other way from how it is.")
			.choice("TWSetBusEffectAction.Mode", "Enable:0,Disable:1,Toggle:2");
	// Bound by hand, since Mode isn't a TW_ENUM, so that scripts can use the names.
	ClassDB::bind_integer_constant(get_class_static(), "Mode", "ENABLE", ENABLE);
	ClassDB::bind_integer_constant(get_class_static(), "Mode", "DISABLE", DISABLE);
	ClassDB::bind_integer_constant(get_class_static(), "Mode", "TOGGLE", TOGGLE);
}
