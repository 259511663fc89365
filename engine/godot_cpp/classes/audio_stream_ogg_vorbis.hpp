/*
 * Takes its length from a packet sequence and loops from an offset to that end.
 */
#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/classes/ogg_packet_sequence.hpp>

namespace godot {

class AudioStreamOggVorbis : public AudioStream {
	GDCLASS(AudioStreamOggVorbis, AudioStream)

	Ref<OggPacketSequence> packet_sequence;
	double loop_offset = 0.0;
	bool loop = false;

protected:
	static void _bind_methods();

public:
	// Without a sequence the length is 0, so looping from offset 0 gives an empty range.
	double get_length() const override { return packet_sequence.is_valid() ? packet_sequence->get_length() : 0.0; }
	Loop get_loop_range() const override { return loop ? Loop{ loop_offset, get_length() } : Loop(); }
};

} // namespace godot
