/*
 * The 3D node that plays sound through SoundPlayer, passing its notifications to the inherited
 * notified.
 */
#pragma once

#include <sound/sound_player.hpp>

#include <godot_cpp/classes/node3d.hpp>

namespace godot {

class AudioStreamPlayer3D : public SoundPlayer<Node3D> {
	GDCLASS(AudioStreamPlayer3D, Node3D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
