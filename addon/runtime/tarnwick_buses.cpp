#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/engine.hpp>
#include <script/cpp_script.hpp>

using namespace godot;

// The three buses that an Options menu turns up and down are made when the game first asks for them.
static int64_t index_of(const String &p_bus) {
	AudioServer *mixer = AudioServer::get_singleton();
	const bool is_standard = p_bus == "Music" || p_bus == "Effects" || p_bus == "Voice";
	if (is_standard && mixer->get_bus_index(p_bus) < 0 && !Engine::get_singleton()->is_editor_hint()) {
		mixer->add_bus();
		mixer->set_bus_name(mixer->get_bus_count() - 1, p_bus);
		mixer->set_bus_send(mixer->get_bus_count() - 1, "Master");
	}
	return mixer->get_bus_index(p_bus);
}

static const ScriptFile file("res://addons/tarnwick/runtime/tarnwick_buses.gd", "", [](ScriptBuilder &script) {
	script.static_method(D_METHOD("index_of", "bus"), [](const StringName &bus) { return index_of(bus); });
});
