#pragma once

#include "stored.hpp"

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// A move to another state when an event arrives.
class TWMachineTransition : public Resource {
	GDCLASS(TWMachineTransition, Resource)

	TW_STORED(StringName, event)
	TW_STORED(StringName, to_state)
	TW_STORED(StringName, store_data_in)
	TW_STORED(Vector2, graph_position)

public:
	// What a machine sends itself when a state has done all it had to do.
	static StringName finished_event();

protected:
	static void _bind_methods();
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const;
};

} // namespace godot
