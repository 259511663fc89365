#pragma once

#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>

namespace godot {

// The three have no base of their own, but answer to the same names.
inline bool is_sound_player(const Object *node) {
	return Object::cast_to<AudioStreamPlayer>(node) || Object::cast_to<AudioStreamPlayer2D>(node) ||
			Object::cast_to<AudioStreamPlayer3D>(node);
}

} // namespace godot
