/*
 * Pairs a shader with values for its parameters, kept by name in a dictionary.
 */
#pragma once

#include <godot_cpp/classes/material.hpp>
#include <godot_cpp/classes/shader.hpp>

namespace godot {

class ShaderMaterial : public Material {
	GDCLASS(ShaderMaterial, Material)

	Ref<Shader> shader;
	Dictionary parameters;

protected:
	static void _bind_methods();
	bool _set(const StringName &p_name, const Variant &p_value);
	bool _get(const StringName &p_name, Variant &r_value) const;
	void _get_property_list(List<PropertyInfo> *p_list) const;

public:
	// The parameters stay when the shader is replaced, even those that the new one doesn't know.
	void set_shader(const Ref<Shader> &p_shader) { shader = p_shader; }
	Ref<Shader> get_shader() const { return shader; }
	// Takes any name and any type. Nil unsets.
	void set_shader_parameter(const StringName &p_param, const Variant &p_value);
	// Nil for a name that isn't set: the shader's own default isn't looked up here.
	Variant get_shader_parameter(const StringName &p_param) const { return parameters.get(p_param, Variant()); }
};

} // namespace godot
