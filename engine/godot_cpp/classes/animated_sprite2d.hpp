/*
 * Puts the shared SpritePlayer on a Node2D and passes notifications on to it. The flips are kept
 * here, as Node2D has none.
 */
#pragma once

#include <animation/sprite_player.hpp>

#include <godot_cpp/classes/node2d.hpp>

namespace godot {

class AnimatedSprite2D : public SpritePlayer<Node2D> {
	GDCLASS(AnimatedSprite2D, Node2D)

	bool flip_h = false;
	bool flip_v = false;

protected:
	static void _bind_methods();
	void _notification(int p_what) { notified(p_what); }

public:
	void set_flip_h(bool p_flip_h) { flip_h = p_flip_h; }
	bool is_flipped_h() const { return flip_h; }
};

} // namespace godot
