/*
 * Keeps the text and look of a label that stands in the 3D world. The inline setters just store
 * their value; the four draw switches share one array, reached through set_draw_flag and
 * get_draw_flag.
 */
#pragma once

#include <godot_cpp/classes/base_material3d.hpp>
#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/variant/color.hpp>

namespace godot {

class Label3D : public GeometryInstance3D {
	GDCLASS(Label3D, GeometryInstance3D)

public:
	enum DrawFlags : int {
		FLAG_SHADED = 0,
		FLAG_DOUBLE_SIDED = 1,
		FLAG_DISABLE_DEPTH_TEST = 2,
		FLAG_FIXED_SIZE = 3,
		FLAG_MAX = 4,
	};

private:
	String text;
	Color modulate = Color(1, 1, 1, 1);
	Color outline_modulate = Color(0, 0, 0, 1);
	int32_t font_size = 32;
	// World units for each font pixel: at the default size of 32 a line is about 32 * 0.005 = 0.16
	// units high.
	float pixel_size = 0.005f;
	BaseMaterial3D::BillboardMode billboard = BaseMaterial3D::BILLBOARD_DISABLED;
	// Indexed by DrawFlags, so the order must match the enum; just FLAG_DOUBLE_SIDED starts as
	// true.
	bool flags[FLAG_MAX] = { false, true, false, false };

protected:
	static void _bind_methods();

public:
	void set_text(const String &p_text) { text = p_text; }
	String get_text() const { return text; }
	void set_outline_modulate(const Color &p_modulate) { outline_modulate = p_modulate; }
	Color get_outline_modulate() const { return outline_modulate; }
	void set_font_size(int32_t p_size) { font_size = p_size; }
	void set_pixel_size(float p_pixel_size) { pixel_size = p_pixel_size; }
	void set_billboard_mode(BaseMaterial3D::BillboardMode p_mode) { billboard = p_mode; }
	void set_draw_flag(DrawFlags p_flag, bool p_enabled);
	bool get_draw_flag(DrawFlags p_flag) const;
};

} // namespace godot

VARIANT_ENUM_CAST(Label3D::DrawFlags);
