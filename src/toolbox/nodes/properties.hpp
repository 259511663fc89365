#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/node_path.hpp>

namespace godot {

// A property as a game maker names it: "visible", or with a colon to reach inside one, "position:y".
struct PropertyName {
	// For get_indexed() and set_indexed().
	NodePath path;
	// What the object itself has: "position".
	StringName whole;
};

PropertyName property_named(const StringName &name);
// Also when it holds nothing, or is something the object does.
bool has_property(const Object *object, const StringName &whole);

} // namespace godot
