#pragma once

#include "design/action.hpp"

namespace godot {

// Which variables and events an action or a condition names, told by the names of its settings.

enum NamedBy {
	VARIABLES_READ,
	VARIABLES_WRITTEN,
	EVENTS,
	// Settings that hold a list of events.
	EVENT_LISTS,
};

// The settings of each sort, in the order of NamedBy.
Array naming_settings(const Object *object);
// Those that hold something and that the inspector shows.
Array shown_settings(const Object *object, const Array &settings);
// What they hold, each name once.
PackedStringArray names_held_in(const Object *object, const Array &settings);

// For a kind that tells by itself which names it uses: those that aren't empty.
PackedStringArray those_set(const PackedStringArray &names);

PackedStringArray variables_read_by(const Object *object);
PackedStringArray variables_written_by(const Object *object);
PackedStringArray events_sent_by(const Object *object);

// The variables that the settings of the action, and of the condition it holds, name or are read from.
TypedArray<StringName> variables_used_by(const Object *object, const VariablesBySetting &from_variables);

} // namespace godot
