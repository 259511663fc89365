/*
 * Carries out the sprite and label setters that do more than store a value, and makes the classes
 * known to scripts. Plain fields are bound straight to their members, while properties go through
 * accessor methods that can check a value or emit a signal. A signal emitted by a setter has to be
 * registered in _bind_methods under the same name.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/label3d.hpp>
#include <godot_cpp/classes/sprite2d.hpp>
#include <godot_cpp/classes/sprite3d.hpp>

namespace godot {

void Sprite2D::set_texture(const Ref<Texture2D> &p_texture) {
	if (texture != p_texture) {
		texture = p_texture;
		emit_signal(SNAME("texture_changed"));
	}
}

// Frames count from 0 over the whole grid: 4 hframes and 2 vframes allow 0 to 7, and 8 is refused
// with the old frame kept. So enlarge the grid before choosing a frame that needs it. Setting the
// same frame again still emits the signal.
void Sprite2D::set_frame(int32_t p_frame) {
	ERR_FAIL_INDEX(p_frame, hframes * vframes);
	frame = p_frame;
	emit_signal(SNAME("frame_changed"));
}

// The area of one frame, not of the whole sheet: a 128 by 64 texture with 4 hframes and 2 vframes
// gives 32 by 32, starting at (-16, -16) when centered without an offset.
Rect2 Sprite2D::get_rect() const {
	if (texture.is_null()) {
		return Rect2(0, 0, 1, 1);
	}
	const Vector2 size = texture->get_size() / Vector2(hframes, vframes);
	return Rect2(centered ? offset - size / 2 : offset, size);
}

void Sprite2D::_bind_methods() {
	Binder<Sprite2D> bind;
	bind.property("texture", &Sprite2D::set_texture, &Sprite2D::get_texture);
	bind.field("centered", "set_centered", "is_centered", &Sprite2D::centered);
	bind.field("offset", &Sprite2D::offset);
	bind.property("flip_h", "set_flip_h", &Sprite2D::set_flip_h, "is_flipped_h", &Sprite2D::is_flipped_h);
	bind.field("flip_v", "set_flip_v", "is_flipped_v", &Sprite2D::flip_v);
	bind.field("hframes", &Sprite2D::hframes, PROPERTY_HINT_RANGE, "1,16384,1");
	bind.field("vframes", &Sprite2D::vframes, PROPERTY_HINT_RANGE, "1,16384,1");
	bind.property("frame", &Sprite2D::set_frame, &Sprite2D::get_frame);

	bind.signal("texture_changed");
	bind.signal("frame_changed");
}

void SpriteBase3D::_bind_methods() {
	Binder<SpriteBase3D> bind;
	bind.field("flip_h", "set_flip_h", "is_flipped_h", &SpriteBase3D::flip_h);
	bind.field("flip_v", "set_flip_v", "is_flipped_v", &SpriteBase3D::flip_v);
	bind.field("modulate", &SpriteBase3D::modulate);
}

void Sprite3D::_bind_methods() {
	Binder<Sprite3D>().property("texture", &Sprite3D::set_texture, &Sprite3D::get_texture);
}

void Label3D::set_draw_flag(DrawFlags p_flag, bool p_enabled) {
	ERR_FAIL_INDEX(p_flag, FLAG_MAX);
	flags[p_flag] = p_enabled;
}

bool Label3D::get_draw_flag(DrawFlags p_flag) const {
	ERR_FAIL_INDEX_V(p_flag, FLAG_MAX, false);
	return flags[p_flag];
}

void Label3D::_bind_methods() {
	Binder<Label3D> bind;
	bind.method(D_METHOD("set_draw_flag", "flag", "enabled"), &Label3D::set_draw_flag);
	bind.method(D_METHOD("get_draw_flag", "flag"), &Label3D::get_draw_flag);
	bind.field("pixel_size", &Label3D::pixel_size);
	bind.field("billboard", "set_billboard_mode", "get_billboard_mode", &Label3D::billboard);
	// The flag is passed as the first argument to both accessors, so one pair can serve a property
	// per flag.
	ADD_PROPERTYI(
			PropertyInfo(Variant::BOOL, "no_depth_test"), "set_draw_flag", "get_draw_flag", FLAG_DISABLE_DEPTH_TEST);
	bind.field("modulate", &Label3D::modulate);
	bind.field("outline_modulate", &Label3D::outline_modulate);
	bind.field("font_size", &Label3D::font_size);
	bind.field("text", &Label3D::text, PROPERTY_HINT_MULTILINE_TEXT);
}

} // namespace godot
