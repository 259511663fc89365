/*
 * Binds what scripts may ask of textures, and lets a texture stand for a viewport. The viewport is
 * remembered by its id and looked up for its size whenever that is asked, while the image is built
 * anew on each call.
 */
#include <godot_cpp/classes/texture2d.hpp>

#include <core/bind.hpp>

#include <godot_cpp/classes/display_server.hpp>
#include <godot_cpp/classes/placeholder_texture2d.hpp>
#include <godot_cpp/classes/project_settings.hpp>
#include <godot_cpp/classes/viewport.hpp>
#include <godot_cpp/classes/viewport_texture.hpp>

namespace godot {

void Texture2D::_bind_methods() {
	ClassDB::bind_method(D_METHOD("get_width"), &Texture2D::get_width);
	ClassDB::bind_method(D_METHOD("get_height"), &Texture2D::get_height);
	ClassDB::bind_method(D_METHOD("get_size"), &Texture2D::get_size);
	ClassDB::bind_method(D_METHOD("get_image"), &Texture2D::get_image);
}

void PlaceholderTexture2D::_bind_methods() {
	// Only the setter is bound here; the property reads through the get_size that Texture2D binds.
	ClassDB::bind_method(
			D_METHOD("set_size", "size"), FieldSetter<PlaceholderTexture2D, Vector2>{ &PlaceholderTexture2D::size });
	ADD_PROPERTY(PropertyInfo(Variant::VECTOR2, "size"), "set_size", "get_size");
}

// An id instead of a pointer, so that shown_size finds null and gives a zero size once the
// viewport is freed. The argument itself must not be null.
void ViewportTexture::show(const Viewport *p_viewport) {
	viewport = ObjectID(p_viewport->get_instance_id());
}

Vector2 ViewportTexture::shown_size() const {
	const Viewport *shown = Object::cast_to<Viewport>(ObjectDB::get_instance(viewport));
	return shown ? shown->get_visible_rect().size : Vector2();
}

// The result is a null Ref without a display or when either side is 0, so callers must check it.
Ref<Image> ViewportTexture::get_image() const {
	if (DisplayServer::get_singleton()->is_headless() || get_width() == 0 || get_height() == 0) {
		return Ref<Image>();
	}
	const Color background = ProjectSettings::get_singleton()->get_setting(
			"rendering/environment/defaults/default_clear_color", Color(0.3, 0.3, 0.3));
	// The cast cuts off the fraction: 0.3 * 255 is 76.5 and becomes 76.
	const uint8_t pixel[4] = { uint8_t(background.r * 255), uint8_t(background.g * 255), uint8_t(background.b * 255),
		255 };
	PackedByteArray pixels;
	// Widened before multiplying, so that the product is worked out in 64 bits.
	pixels.resize(int64_t(get_width()) * get_height() * 4);
	uint8_t *at = pixels.ptrw();
	for (int64_t i = 0; i < pixels.size(); i++) {
		at[i] = pixel[i % 4];
	}
	return Image::create_from_data(get_width(), get_height(), false, Image::FORMAT_RGBA8, pixels);
}

} // namespace godot
