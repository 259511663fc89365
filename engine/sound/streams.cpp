/*
 * Tells how long sounds last, in seconds, without decoding them. WAV data is measured by its size
 * or its header, MP3 by walking from frame to frame, and Ogg by the position of its last page. The
 * MP3 walk is done once, when the data is set, while the other two are reckoned on each call.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/audio_stream_mp3.hpp>
#include <godot_cpp/classes/audio_stream_ogg_vorbis.hpp>
#include <godot_cpp/classes/audio_stream_wav.hpp>

#include <algorithm>

namespace godot {

void AudioStream::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_length"), &AudioStream::get_length);
}

// WAV.

double AudioStreamWAV::get_length() const {
	// As if each sample took one byte; the cases below correct that. For 176400 bytes of 16-bit
	// stereo this gives 88200, then 44100, which at 44100 Hz is one second.
	double samples = double(data.size()) / (stereo ? 2 : 1);
	switch (format) {
		case FORMAT_8_BITS:
			break;
		case FORMAT_16_BITS:
			samples /= 2;
			break;
		case FORMAT_IMA_ADPCM:
			// Four bits a sample, so two in each byte.
			samples *= 2;
			break;
		case FORMAT_QOA:
			// Told behind the four letters at the start.
			samples = data.size() < 8 ? 0 : data[4] << 24 | data[5] << 16 | data[6] << 8 | data[7];
			break;
	}
	return samples / mix_rate;
}

AudioStream::Loop AudioStreamWAV::get_loop_range() const {
	// Loop points are stored in samples: 22050 at 44100 Hz becomes 0.5. All modes but the disabled
	// one give the same range, whatever their direction.
	return loop_mode == LOOP_DISABLED ? Loop() : Loop{ double(loop_begin) / mix_rate, double(loop_end) / mix_rate };
}

void AudioStreamWAV::_bind_methods() {
	Binder<AudioStreamWAV> bind;
	bind.field("data", &AudioStreamWAV::data);
	bind.field("format", &AudioStreamWAV::format, PROPERTY_HINT_ENUM, "8-Bit,16-Bit,IMA ADPCM,Quite OK Audio");
	bind.field("loop_mode", &AudioStreamWAV::loop_mode, PROPERTY_HINT_ENUM, "Disabled,Forward,Ping-Pong,Backward");
	bind.field("loop_begin", &AudioStreamWAV::loop_begin);
	bind.field("loop_end", &AudioStreamWAV::loop_end);
	bind.field("mix_rate", &AudioStreamWAV::mix_rate);
	bind.field("stereo", "set_stereo", "is_stereo", &AudioStreamWAV::stereo);

	BIND_ENUM_CONSTANT(FORMAT_8_BITS);
	BIND_ENUM_CONSTANT(FORMAT_16_BITS);
	BIND_ENUM_CONSTANT(FORMAT_IMA_ADPCM);
	BIND_ENUM_CONSTANT(FORMAT_QOA);
	BIND_ENUM_CONSTANT(LOOP_DISABLED);
	BIND_ENUM_CONSTANT(LOOP_FORWARD);
	BIND_ENUM_CONSTANT(LOOP_PINGPONG);
	BIND_ENUM_CONSTANT(LOOP_BACKWARD);
}

// MP3: every frame says how long it is.

static double length_of_mp3(const PackedByteArray &p_data) {
	static const int rates[2][16] = { // In kilobits: for MPEG 1, and for the halved sampling rates of MPEG 2.
		{ 0, 32, 40, 48, 56, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320, 0 },
		{ 0, 8, 16, 24, 32, 40, 48, 56, 64, 80, 96, 112, 128, 144, 160, 0 }
	};
	static const int samplings[4] = { 44100, 48000, 32000, 0 };
	const uint8_t *bytes = p_data.ptr();
	const int64_t size = p_data.size();
	int64_t at = 0;
	if (size > 10 && bytes[0] == 'I' && bytes[1] == 'D' && bytes[2] == '3') {
		// An ID3 tag gives its size in four bytes of seven bits each and leaves out its own ten
		// bytes of header. Sizes 0, 0, 2, 1 mean 257, so the search for frames starts at 267.
		at = 10 + (bytes[6] << 21 | bytes[7] << 14 | bytes[8] << 7 | bytes[9]);
	}
	double length = 0.0;
	while (at + 4 <= size) {
		const int version = bytes[at + 1] >> 3 & 3; // 3 is MPEG 1, 2 is MPEG 2, 0 is MPEG 2.5.
		const bool is_first = version == 3;
		const int rate = rates[!is_first][bytes[at + 2] >> 4];
		const int sampling = samplings[bytes[at + 2] >> 2 & 3] / (is_first ? 1 : version == 2 ? 2 : 4);
		const bool is_layer_3 = (bytes[at + 1] >> 1 & 3) == 1;
		// What isn't a frame's header is passed over byte by byte until one turns up. The tables
		// hold 0 for rates that can't be used, and refusing those here also keeps the divisions
		// below from dividing by zero.
		if (bytes[at] != 0xff || bytes[at + 1] < 0xe0 || version == 1 || !is_layer_3 || !rate || !sampling) {
			at++;
			continue;
		}
		const int samples = is_first ? 1152 : 576;
		length += double(samples) / sampling;
		// The frame's size in bytes, with one more if its padding bit is set. For 1152 samples at
		// 128 kilobits and 44100 Hz, 144 * 128 * 1000 / 44100 is 417, or 418 with padding.
		// Multiplying before dividing keeps the rounding to the last step.
		at += samples / 8 * rate * 1000 / sampling + (bytes[at + 2] >> 1 & 1);
	}
	return length;
}

void AudioStreamMP3::set_data(const PackedByteArray &p_data) {
	data = p_data;
	length = length_of_mp3(data);
}

void AudioStreamMP3::_bind_methods() {
	Binder<AudioStreamMP3> bind;
	bind.property("data", &AudioStreamMP3::set_data, &AudioStreamMP3::get_data);
	bind.field("loop", "set_loop", "has_loop", &AudioStreamMP3::loop);
	bind.field("loop_offset", &AudioStreamMP3::loop_offset);
}

// Ogg.

double OggPacketSequence::get_length() const {
	const int64_t pages = granule_positions.size();
	// A Vorbis page's position counts the samples up to its end, so the last one holds the total:
	// 88200 at 44100 Hz is two seconds. Without pages or a rate the length is 0.
	return pages > 0 && sampling_rate > 0 ? double(granule_positions[pages - 1]) / sampling_rate : 0.0;
}

void OggPacketSequence::_bind_methods() {
	Binder<OggPacketSequence> bind;
	bind.field("packet_data", &OggPacketSequence::packet_data);
	bind.field("granule_positions", &OggPacketSequence::granule_positions);
	bind.field("sampling_rate", &OggPacketSequence::sampling_rate);
	bind.method(D_METHOD("get_length"), &OggPacketSequence::get_length);
}

void AudioStreamOggVorbis::_bind_methods() {
	Binder<AudioStreamOggVorbis> bind;
	bind.field("packet_sequence", &AudioStreamOggVorbis::packet_sequence);
	bind.field("loop", "set_loop", "has_loop", &AudioStreamOggVorbis::loop);
	bind.field("loop_offset", &AudioStreamOggVorbis::loop_offset);
}

} // namespace godot
