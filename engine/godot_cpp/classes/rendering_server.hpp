#pragma once

#include <godot_cpp/classes/object.hpp>

namespace godot {

class RenderingServer : public Object {
	GDCLASS(RenderingServer, Object)

protected:
	static void _bind_methods();

public:
	enum {
		CANVAS_ITEM_Z_MIN = -4096,
		CANVAS_ITEM_Z_MAX = 4096,
	};
};

} // namespace godot
