/*
 * Registers the sound classes, makes and frees the AudioServer, and runs the clock that sounds are
 * timed by. start_sound() sets the clock to zero and hangs a callback on the frame loop, which
 * moves it on after processing.
 */
#include "register_types.hpp"

#include <os/singleton.hpp>
#include <scene/frame_loop.hpp>
#include <sound/clock.hpp>

#include <godot_cpp/classes/audio_effect_reverb.hpp>
#include <godot_cpp/classes/audio_server.hpp>
#include <godot_cpp/classes/audio_stream_mp3.hpp>
#include <godot_cpp/classes/audio_stream_ogg_vorbis.hpp>
#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>
#include <godot_cpp/classes/audio_stream_wav.hpp>
#include <godot_cpp/classes/engine.hpp>

namespace godot {

void register_sound_types() {
	// A base class has to be registered before those that derive from it, so AudioStream and
	// AudioEffect precede theirs.
	GDREGISTER_VIRTUAL_CLASS(AudioStream);
	GDREGISTER_CLASS(AudioStreamWAV);
	GDREGISTER_CLASS(AudioStreamMP3);
	GDREGISTER_CLASS(OggPacketSequence);
	GDREGISTER_CLASS(AudioStreamOggVorbis);
	GDREGISTER_CLASS(AudioStreamPlayer);
	GDREGISTER_CLASS(AudioStreamPlayer2D);
	GDREGISTER_CLASS(AudioStreamPlayer3D);
	GDREGISTER_VIRTUAL_CLASS(AudioEffect);
	GDREGISTER_CLASS(AudioEffectReverb);
}

static double sound_time = 0.0;

double get_sound_time() {
	return sound_time;
}

void start_sound() {
	make_singleton<AudioServer>();
	sound_time = 0.0;
	// The callback leaves its argument unused and adds the engine's real delta.
	FrameLoop::get_singleton()->after_process.push_back(
			[](double) { sound_time += Engine::get_singleton()->get_real_delta(); });
}

void end_sound() {
	free_singleton<AudioServer>();
}

} // namespace godot
