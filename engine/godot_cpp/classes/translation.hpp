#pragma once

#include <godot_cpp/classes/resource.hpp>

namespace godot {

class Translation : public Resource {
	GDCLASS(Translation, Resource)

	String locale = "en";
	Dictionary messages;

protected:
	static void _bind_methods();

public:
	void set_locale(const String &p_locale);
	String get_locale() const { return locale; }
};

} // namespace godot
