#pragma once

#include <godot_cpp/classes/object.hpp>
#include <godot_cpp/variant/node_path.hpp>

#include <memory>

namespace godot {

// A property as a game maker names it: "visible", or with a colon to reach inside one, "position:y".
struct PropertyName {
	StringName name;
	// For get_indexed() and set_indexed().
	NodePath path;
	// What the object itself has: "position".
	StringName whole;
	// Nothing inside that is meant, so get() and set() will do, which are quicker.
	bool is_whole;

	Variant value_of(const Object *object) const { return is_whole ? object->get(whole) : object->get_indexed(path); }
};

// Read once for all who use the same name.
std::shared_ptr<const PropertyName> property_named(const StringName &name);
// Also when it holds nothing, or is something the object does.
bool has_property(const Object *object, const StringName &whole);

// Of one type, both numbers, both texts, or an object and what may take its place.
bool is_alike(const Variant &held, const Variant &given);
// The engine writes whatever it is given, converted to the property's type: a text makes a position (0, 0), and a
// number or an object of another class clears a material. Ask this first.
bool would_be_spoilt(const Object *object, const NodePath &path, const Variant &value);

} // namespace godot
