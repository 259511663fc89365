#pragma once

#include "stored.hpp"

#include <godot_cpp/classes/resource.hpp>

namespace godot {

// An event that a design sends or listens for, and what comes with it.
class TWMachineEvent : public Resource {
	GDCLASS(TWMachineEvent, Resource)

public:
	enum Carries : int64_t { NOTHING, FLOAT, BOOL, STRING, VECTOR, NODE, ARRAY, COLOR, VARIANT, RESOURCE };

	TW_STORED(StringName, event_name)
	TW_STORED(String, description)
	TW_STORED(bool, is_global, false)
	TW_STORED(String, data_name)
	TW_STORED(String, data_description)

public:
	void set_carries(Carries p_value);
	Carries get_carries() const { return carries; }

	// What the editor calls the event's data: its own name, else its kind.
	String value_label() const;
	static String kind_of_carries(int64_t p_carries);

protected:
	static void _bind_methods();
	void _validate_property(PropertyInfo &p_property) const;
	String _to_string() const;

private:
	Carries carries = NOTHING;
};

} // namespace godot

VARIANT_ENUM_CAST(TWMachineEvent::Carries);
