/*
 * Holds MP3 bytes and a length, and reports the loop from them.
 */
#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>

namespace godot {

class AudioStreamMP3 : public AudioStream {
	GDCLASS(AudioStreamMP3, AudioStream)

	PackedByteArray data;
	double length = 0.0;
	double loop_offset = 0.0;
	bool loop = false;

	void set_data(const PackedByteArray &p_data);
	PackedByteArray get_data() const { return data; }

protected:
	static void _bind_methods();

public:
	double get_length() const override { return length; }
	// With length 12 and loop_offset 3 the range is 3 to 12; not looping gives an empty one.
	Loop get_loop_range() const override { return loop ? Loop{ loop_offset, length } : Loop(); }
};

} // namespace godot
