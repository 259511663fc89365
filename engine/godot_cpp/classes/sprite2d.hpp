/*
 * Draws a texture, or one frame out of a grid of them, as a 2D node.
 */
#pragma once

#include <godot_cpp/classes/node2d.hpp>
#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class Sprite2D : public Node2D {
	GDCLASS(Sprite2D, Node2D)

	Ref<Texture2D> texture;
	bool centered = true;
	Vector2 offset;
	bool flip_h = false;
	bool flip_v = false;
	// The picture may hold several frames side by side.
	int32_t hframes = 1;
	// With one column and one row the whole picture is frame 0; 4 by 2 would make 8 frames, 0 to
	// 7.
	int32_t vframes = 1;
	int32_t frame = 0;

protected:
	static void _bind_methods();

public:
	void set_texture(const Ref<Texture2D> &p_texture);
	Ref<Texture2D> get_texture() const { return texture; }
	void set_flip_h(bool p_flip_h) { flip_h = p_flip_h; }
	bool is_flipped_h() const { return flip_h; }
	void set_frame(int32_t p_frame);
	int32_t get_frame() const { return frame; }
	Rect2 get_rect() const;
};

} // namespace godot
