#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/variant/color.hpp>

namespace godot {

class BaseMaterial3D : public Material {
	GDCLASS(BaseMaterial3D, Material)

public:
	enum ShadingMode : int {
		SHADING_MODE_UNSHADED = 0,
		SHADING_MODE_PER_PIXEL = 1,
		SHADING_MODE_PER_VERTEX = 2,
	};

	enum Transparency : int {
		TRANSPARENCY_DISABLED = 0,
		TRANSPARENCY_ALPHA = 1,
		TRANSPARENCY_ALPHA_SCISSOR = 2,
		TRANSPARENCY_ALPHA_HASH = 3,
		TRANSPARENCY_ALPHA_DEPTH_PRE_PASS = 4,
	};

	enum Flags : int {
		FLAG_DISABLE_DEPTH_TEST = 0,
		FLAG_ALBEDO_FROM_VERTEX_COLOR = 1,
		FLAG_MAX = 24,
	};

private:
	Color albedo = Color(1, 1, 1, 1);
	ShadingMode shading_mode = SHADING_MODE_PER_PIXEL;
	Transparency transparency = TRANSPARENCY_DISABLED;
	bool flags[FLAG_MAX] = {};

protected:
	static void _bind_methods();

public:
	void set_albedo(const Color &p_albedo) { albedo = p_albedo; }
	Color get_albedo() const { return albedo; }
	void set_shading_mode(ShadingMode p_shading_mode) { shading_mode = p_shading_mode; }
	ShadingMode get_shading_mode() const { return shading_mode; }
	void set_transparency(Transparency p_transparency) { transparency = p_transparency; }
	Transparency get_transparency() const { return transparency; }
	void set_flag(Flags p_flag, bool p_enable);
	bool get_flag(Flags p_flag) const;
};

} // namespace godot

VARIANT_ENUM_CAST(BaseMaterial3D::ShadingMode);
VARIANT_ENUM_CAST(BaseMaterial3D::Transparency);
VARIANT_ENUM_CAST(BaseMaterial3D::Flags);
