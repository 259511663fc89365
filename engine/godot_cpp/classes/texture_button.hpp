/*
 * A button that shares ownership of one texture and overrides the minimum size that a control
 * reports for layout.
 */
#pragma once

#include <godot_cpp/classes/base_button.hpp>
#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class TextureButton : public BaseButton {
	GDCLASS(TextureButton, BaseButton)

	Ref<Texture2D> texture_normal;

protected:
	static void _bind_methods();

public:
	void set_texture_normal(const Ref<Texture2D> &p_texture);
	Ref<Texture2D> get_texture_normal() const { return texture_normal; }
	Vector2 get_minimum_size() const override;
};

} // namespace godot
