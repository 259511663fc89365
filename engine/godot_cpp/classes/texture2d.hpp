/*
 * Base for pictures: subclasses override width, height and image, and the size follows from the
 * first two.
 */
#pragma once

#include <godot_cpp/classes/image.hpp>
#include <godot_cpp/classes/resource.hpp>
#include <godot_cpp/variant/vector2.hpp>

namespace godot {

class Texture2D : public Resource {
	GDCLASS(Texture2D, Resource)

protected:
	static void _bind_methods();

public:
	virtual int32_t get_width() const { return 0; }
	virtual int32_t get_height() const { return 0; }
	// Asks the virtual getters, so it needs no override of its own.
	Vector2 get_size() const { return Vector2(get_width(), get_height()); }
	virtual Ref<Image> get_image() const { return Ref<Image>(); }
};

} // namespace godot
