#pragma once

#include <godot_cpp/classes/resource.hpp>

#include <vector>

namespace godot {

// Nothing is compiled: of its code a shader knows what it is for and which uniforms it has.
class Shader : public Resource {
	GDCLASS(Shader, Resource)

public:
	enum Mode : int {
		MODE_SPATIAL = 0,
		MODE_CANVAS_ITEM = 1,
		MODE_PARTICLES = 2,
		MODE_SKY = 3,
		MODE_FOG = 4,
	};

private:
	struct Uniform {
		String name;
		Variant::Type type;
		// Nil where the code gives none.
		Variant first_value;
	};

	String code;
	Mode mode = MODE_SPATIAL;
	std::vector<Uniform> uniforms;

protected:
	static void _bind_methods();

public:
	void set_code(const String &p_code);
	String get_code() const { return code; }
	Mode get_mode() const { return mode; }
	Array get_shader_uniform_list(bool p_get_groups = false);
	RID get_rid() const override { return RID::from_uint64(get_instance_id()); }

	// For the rendering server.
	Variant default_of(const StringName &p_name) const;
};

} // namespace godot

VARIANT_ENUM_CAST(Shader::Mode);
