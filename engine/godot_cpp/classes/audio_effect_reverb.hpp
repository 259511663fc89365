/*
 * An effect that stores one setting, a room size starting at 0.8.
 */
#pragma once

#include <godot_cpp/classes/audio_effect.hpp>

namespace godot {

class AudioEffectReverb : public AudioEffect {
	GDCLASS(AudioEffectReverb, AudioEffect)

	float room_size = 0.8;

protected:
	static void _bind_methods();
};

} // namespace godot
