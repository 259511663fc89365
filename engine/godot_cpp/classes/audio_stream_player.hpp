/*
 * A plain node that plays sound through SoundPlayer, passing its notifications to the inherited
 * notified.
 */
#pragma once

#include <sound/sound_player.hpp>

#include <godot_cpp/classes/node.hpp>

namespace godot {

class AudioStreamPlayer : public SoundPlayer<Node> {
	GDCLASS(AudioStreamPlayer, Node)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
