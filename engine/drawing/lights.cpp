/*
 * Binds the 2D and 3D lights and holds the code for a 3D light's numbers. Energy and range share
 * one pair of accessors in Light3D, told apart by a Param index. OmniLight3D and SpotLight3D
 * publish the same range under different property names, and the omni light derives its bounds
 * from it.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/omni_light3d.hpp>
#include <godot_cpp/classes/point_light2d.hpp>
#include <godot_cpp/classes/spot_light3d.hpp>

namespace godot {

void Light2D::_bind_methods() {
	Binder<Light2D> bind;
	// The accessor names are spelled out because Godot's getters for booleans begin with is_ or
	// has_, not get_.
	bind.field("enabled", "set_enabled", "is_enabled", &Light2D::enabled);
	bind.field("color", &Light2D::color);
	bind.field("energy", &Light2D::energy);
	bind.field("shadow_enabled", "set_shadow_enabled", "is_shadow_enabled", &Light2D::shadow_enabled);
}

void PointLight2D::_bind_methods() {
	Binder<PointLight2D>().field("texture_scale", &PointLight2D::texture_scale);
}

void Light3D::set_param(Param p_param, float p_value) {
	// The choice below has two outcomes, so without this check another parameter would silently
	// overwrite range.
	ERR_FAIL_COND_MSG(p_param != PARAM_ENERGY && p_param != PARAM_RANGE, "Only energy and range are kept here.");
	(p_param == PARAM_ENERGY ? energy : range) = p_value;
}

float Light3D::get_param(Param p_param) const {
	ERR_FAIL_COND_V_MSG(p_param != PARAM_ENERGY && p_param != PARAM_RANGE, 0, "Only energy and range are kept here.");
	return p_param == PARAM_ENERGY ? energy : range;
}

void Light3D::_bind_methods() {
	Binder<Light3D> bind;
	bind.method(D_METHOD("set_param", "param", "value"), &Light3D::set_param);
	bind.method(D_METHOD("get_param", "param"), &Light3D::get_param);
	bind.field("light_color", "set_color", "get_color", &Light3D::color);
	// PARAM_ENERGY is passed as the first argument of both accessors, so the property needs no
	// methods of its own.
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "light_energy"), "set_param", "get_param", PARAM_ENERGY);
	bind.field("shadow_enabled", "set_shadow", "has_shadow", &Light3D::shadow);
}

AABB OmniLight3D::get_aabb() const {
	// A range of 5 gives a box from (-5, -5, -5) with a size of 10 along each axis.
	const Vector3 reach = Vector3(1, 1, 1) * get_param(PARAM_RANGE);
	return AABB(-reach, reach * 2);
}

void OmniLight3D::_bind_methods() {
	// set_param and get_param are inherited, so Light3D must have bound them first.
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "omni_range"), "set_param", "get_param", PARAM_RANGE);
}

void SpotLight3D::_bind_methods() {
	ADD_PROPERTYI(PropertyInfo(Variant::FLOAT, "spot_range"), "set_param", "get_param", PARAM_RANGE);
}

} // namespace godot
