#pragma once

#include <godot_cpp/variant/string_name.hpp>

// A name that is looked up by its text only once: machine->call(TW_NAME("start")).
#define TW_NAME(m_text)                                                                                                \
	([]() -> const godot::StringName & {                                                                               \
		static godot::KeptName name(m_text);                                                                           \
		return name.get();                                                                                             \
	}())

namespace godot {

class KeptName {
public:
	constexpr explicit KeptName(const char *p_text) : text(p_text) {}

	const StringName &get() {
		if (!name) {
			look_up();
		}
		return *name;
	}

	// Called while the engine is still there. The next use looks the name up again.
	static void release_all();

private:
	const char *text;
	StringName *name = nullptr;
	KeptName *next = nullptr;

	static KeptName *first;

	void look_up();
};

} // namespace godot
