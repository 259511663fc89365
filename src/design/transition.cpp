/*
 * Registers a transition's properties, trims what the inspector shows of them and words the
 * transition as text.
 */
#include "transition.hpp"

#include "base/property_records.hpp"

using namespace godot;

StringName TWMachineTransition::finished_event() {
	return "FINISHED";
}

void TWMachineTransition::_bind_methods() {
	// The first three setters go through change(), which calls the forget hook if one is set;
	// moving the transition in the graph does not.
	TW_BIND_STORED(event);
	TW_BIND_STORED(to_state);
	TW_BIND_STORED(store_data_in);
	TW_BIND_STORED(graph_position);
	TW_BIND_STATIC(finished_event);
}

void TWMachineTransition::_validate_property(PropertyInfo &p_property) const {
	if (is_plumbing(p_property.name) || p_property.name == StringName("graph_position")) {
		hide_from_inspector(p_property);
	}
}

String TWMachineTransition::_to_string() const {
	// With the event "hit" and no target this reads "on hit -> (nowhere)".
	return vformat("%s -> %s", event.is_empty() ? String("(nothing)") : vformat("on %s", event),
			to_state.is_empty() ? String("(nowhere)") : String(to_state));
}
