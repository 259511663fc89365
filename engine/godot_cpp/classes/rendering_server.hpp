#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/color.hpp>

#include <optional>

namespace godot {

class RenderingServer : public Object {
	GDCLASS(RenderingServer, Object)

	static RenderingServer *singleton;

	std::optional<Color> clear_color;

protected:
	static void _bind_methods();

public:
	enum {
		CANVAS_ITEM_Z_MIN = -4096,
		CANVAS_ITEM_Z_MAX = 4096,
	};

	static RenderingServer *get_singleton() { return singleton; }

	// Nil without a screen.
	Variant shader_get_parameter_default(const RID &p_shader, const StringName &p_name) const;

	void set_default_clear_color(const Color &p_color) { clear_color = p_color; }
	// The project's, until another is set.
	Color get_default_clear_color();

	// For the frame loop. Without a screen no frame is drawn, and none is announced.
	void draw();

	RenderingServer() { singleton = this; }
	~RenderingServer() override { singleton = nullptr; }
};

} // namespace godot
