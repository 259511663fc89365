#pragma once

#include "stored.hpp"

#include <godot_cpp/classes/resource.hpp>

namespace godot {

namespace running {
struct CompiledTransitions;
}

// A move to another state when an event arrives.
class TWMachineTransition : public Resource {
	GDCLASS(TWMachineTransition, Resource)

	TW_STORED_UNSET(StringName, event)
	TW_STORED_UNSET(StringName, to_state)
	TW_STORED_UNSET(StringName, store_data_in)
	TW_STORED(Vector2, graph_position)

public:
	void set_event(const StringName &p_event) { change(event, p_event); }
	void set_to_state(const StringName &p_to_state) { change(to_state, p_to_state); }
	void set_store_data_in(const StringName &p_store_data_in) { change(store_data_in, p_store_data_in); }

	// What a machine sends itself when a state has done all it had to do.
	static StringName finished_event();

protected:
	static void _bind_methods();
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const;

private:
	friend running::CompiledTransitions;

	// Given by the first machine that knows it by heart.
	void (*forget)(bool p_waits_for_another) = nullptr;

	void change(StringName &r_name, const StringName &p_name) {
		r_name = p_name;
		if (forget) {
			forget(&r_name == &event);
		}
	}
};

} // namespace godot
