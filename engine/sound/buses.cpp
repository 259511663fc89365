/*
 * Keeps the list of audio buses and, for each, its volume, mute, send and chain of effects, as
 * settings that are stored and read back. Buses and effects are addressed by their index in the
 * list; an index outside it prints an error, and then a setter changes nothing and a getter gives
 * a default value. New and changed names pass through free_name_like(), which looks them up with
 * get_bus_index(), so that a name leads to one bus.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/audio_effect_reverb.hpp>
#include <godot_cpp/classes/audio_server.hpp>

namespace godot {

AudioServer *AudioServer::singleton = nullptr;

// Puts the item before the one now at that position. A negative position, or one at or past the
// end, appends: in a list of three, 1 makes it the second, while 3 and -1 make it the last.
template <typename T>
static void insert_at(std::vector<T> &r_list, int32_t p_position, T p_item) {
	const bool is_inside = p_position >= 0 && size_t(p_position) < r_list.size();
	r_list.insert(is_inside ? r_list.begin() + p_position : r_list.end(), std::move(p_item));
}

// Gives the name itself if it is free, else the first free number from 2 on: with "New Bus" and
// "New Bus 2" taken, it gives "New Bus 3". The number is put behind the name that was asked for,
// not behind the last try, so numbers don't pile up.
String AudioServer::free_name_like(const String &p_name) const {
	String name = p_name;
	for (int number = 2; get_bus_index(name) >= 0; number++) {
		name = vformat("%s %d", p_name, number);
	}
	return name;
}

// Position 0 is turned into 1. If Master is the only bus, 1 lies past the end, and the new bus is
// appended.
void AudioServer::add_bus(int32_t p_at_position) {
	// Master stays the first.
	insert_at(buses, p_at_position == 0 ? 1 : p_at_position, Bus{ free_name_like("New Bus") });
}

void AudioServer::set_bus_name(int32_t p_bus_idx, const String &p_name) {
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	// Bus 0 keeps its name. A bus that already has the wanted name is left alone, since
	// free_name_like() would find that very bus and turn "Music" into "Music 2".
	if (p_bus_idx > 0 && buses[p_bus_idx].name != p_name) {
		buses[p_bus_idx].name = free_name_like(p_name);
	}
}

int32_t AudioServer::get_bus_index(const StringName &p_bus_name) const {
	for (int32_t i = 0; i < get_bus_count(); i++) {
		if (buses[i].name == String(p_bus_name)) {
			return i;
		}
	}
	// Callers test for a negative number to learn that a name is free or unknown.
	return -1;
}

void AudioServer::set_bus_send(int32_t p_bus_idx, const StringName &p_send) {
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	// Kept as a name and not looked up here, so it can be set before the bus it names is added.
	buses[p_bus_idx].send = p_send;
}

StringName AudioServer::get_bus_send(int32_t p_bus_idx) const {
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), StringName());
	return buses[p_bus_idx].send;
}

void AudioServer::set_bus_volume_db(int32_t p_bus_idx, float p_volume_db) {
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	buses[p_bus_idx].volume_db = p_volume_db;
}

float AudioServer::get_bus_volume_db(int32_t p_bus_idx) const {
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), 0);
	return buses[p_bus_idx].volume_db;
}

void AudioServer::set_bus_mute(int32_t p_bus_idx, bool p_enable) {
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	buses[p_bus_idx].mute = p_enable;
}

bool AudioServer::is_bus_mute(int32_t p_bus_idx) const {
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), false);
	return buses[p_bus_idx].mute;
}

// Effects.

void AudioServer::add_bus_effect(int32_t p_bus_idx, const Ref<AudioEffect> &p_effect, int32_t p_at_position) {
	// Tested before the bus, so that no null effect gets into a chain.
	ERR_FAIL_COND(p_effect.is_null());
	ERR_FAIL_INDEX(p_bus_idx, get_bus_count());
	insert_at(buses[p_bus_idx].effects, p_at_position, Effect{ p_effect });
}

int32_t AudioServer::get_bus_effect_count(int32_t p_bus_idx) {
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), 0);
	return int32_t(buses[p_bus_idx].effects.size());
}

Ref<AudioEffect> AudioServer::get_bus_effect(int32_t p_bus_idx, int32_t p_effect_idx) {
	// The bus needs no test of its own: for a wrong one the count is 0, and then no effect index
	// is inside the range.
	ERR_FAIL_INDEX_V(p_effect_idx, get_bus_effect_count(p_bus_idx), Ref<AudioEffect>());
	return buses[p_bus_idx].effects[p_effect_idx].effect;
}

void AudioServer::set_bus_effect_enabled(int32_t p_bus_idx, int32_t p_effect_idx, bool p_enabled) {
	ERR_FAIL_INDEX(p_effect_idx, get_bus_effect_count(p_bus_idx));
	buses[p_bus_idx].effects[p_effect_idx].enabled = p_enabled;
}

bool AudioServer::is_bus_effect_enabled(int32_t p_bus_idx, int32_t p_effect_idx) const {
	// The bus has to be tested first, because the next line already reads from it.
	ERR_FAIL_INDEX_V(p_bus_idx, get_bus_count(), false);
	ERR_FAIL_INDEX_V(p_effect_idx, int32_t(buses[p_bus_idx].effects.size()), false);
	return buses[p_bus_idx].effects[p_effect_idx].enabled;
}

void AudioServer::_bind_methods() {
	Binder<AudioServer> bind;
	bind.method(D_METHOD("get_bus_count"), &AudioServer::get_bus_count);
	bind.method(D_METHOD("add_bus", "at_position"), &AudioServer::add_bus, DEFVAL(-1));
	bind.method(D_METHOD("set_bus_name", "bus_idx", "name"), &AudioServer::set_bus_name);
	bind.method(D_METHOD("get_bus_index", "bus_name"), &AudioServer::get_bus_index);
	bind.method(D_METHOD("set_bus_send", "bus_idx", "send"), &AudioServer::set_bus_send);
	bind.method(D_METHOD("get_bus_send", "bus_idx"), &AudioServer::get_bus_send);
	bind.method(D_METHOD("set_bus_volume_db", "bus_idx", "volume_db"), &AudioServer::set_bus_volume_db);
	bind.method(D_METHOD("get_bus_volume_db", "bus_idx"), &AudioServer::get_bus_volume_db);
	bind.method(D_METHOD("set_bus_mute", "bus_idx", "enable"), &AudioServer::set_bus_mute);
	bind.method(D_METHOD("is_bus_mute", "bus_idx"), &AudioServer::is_bus_mute);
	bind.method(
			D_METHOD("add_bus_effect", "bus_idx", "effect", "at_position"), &AudioServer::add_bus_effect, DEFVAL(-1));
	bind.method(D_METHOD("get_bus_effect_count", "bus_idx"), &AudioServer::get_bus_effect_count);
	bind.method(D_METHOD("get_bus_effect", "bus_idx", "effect_idx"), &AudioServer::get_bus_effect);
	bind.method(D_METHOD("set_bus_effect_enabled", "bus_idx", "effect_idx", "enabled"),
			&AudioServer::set_bus_effect_enabled);
	bind.method(D_METHOD("is_bus_effect_enabled", "bus_idx", "effect_idx"), &AudioServer::is_bus_effect_enabled);
}

void AudioEffectReverb::_bind_methods() {
	Binder<AudioEffectReverb>().field("room_size", &AudioEffectReverb::room_size);
}

} // namespace godot
