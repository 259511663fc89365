/*
 * Keeps a list of buses, each with a name, a send target, a volume, a mute flag and a list of
 * effects. Callers address buses and effects by index, and get_bus_index turns a name into one.
 */
#pragma once

#include <godot_cpp/classes/audio_effect.hpp>
#include <godot_cpp/classes/object.hpp>

#include <vector>

namespace godot {

// The mixer's buses as they are set. Nothing is mixed.
class AudioServer : public Object {
	GDCLASS(AudioServer, Object)

	struct Effect {
		Ref<AudioEffect> effect;
		// The flag sits beside the effect and not in it, so an effect shared by two buses can be
		// on in one and off in the other.
		bool enabled = true;
	};
	struct Bus {
		String name;
		StringName send = {};
		float volume_db = 0.0;
		bool mute = false;
		std::vector<Effect> effects = {};
	};

	static AudioServer *singleton;

	// One bus is there from the start, so index 0 exists before the first add_bus; its other
	// fields take their defaults, 0 dB and not muted.
	std::vector<Bus> buses = { { "Master" } };

	String free_name_like(const String &p_name) const;

protected:
	static void _bind_methods();

public:
	static AudioServer *get_singleton() { return singleton; }

	int32_t get_bus_count() const { return int32_t(buses.size()); }
	void add_bus(int32_t p_at_position = -1);
	void set_bus_name(int32_t p_bus_idx, const String &p_name);
	int32_t get_bus_index(const StringName &p_bus_name) const;
	void set_bus_send(int32_t p_bus_idx, const StringName &p_send);
	StringName get_bus_send(int32_t p_bus_idx) const;
	void set_bus_volume_db(int32_t p_bus_idx, float p_volume_db);
	float get_bus_volume_db(int32_t p_bus_idx) const;
	void set_bus_mute(int32_t p_bus_idx, bool p_enable);
	bool is_bus_mute(int32_t p_bus_idx) const;

	void add_bus_effect(int32_t p_bus_idx, const Ref<AudioEffect> &p_effect, int32_t p_at_position = -1);
	int32_t get_bus_effect_count(int32_t p_bus_idx);
	Ref<AudioEffect> get_bus_effect(int32_t p_bus_idx, int32_t p_effect_idx);
	void set_bus_effect_enabled(int32_t p_bus_idx, int32_t p_effect_idx, bool p_enabled);
	bool is_bus_effect_enabled(int32_t p_bus_idx, int32_t p_effect_idx) const;

	AudioServer() { singleton = this; }
	// Without this, get_singleton would return a dangling pointer after destruction.
	~AudioServer() override { singleton = nullptr; }
};

} // namespace godot
