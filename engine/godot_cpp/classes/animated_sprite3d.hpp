/*
 * Puts the shared SpritePlayer on a SpriteBase3D, which brings the flips, and passes notifications
 * on to it.
 */
#pragma once

#include <animation/sprite_player.hpp>

#include <godot_cpp/classes/sprite_base3d.hpp>

namespace godot {

class AnimatedSprite3D : public SpritePlayer<SpriteBase3D> {
	GDCLASS(AnimatedSprite3D, SpriteBase3D)

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }
};

} // namespace godot
