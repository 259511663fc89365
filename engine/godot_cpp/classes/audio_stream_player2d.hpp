/*
 * The 2D node that plays sound through SoundPlayer, passing its notifications to the inherited
 * notified.
 */
#pragma once

#include <sound/sound_player.hpp>

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class AudioStreamPlayer2D : public SoundPlayer<Node2D> {
	GDCLASS(AudioStreamPlayer2D, Node2D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
