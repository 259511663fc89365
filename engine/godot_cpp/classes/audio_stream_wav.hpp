/*
 * Holds sample bytes with their format, rate and loop points, and reports length and loop range in
 * seconds.
 */
#pragma once

#include <godot_cpp/classes/audio_stream.hpp>
#include <godot_cpp/variant/packed_byte_array.hpp>

namespace godot {

class AudioStreamWAV : public AudioStream {
	GDCLASS(AudioStreamWAV, AudioStream)

public:
	// These numbers match Godot's own, which scripts and saved resources rely on, so they must not
	// change.
	enum Format : int {
		FORMAT_8_BITS = 0,
		FORMAT_16_BITS = 1,
		FORMAT_IMA_ADPCM = 2,
		FORMAT_QOA = 3,
	};

	enum LoopMode : int {
		LOOP_DISABLED = 0,
		LOOP_FORWARD = 1,
		LOOP_PINGPONG = 2,
		LOOP_BACKWARD = 3,
	};

private:
	PackedByteArray data;
	Format format = FORMAT_8_BITS;
	LoopMode loop_mode = LOOP_DISABLED;
	// In samples.
	int32_t loop_begin = 0;
	int32_t loop_end = 0;
	// Samples per second, the link between loop points and seconds: at 44100, sample 22050 lies at
	// 0.5 s.
	int32_t mix_rate = 44100;
	bool stereo = false;

protected:
	static void _bind_methods();

public:
	double get_length() const override;
	Loop get_loop_range() const override;
	// Told to loop over nothing, it ends there.
	double get_end() const override { return loop_mode == LOOP_DISABLED ? get_length() : get_loop_range().to; }
};

} // namespace godot

VARIANT_ENUM_CAST(AudioStreamWAV::Format);
VARIANT_ENUM_CAST(AudioStreamWAV::LoopMode);
