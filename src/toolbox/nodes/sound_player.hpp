#pragma once

#include "base/nodes.hpp"

#include <godot_cpp/classes/audio_stream_player.hpp>
#include <godot_cpp/classes/audio_stream_player2d.hpp>
#include <godot_cpp/classes/audio_stream_player3d.hpp>

namespace godot {

// The three have no base of their own, but answer to the same names.
inline bool is_sound_player(const Object *node) {
	return as_class<AudioStreamPlayer>(node) || as_class<AudioStreamPlayer2D>(node) ||
			as_class<AudioStreamPlayer3D>(node);
}

} // namespace godot
