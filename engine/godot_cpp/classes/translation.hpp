/*
 * Keeps the messages of one language in a dictionary, looked up by the original message, with an
 * empty name as the answer for unknown ones.
 */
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
	// Empty where there is none.
	StringName get_message(const StringName &p_message) const { return messages.get(p_message, StringName()); }
};

} // namespace godot
