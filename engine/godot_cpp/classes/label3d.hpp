#pragma once

#include <godot_cpp/classes/geometry_instance3d.hpp>
#include <godot_cpp/variant/color.hpp>

namespace godot {

class Label3D : public GeometryInstance3D {
	GDCLASS(Label3D, GeometryInstance3D)

	String text;
	Color modulate = Color(1, 1, 1, 1);

protected:
	static void _bind_methods();

public:
	void set_text(const String &p_text) { text = p_text; }
	String get_text() const { return text; }
};

} // namespace godot
