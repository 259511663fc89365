#pragma once

#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

class Viewport;

// What a viewport shows. Nothing is drawn here, so with a screen the picture is as large as it should be, but all in
// the background's colour; without one there is none.
class ViewportTexture : public Texture2D {
	GDCLASS(ViewportTexture, Texture2D)

	ObjectID viewport;

	Vector2 shown_size() const;

protected:
	static void _bind_methods() {}

public:
	int32_t get_width() const override { return int32_t(shown_size().x); }
	int32_t get_height() const override { return int32_t(shown_size().y); }
	Ref<Image> get_image() const override;

	// For the viewport.
	void show(const Viewport *p_viewport);
};

} // namespace godot
