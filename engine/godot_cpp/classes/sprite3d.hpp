/*
 * A sprite in 3D space that adds a shared texture to the colour and flips of its base.
 */
#pragma once

#include <godot_cpp/classes/sprite_base3d.hpp>
#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class Sprite3D : public SpriteBase3D {
	GDCLASS(Sprite3D, SpriteBase3D)

	Ref<Texture2D> texture;

protected:
	static void _bind_methods();

public:
	void set_texture(const Ref<Texture2D> &p_texture) { texture = p_texture; }
	Ref<Texture2D> get_texture() const { return texture; }
};

} // namespace godot
