/*
 * Reads a shader's source for its mode and uniforms without compiling it, and lets materials hold
 * values for those uniforms. Shader::set_code strips comments, then turns each declaration into a
 * name, a Variant type and a default. ShaderMaterial lists these uniforms as properties under a
 * common prefix and stores the values that were set apart from the shader's defaults.
 */
#include <core/bind.hpp>

#include <godot_cpp/classes/reg_ex.hpp>
#include <godot_cpp/classes/shader_material.hpp>

namespace godot {

static Variant::Type type_of_uniform(const String &p_type, bool p_is_list, bool p_is_colour) {
	static constexpr std::pair<const char *, Variant::Type> types[] = { { "bool", Variant::BOOL },
		{ "int", Variant::INT }, { "uint", Variant::INT }, { "float", Variant::FLOAT }, { "vec2", Variant::VECTOR2 },
		{ "vec3", Variant::VECTOR3 }, { "vec4", Variant::VECTOR4 }, { "mat4", Variant::PROJECTION } };
	// Tested first, so an array of samplers counts as a texture object too.
	if (p_type.contains("sampler")) {
		return Variant::OBJECT;
	}
	if (p_is_list) {
		// Float arrays are the only other lists known; NIL makes set_code report the uniform and
		// skip it.
		return p_type == "float" ? Variant::PACKED_FLOAT32_ARRAY : Variant::NIL;
	}
	for (const auto &[name, type] : types) {
		if (p_type == name) {
			// A vec3 or vec4 hinted as source_color becomes a Color.
			return p_is_colour ? Variant::COLOR : type;
		}
	}
	return Variant::NIL;
}

// "true", "0.5", "vec3(1.0)" or "vec3(1.0, 0.5, 0.0)".
static Variant first_value_of(const String &p_text, Variant::Type p_type) {
	// Without a bracket find gives -1, so the text is taken from 0, which is all of it. "vec3(1.0,
	// 0.5, 0.0)" becomes "1.0", " 0.5" and " 0.0)", and to_float stops at the closing bracket.
	const PackedStringArray numbers = p_text.substr(p_text.find("(") + 1).split(",");
	const auto part = [&](int64_t i) {
		// A lone number fills each component, so vec3(1.0) gives (1, 1, 1). Where several are
		// given, a missing one counts as 1: a colour written as vec3(1.0, 0.5, 0.0) gets an alpha
		// of 1.
		return i < numbers.size() || numbers.size() == 1 ? float(numbers[i % numbers.size()].strip_edges().to_float())
														 : 1.0f;
	};
	// No default in the source means a null Variant, not a zero of the type.
	switch (p_text.is_empty() ? Variant::NIL : p_type) {
		case Variant::BOOL:
			return p_text == "true";
		case Variant::INT:
			return p_text.to_int();
		case Variant::FLOAT:
			return part(0);
		case Variant::VECTOR2:
			return Vector2(part(0), part(1));
		case Variant::VECTOR3:
			return Vector3(part(0), part(1), part(2));
		case Variant::VECTOR4:
			return Vector4(part(0), part(1), part(2), part(3));
		case Variant::COLOR:
			return Color(part(0), part(1), part(2), part(3));
		default:
			return Variant();
	}
}

void Shader::set_code(const String &p_code) {
	code = p_code;
	// Comments go first, so a uniform that is commented out isn't taken for a real one. The stored
	// code keeps them.
	const String bare = RegEx::create_from_string(R"(//.*|/\*[\s\S]*?\*/)")->sub(code, "", true);
	const Ref<RegExMatch> purpose = RegEx::create_from_string(R"(shader_type\s+(\w+))")->search(bare);
	const Array modes = Array::make("spatial", "canvas_item", "particles", "sky", "fog");
	// The position in the list is the Mode value, so the names must follow the enum. An unknown
	// name is found at -1 and raised to 0, spatial, the same as having no shader_type line.
	mode = purpose.is_valid() ? Mode(MAX(modes.find(purpose->get_string(1)), int64_t(0))) : MODE_SPATIAL;

	// Global and instance uniforms, which have a word before them, aren't a material's to set.
	const Ref<RegEx> declaration = RegEx::create_from_string(
			R"((?<=[;}])\s*uniform\s+(?:(?:low|medium|high)p\s+)?(\w+)\s+(\w+)\s*(\[\d+\])?([^=;]*)=?([^;]*))");
	uniforms.clear();
	for (const Variant &entry : declaration->search_all(bare)) {
		const Ref<RegExMatch> found = entry;
		const Variant::Type type = type_of_uniform(
				found->get_string(1), !found->get_string(3).is_empty(), found->get_string(4).contains("source_color"));
		// Skips just this uniform; the ones after it are still read.
		ERR_CONTINUE_MSG(type == Variant::NIL, vformat("No uniform like %s is known here.", found->get_string(2)));
		uniforms.push_back({ found->get_string(2), type, first_value_of(found->get_string(5).strip_edges(), type) });
	}
	emit_changed();
}

Array Shader::get_shader_uniform_list(bool p_get_groups) {
	Array list;
	for (const Uniform &uniform : uniforms) {
		// Goes through PropertyInfo to get the "name" and "type" keys that
		// ShaderMaterial::_get_property_list reads.
		list.push_back(Dictionary(PropertyInfo(uniform.type, uniform.name)));
	}
	return list;
}

// Null means either that the shader has no such uniform or that it declares no default.
Variant Shader::default_of(const StringName &p_name) const {
	for (const Uniform &uniform : uniforms) {
		if (uniform.name == String(p_name)) {
			return uniform.first_value;
		}
	}
	return Variant();
}

void Shader::_bind_methods() {
	Binder<Shader> bind;
	bind.property("code", &Shader::set_code, &Shader::get_code);
	bind.method(D_METHOD("get_mode"), &Shader::get_mode);
	bind.method(D_METHOD("get_shader_uniform_list", "get_groups"), &Shader::get_shader_uniform_list, DEFVAL(false));
}

// A material's values are its properties too, which is how they are saved and copied.

static constexpr const char *parameter_prefix = "shader_parameter/";

void ShaderMaterial::set_shader_parameter(const StringName &p_param, const Variant &p_value) {
	// Setting null removes the stored value, so the parameter counts as never set.
	if (p_value.get_type() == Variant::NIL) {
		parameters.erase(p_param);
	} else {
		parameters[p_param] = p_value;
	}
}

bool ShaderMaterial::_set(const StringName &p_name, const Variant &p_value) {
	const String name = p_name;
	// Without a shader the name is left unhandled. With one, any name under the prefix is
	// accepted, whether or not the shader declares it.
	if (shader.is_null() || !name.begins_with(parameter_prefix)) {
		return false;
	}
	set_shader_parameter(name.trim_prefix(parameter_prefix), p_value);
	return true;
}

bool ShaderMaterial::_get(const StringName &p_name, Variant &r_value) const {
	const String name = p_name;
	if (shader.is_null() || !name.begins_with(parameter_prefix)) {
		return false;
	}
	r_value = get_shader_parameter(name.trim_prefix(parameter_prefix));
	return true;
}

void ShaderMaterial::_get_property_list(List<PropertyInfo> *p_list) const {
	// The list comes from the shader's current code, so a value stored for a uniform that has
	// since gone is kept but no longer listed.
	for (const Variant &entry : shader.is_valid() ? shader->get_shader_uniform_list() : Array()) {
		const Dictionary uniform = entry;
		p_list->push_back(
				PropertyInfo(Variant::Type(int64_t(uniform["type"])), parameter_prefix + String(uniform["name"])));
	}
}

void ShaderMaterial::_bind_methods() {
	Binder<ShaderMaterial> bind;
	bind.field("shader", &ShaderMaterial::shader);
	bind.method(D_METHOD("set_shader_parameter", "param", "value"), &ShaderMaterial::set_shader_parameter);
	bind.method(D_METHOD("get_shader_parameter", "param"), &ShaderMaterial::get_shader_parameter);
}

} // namespace godot
