/*
 * Looks up mixer buses by name: bus_index_of() asks the engine and adds a missing standard bus in
 * a running game, addon_has_bus() asks the add-on's script, and bus_missing() words the warning
 * when there is none.
 */
#include "buses.hpp"

#include "base/addon_scripts.hpp"
#include "base/name.hpp"
#include "base/values.hpp"
#include "base/words.hpp"

#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/engine.hpp>

using namespace godot;

int32_t godot::bus_index_of(const StringName &bus) {
	AudioServer *mixer = AudioServer::get_singleton();
	const int32_t index = mixer->get_bus_index(bus);
	const bool is_standard = bus == TW_NAME("Music") || bus == TW_NAME("Effects") || bus == TW_NAME("Voice");
	// In the editor nothing is made, so a lookup there leaves the project's buses alone.
	if (index >= 0 || !is_standard || Engine::get_singleton()->is_editor_hint()) {
		return index;
	}
	// With Master alone the count is 1, so the new bus gets index 1 and the count becomes 2.
	const int32_t last = mixer->get_bus_count();
	mixer->set_bus_count(last + 1); // It waits until nothing is being mixed, and add_bus() doesn't.
	mixer->set_bus_name(last, bus);
	mixer->set_bus_send(last, TW_NAME("Master"));
	return last;
}

bool godot::addon_has_bus(const StringName &bus) {
	// An answer that is not a number counts as no bus.
	const Variant index = addon::buses.call(TW_NAME("index_of"), bus);
	return is_number(index) && whole_part(index) >= 0;
}

String godot::bus_missing(const Node *machine, const StringName &bus, const char *what) {
	return with_words(
			"{machine}: there is no mixer bus called {bus}, so {what} plays through Master instead. The buses are set up in Godot's Audio tab, and Music, Effects and Voice are made for you.",
			{ { "machine", machine }, { "bus", bus }, { "what", what } });
}
