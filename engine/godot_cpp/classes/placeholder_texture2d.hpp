#pragma once

#include <godot_cpp/classes/texture2d.hpp>

namespace godot {

// A picture of which only the size is known.
class PlaceholderTexture2D : public Texture2D {
	GDCLASS(PlaceholderTexture2D, Texture2D)

	Vector2 size = Vector2(1, 1);

protected:
	static void _bind_methods();

public:
	int32_t get_width() const override { return int32_t(size.x); }
	int32_t get_height() const override { return int32_t(size.y); }
};

} // namespace godot
