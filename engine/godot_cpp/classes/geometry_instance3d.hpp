/*
 * Stores a material override and a shadow setting for 3D nodes. The setters do nothing beyond the
 * assignment, so whoever draws the node has to read the values afresh.
 */
#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/visual_instance3d.hpp>

namespace godot {

class GeometryInstance3D : public VisualInstance3D {
	GDCLASS(GeometryInstance3D, VisualInstance3D)

public:
	// The numbers are written out because a Variant carries an enum as an integer, so renumbering
	// would change what stored values mean.
	enum ShadowCastingSetting : int {
		SHADOW_CASTING_SETTING_OFF = 0,
		SHADOW_CASTING_SETTING_ON = 1,
		SHADOW_CASTING_SETTING_DOUBLE_SIDED = 2,
		SHADOW_CASTING_SETTING_SHADOWS_ONLY = 3,
	};

private:
	Ref<Material> material_override;
	ShadowCastingSetting cast_shadow = SHADOW_CASTING_SETTING_ON;

protected:
	static void _bind_methods();

public:
	void set_material_override(const Ref<Material> &p_material) { material_override = p_material; }
	Ref<Material> get_material_override() const { return material_override; }
	void set_cast_shadows_setting(ShadowCastingSetting p_setting) { cast_shadow = p_setting; }
	ShadowCastingSetting get_cast_shadows_setting() const { return cast_shadow; }
};

} // namespace godot

VARIANT_ENUM_CAST(GeometryInstance3D::ShadowCastingSetting);
