/*
 * Holds a texture together with how it is expanded and mirrored, and reports a minimum size for
 * layout. Without a texture the reference is simply null.
 */
#pragma once

#include <godot_cpp/classes/control.hpp>
#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class TextureRect : public Control {
	GDCLASS(TextureRect, Control)

public:
	enum ExpandMode : int {
		EXPAND_KEEP_SIZE = 0,
		EXPAND_IGNORE_SIZE = 1,
	};

private:
	Ref<Texture2D> texture;
	ExpandMode expand_mode = EXPAND_KEEP_SIZE;
	bool flip_h = false;
	bool flip_v = false;

protected:
	static void _bind_methods();

public:
	void set_texture(const Ref<Texture2D> &p_texture);
	Ref<Texture2D> get_texture() const { return texture; }
	void set_expand_mode(ExpandMode p_expand_mode);
	ExpandMode get_expand_mode() const { return expand_mode; }
	// Only stores the flag and asks for no new layout, since a mirrored picture is as large as
	// before.
	void set_flip_h(bool p_enable) { flip_h = p_enable; }
	bool is_flipped_h() const { return flip_h; }
	void set_flip_v(bool p_enable) { flip_v = p_enable; }
	bool is_flipped_v() const { return flip_v; }
	Vector2 get_minimum_size() const override;
};

} // namespace godot

VARIANT_ENUM_CAST(TextureRect::ExpandMode);
