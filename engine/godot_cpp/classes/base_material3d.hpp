/*
 * Stores the settings of a 3D material; nothing here draws. Simple values have inline accessors,
 * while flags, features and textures live in fixed arrays indexed by their enums.
 */
#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/texture2d.hpp>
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

	enum BillboardMode : int {
		BILLBOARD_DISABLED = 0,
		BILLBOARD_ENABLED = 1,
		BILLBOARD_FIXED_Y = 2,
		BILLBOARD_PARTICLES = 3,
	};

	enum Transparency : int {
		TRANSPARENCY_DISABLED = 0,
		TRANSPARENCY_ALPHA = 1,
		TRANSPARENCY_ALPHA_SCISSOR = 2,
		TRANSPARENCY_ALPHA_HASH = 3,
		TRANSPARENCY_ALPHA_DEPTH_PRE_PASS = 4,
	};

	// FLAG_MAX is the size of the flags array and not a flag. Valid indices run from 0 to 23,
	// though just two of them have names here.
	enum Flags : int {
		FLAG_DISABLE_DEPTH_TEST = 0,
		FLAG_ALBEDO_FROM_VERTEX_COLOR = 1,
		FLAG_MAX = 24,
	};

	// FEATURE_MAX sizes the features array, so valid indices run from 0 to 12.
	enum Feature : int {
		FEATURE_EMISSION = 0,
		FEATURE_MAX = 13,
	};

	// Valid indices run from 0 to 18; TEXTURE_MAX is the array size.
	enum TextureParam : int {
		TEXTURE_ALBEDO = 0,
		TEXTURE_MAX = 19,
	};

	enum CullMode : int {
		CULL_BACK = 0,
		CULL_FRONT = 1,
		CULL_DISABLED = 2,
	};

private:
	Color albedo = Color(1, 1, 1, 1);
	ShadingMode shading_mode = SHADING_MODE_PER_PIXEL;
	Transparency transparency = TRANSPARENCY_DISABLED;
	// The empty braces set every flag to false; without them the array would start with undefined
	// values.
	bool flags[FLAG_MAX] = {};
	bool features[FEATURE_MAX] = {};
	// Each Ref starts out null, which stands for no texture in that slot.
	Ref<Texture2D> textures[TEXTURE_MAX];
	CullMode cull_mode = CULL_BACK;
	float roughness = 1.0;
	// Black gives no glow whatever the multiplier is, since anything times 0 stays 0.
	Color emission = Color(0, 0, 0, 1);
	float emission_energy_multiplier = 1.0;
	Vector3 uv1_offset;

protected:
	static void _bind_methods();

public:
	void set_albedo(const Color &p_albedo) { albedo = p_albedo; }
	Color get_albedo() const { return albedo; }
	void set_shading_mode(ShadingMode p_shading_mode) { shading_mode = p_shading_mode; }
	ShadingMode get_shading_mode() const { return shading_mode; }
	void set_transparency(Transparency p_transparency) { transparency = p_transparency; }
	Transparency get_transparency() const { return transparency; }
	// The flag is an index into flags, so it has to be at least 0 and below FLAG_MAX.
	void set_flag(Flags p_flag, bool p_enable);
	bool get_flag(Flags p_flag) const;
	void set_feature(Feature p_feature, bool p_enable);
	bool get_feature(Feature p_feature) const;
	void set_texture(TextureParam p_param, const Ref<Texture2D> &p_texture);
	Ref<Texture2D> get_texture(TextureParam p_param) const;
	void set_cull_mode(CullMode p_cull_mode) { cull_mode = p_cull_mode; }
	void set_emission(const Color &p_emission) { emission = p_emission; }
	void set_uv1_offset(const Vector3 &p_offset) { uv1_offset = p_offset; }
	Vector3 get_uv1_offset() const { return uv1_offset; }
};

} // namespace godot

// The casts let the enums pass through Variant, which binding needs. They come after the class
// because they use its nested types.
VARIANT_ENUM_CAST(BaseMaterial3D::ShadingMode);
VARIANT_ENUM_CAST(BaseMaterial3D::BillboardMode);
VARIANT_ENUM_CAST(BaseMaterial3D::Transparency);
VARIANT_ENUM_CAST(BaseMaterial3D::Flags);
VARIANT_ENUM_CAST(BaseMaterial3D::Feature);
VARIANT_ENUM_CAST(BaseMaterial3D::TextureParam);
VARIANT_ENUM_CAST(BaseMaterial3D::CullMode);
