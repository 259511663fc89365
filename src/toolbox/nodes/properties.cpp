#include "properties.hpp"

#include "base/cache.hpp"

using namespace godot;

static Cache<StringName, PropertyName> parsed;

PropertyName godot::property_named(const StringName &name) {
	return parsed.get(name, [](const String &text) {
		return PropertyName{ NodePath(text).get_as_property_path(), text.get_slice(":", 0) };
	});
}

bool godot::has_property(const Object *object, const StringName &whole) {
	Variant answer;
	bool could_ask = false;
	Variant::evaluate(Variant::OP_IN, whole, object, answer, could_ask);
	return could_ask && bool(answer);
}
