/*
 * Stores the settings of a standard 3D material and publishes them as properties. Flags, features
 * and textures each sit in an array indexed by an enum, behind one checked setter and getter.
 * Named properties such as no_depth_test are indexed views of these arrays, so setting a property
 * and calling the setter with its index change the same slot.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/standard_material3d.hpp>

namespace godot {

void BaseMaterial3D::set_flag(Flags p_flag, bool p_enable) {
	// Scripts may pass any integer as the enum, so the index is checked before it touches the
	// array. FLAG_MAX itself is already out of range.
	ERR_FAIL_INDEX(p_flag, FLAG_MAX);
	flags[p_flag] = p_enable;
}

bool BaseMaterial3D::get_flag(Flags p_flag) const {
	ERR_FAIL_INDEX_V(p_flag, FLAG_MAX, false);
	return flags[p_flag];
}

void BaseMaterial3D::set_feature(Feature p_feature, bool p_enable) {
	ERR_FAIL_INDEX(p_feature, FEATURE_MAX);
	features[p_feature] = p_enable;
}

bool BaseMaterial3D::get_feature(Feature p_feature) const {
	// A bad index reports an error and reads as a disabled feature.
	ERR_FAIL_INDEX_V(p_feature, FEATURE_MAX, false);
	return features[p_feature];
}

void BaseMaterial3D::set_texture(TextureParam p_param, const Ref<Texture2D> &p_texture) {
	ERR_FAIL_INDEX(p_param, TEXTURE_MAX);
	textures[p_param] = p_texture;
}

Ref<Texture2D> BaseMaterial3D::get_texture(TextureParam p_param) const {
	// A null texture comes back both for a bad index, with an error, and for a slot where nothing
	// was set.
	ERR_FAIL_INDEX_V(p_param, TEXTURE_MAX, Ref<Texture2D>());
	return textures[p_param];
}

void BaseMaterial3D::_bind_methods() {
	Binder<BaseMaterial3D> bind;
	// The names in an enum hint stand for 0, 1, 2 and so on, so they must follow the order of the
	// enum: Alpha Scissor is third and is stored as 2.
	bind.property("transparency", &BaseMaterial3D::set_transparency, &BaseMaterial3D::get_transparency,
			PROPERTY_HINT_ENUM, "Disabled,Alpha,Alpha Scissor,Alpha Hash,Depth Pre-Pass");
	bind.property("shading_mode", &BaseMaterial3D::set_shading_mode, &BaseMaterial3D::get_shading_mode,
			PROPERTY_HINT_ENUM, "Unshaded,Per-Pixel,Per-Vertex");
	// The property is called albedo_color but its accessors lack the suffix, so all the names are
	// given by hand.
	bind.property("albedo_color", "set_albedo", &BaseMaterial3D::set_albedo, "get_albedo", &BaseMaterial3D::get_albedo);
	bind.method(D_METHOD("set_flag", "flag", "enable"), &BaseMaterial3D::set_flag);
	bind.method(D_METHOD("get_flag", "flag"), &BaseMaterial3D::get_flag);
	// ADD_PROPERTYI refers to accessors by name, so set_flag and get_flag have to be bound before
	// it. The same goes for the feature and texture pairs below.
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "no_depth_test"), "set_flag", "get_flag", FLAG_DISABLE_DEPTH_TEST);
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "vertex_color_use_as_albedo"), "set_flag", "get_flag",
			FLAG_ALBEDO_FROM_VERTEX_COLOR);
	bind.method(D_METHOD("set_feature", "feature", "enable"), &BaseMaterial3D::set_feature);
	bind.method(D_METHOD("get_feature", "feature"), &BaseMaterial3D::get_feature);
	ADD_PROPERTYI(PropertyInfo(Variant::BOOL, "emission_enabled"), "set_feature", "get_feature", FEATURE_EMISSION);
	bind.method(D_METHOD("set_texture", "param", "texture"), &BaseMaterial3D::set_texture);
	bind.method(D_METHOD("get_texture", "param"), &BaseMaterial3D::get_texture);
	// The resource hint limits what the editor offers for the slot to textures.
	ADD_PROPERTYI(PropertyInfo(Variant::OBJECT, "albedo_texture", PROPERTY_HINT_RESOURCE_TYPE, "Texture2D"),
			"set_texture", "get_texture", TEXTURE_ALBEDO);
	bind.field("cull_mode", &BaseMaterial3D::cull_mode, PROPERTY_HINT_ENUM, "Back,Front,Disabled");
	bind.field("roughness", &BaseMaterial3D::roughness);
	bind.field("emission", &BaseMaterial3D::emission);
	bind.field("emission_energy_multiplier", &BaseMaterial3D::emission_energy_multiplier);
	bind.field("uv1_offset", &BaseMaterial3D::uv1_offset);

	// A value added to one of these enums gets a name in scripts only when it is bound here as
	// well.
	BIND_ENUM_CONSTANT(SHADING_MODE_UNSHADED);
	BIND_ENUM_CONSTANT(SHADING_MODE_PER_PIXEL);
	BIND_ENUM_CONSTANT(SHADING_MODE_PER_VERTEX);
	BIND_ENUM_CONSTANT(TRANSPARENCY_DISABLED);
	BIND_ENUM_CONSTANT(TRANSPARENCY_ALPHA);
	BIND_ENUM_CONSTANT(TRANSPARENCY_ALPHA_SCISSOR);
	BIND_ENUM_CONSTANT(TRANSPARENCY_ALPHA_HASH);
	BIND_ENUM_CONSTANT(TRANSPARENCY_ALPHA_DEPTH_PRE_PASS);
	BIND_ENUM_CONSTANT(FLAG_DISABLE_DEPTH_TEST);
	BIND_ENUM_CONSTANT(FLAG_ALBEDO_FROM_VERTEX_COLOR);
}

// Nothing to add: the properties are bound on BaseMaterial3D and inherited.
void StandardMaterial3D::_bind_methods() {}

} // namespace godot
