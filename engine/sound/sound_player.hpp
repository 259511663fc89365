#pragma once

#include <godot_cpp/classes/audio_stream.hpp>

namespace godot {

// Plays a sound that nobody hears: a clock tells how far it has come.
template <class Base>
class SoundPlayer : public Base {
	Ref<AudioStream> stream;
	StringName bus = "Master";
	float volume_db = 0.0;
	float pitch_scale = 1.0;
	bool autoplay = false;

	// From play() until the sound has ended. One at a place in the world begins with the next physics frame.
	bool under_way = false;
	bool begun = false;
	bool held = false;
	// A sound that was held when play() came still reads so until the new one begins.
	bool reads_held = false;
	// Where it was, and when.
	double place = 0.0;
	double since = 0.0;

	void begin();
	void note_place();
	bool is_over() const;
	void set_playing(bool p_enable);

protected:
	template <class T>
	static void bind();
	void notified(int p_what);

public:
	void set_stream(const Ref<AudioStream> &p_stream);
	Ref<AudioStream> get_stream() const { return stream; }
	void set_volume_db(float p_volume_db);
	float get_volume_db() const { return volume_db; }
	void set_bus(const StringName &p_bus) { bus = p_bus; }
	// Master for as long as the name is that of no bus.
	StringName get_bus() const;
	void set_pitch_scale(float p_pitch_scale);
	float get_pitch_scale() const { return pitch_scale; }

	void play(float p_from_position = 0.0);
	void seek(float p_to_position);
	void stop();
	// Not while it is held.
	bool is_playing() const;
	float get_playback_position();
	// Holds only a sound that is under way.
	void set_stream_paused(bool p_pause);
	bool get_stream_paused() const { return held || reads_held; }
};

} // namespace godot
