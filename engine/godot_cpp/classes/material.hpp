/*
 * Base for materials, holding the render priority, whose limits of -128 and 127 fit a signed byte.
 */
#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Material : public Resource {
	GDCLASS(Material, Resource)

	int32_t render_priority = 0;

protected:
	static void _bind_methods();

public:
	enum {
		RENDER_PRIORITY_MAX = 127,
		RENDER_PRIORITY_MIN = -128,
	};

	void set_render_priority(int32_t p_priority);
	int32_t get_render_priority() const { return render_priority; }
};

} // namespace godot
